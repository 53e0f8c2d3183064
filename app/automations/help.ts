/*
 * Keeps the help and the addresses of automations and webhooks in one place for their pages.
 */
import type { Help } from '../kit/editor-help.modal';

export const automationHelp: Help = { paragraphs: [], lessons: 'autoprocess' };
export const webhookHelp: Help = { paragraphs: [], lessons: 'webhooks' };

export const automationsRoute = '/controls/autoprocess-manager';
export const webhooksRoute = '/controls/integrations/webhooks';
