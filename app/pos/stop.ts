import type { ApiError } from '../core/cloud-call';

/** Ends a submission, and tells staff why. What it has done by then stays done, and the next one goes on from there. */
export class Stop extends Error {
  readonly header: string;
  readonly subHeader: string | null;

  constructor(message: string, { header = 'Error', subHeader = null as string | null, cause = undefined as unknown } = {}) {
    super(message, { cause });
    this.header = header;
    this.subHeader = subHeader;
  }
}

/** The same for whatever went wrong there. */
export const stopping =
  (message: string, told?: ConstructorParameters<typeof Stop>[1]) =>
  (error: unknown): never => {
    console.error(error);
    // Whatever is submitted again goes on from there
    const open = 'Nobody knows yet whether this went through. Press the button again to find out.';
    if ((error as ApiError | undefined)?.isOpen) throw new Stop(open, { header: 'Not known yet', cause: error });
    throw new Stop(message, { ...told, cause: error });
  };

/** The same where a card was refused: its bank's reason stands below. */
export const refused =
  (message: string) =>
  (error: Error): never =>
    stopping([message, error.message].filter(Boolean).join('\n\n'))(error);

export type Say = (message: string) => void;

export const plural = (things: readonly unknown[]) => (things.length > 1 ? 's' : '');
