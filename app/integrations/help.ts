import type { Help } from '../kit/editor-help.modal';

/** Every set-up page leads to the same lessons. */
export const help: Help = { paragraphs: [], lessons: 'integrations' };
export const listRoute = '/controls/integrations';
