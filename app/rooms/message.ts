import type { InteractionRecord } from '#domain/rooms';

/** A message on the screen. Those on their way stand there, too. */
export type ShownMessage = InteractionRecord & { waits?: boolean };

/** What can go along with the words of a message. */
export const mediaKinds = ['image', 'video', 'audio'] as const;
export type MediaKind = (typeof mediaKinds)[number];

/** What messages to a room are sent under. */
export const chatOf = (room: string) => `interactions/${room}`;
