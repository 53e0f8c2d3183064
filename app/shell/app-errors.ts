import { ErrorHandler, Service, signal } from '@angular/core';

/** Every browser has its own words for a script that could not be fetched, and "module" is in all of them. */
export const isUnfetched = (error: unknown): error is TypeError => error instanceof TypeError && /\bmodule\b/.test(error.message);

/** What the framework says of a part of a page that comes later. */
const isUnfetchedPart = (error: unknown): error is Error => error instanceof Error && error.message.startsWith('NG0750');

/** Hears of everything that nobody else has dealt with. */
@Service()
export class AppErrors extends ErrorHandler {
  /** Something could not be fetched. Browsers remember that until the app starts again, so it stays away. */
  readonly lacksPart = signal(false);
  /** What people have read about elsewhere. */
  readonly told = new WeakSet<Error>();

  constructor() {
    super();
    addEventListener('unhandledrejection', ({ reason }) => this.look(reason));
  }

  override handleError(error: unknown): void {
    super.handleError(error);
    this.look(error);
  }

  private look(error: unknown): void {
    if ((isUnfetched(error) || isUnfetchedPart(error)) && !this.told.has(error)) this.lacksPart.set(true);
  }
}
