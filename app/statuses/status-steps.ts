import type { Data } from '#domain/documents';
import { newElementId } from '#domain/element-ids';
import { type StatusStep, newStatusStep } from '#domain/status-steps';
import type { ElementKind, FieldRow } from '../kit/field-rows';

const statusStep: ElementKind<StatusStep & Data> = {
  name: 'Status',
  fresh: () => ({ ...newStatusStep(), ...newElementId() }),
  title: ({ name }, place) => `${place + 1} - ${name ?? ''}`,
  note: ({ description }) => description,
  icon: ({ notify }) => (notify ? 'notifications' : 'notifications-off'),
  // Records find their step by its name
  tidied: ({ name }) => ({ name: name?.trim().toLowerCase() ?? null }),
  rows: [
    { label: 'Name', key: 'name', control: 'text', required: true },
    { label: 'Description', key: 'description', control: 'text' },
    { label: 'Notify', key: 'notify', control: 'toggle', help: 'Members get a message when theirs reaches this status.' },
    {
      label: 'Notification message',
      key: 'notificationMessage',
      control: 'textarea',
      when: ({ notify }) => notify,
      expected: true,
    },
  ],
};

/**
 * The lines in which staff keep the steps of orders, submissions or payments, with what they read while there are none. The
 * draft has `elementIds`.
 */
export const statusRows = <T extends Data>(key: keyof T & string, label: string, warning: string) =>
  [
    { key, label, control: 'list', of: statusStep },
    { label: warning, control: 'warning', when: (settings: T) => !settings[key]?.length },
  ] as unknown as readonly FieldRow<T>[];
