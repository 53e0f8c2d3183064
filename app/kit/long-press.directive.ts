import { DestroyRef, Directive, inject, input, output } from '@angular/core';

/** Tells when somebody keeps a finger on an element, whether it moves or not. Who scrolls the page with it doesn't. */
@Directive({ selector: '[appLongPress]', host: { '(pointerdown)': 'longPressAction()' } })
export class LongPressDirective {
  /** How long a press is held, in milliseconds. */
  readonly delay = input(1500);
  readonly press = output();
  private held = new AbortController();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.held.abort());
  }

  protected longPressAction(): void {
    this.held.abort();
    const held = (this.held = new AbortController());
    const timer = setTimeout(() => {
      held.abort();
      this.press.emit();
    }, this.delay());
    held.signal.addEventListener('abort', () => clearTimeout(timer));
    for (const end of ['pointerup', 'pointercancel']) addEventListener(end, () => held.abort(), { signal: held.signal });
  }
}
