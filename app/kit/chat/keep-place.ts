import { DestroyRef, ElementRef, type Signal, afterNextRender, inject, signal } from '@angular/core';

export interface ScrollPosition {
  /** Whether people are where the newest message is. */
  readonly atNewest: Signal<boolean>;
  /** Brings them there. */
  toNewest(): void;
}

/**
 * Scroll anchoring: keeps the message that somebody reads in place, whatever grows: the list at either end, a picture, the keyboard. At
 * the newest message, it stays with the newest. Messages have to be children of an element with the role "log".
 */
export function keepPlace(newestAt: () => 'top' | 'bottom' = () => 'bottom'): ScrollPosition {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const left = new AbortController();
  inject(DestroyRef).onDestroy(() => left.abort());
  const atNewest = signal(true);
  let toNewest = () => {};

  afterNextRender(async () => {
    const scroll = await host.closest('ion-content')!.getScrollElement();
    // Some browsers do this themselves, which would do it twice.
    scroll.style.overflowAnchor = 'none';
    toNewest = () => void (scroll.scrollTop = newestAt() === 'bottom' ? scroll.scrollHeight : 0);
    let height = 0;
    let length = 0;
    /** The first message in sight, and where on the screen. */
    let read: { message: Element; top: number } | null = null;

    const topOf = (message: Element) => message.getBoundingClientRect().top;
    const remember = () => {
      const messages = host.querySelector('[role=log]')?.children ?? [];
      let [from, to] = [0, messages.length - 1];
      while (from < to) {
        const middle = (from + to) >> 1;
        if (messages[middle]!.getBoundingClientRect().bottom > scroll.getBoundingClientRect().top) to = middle;
        else from = middle + 1;
      }
      const message = messages[from];
      read = message ? { message, top: topOf(message) } : null;
    };
    const keepInPlace = () => {
      // Another page covers this one
      if (!scroll.clientHeight) return;
      height = scroll.clientHeight;
      length = host.offsetHeight;
      if (atNewest()) toNewest();
      else if (read?.message.isConnected) scroll.scrollTop += topOf(read.message) - read.top;
      remember();
    };
    const look = () => {
      // The scroll event is from before the list grew.
      if (host.offsetHeight !== length) return;
      remember();
      // And it scrolls by itself when the room changes
      if (scroll.clientHeight !== height) return;
      atNewest.set(newestAt() === 'bottom' ? scroll.scrollTop + height > scroll.scrollHeight - 48 : scroll.scrollTop < 48);
    };
    const sizes = new ResizeObserver(keepInPlace);
    for (const element of [host, scroll]) sizes.observe(element, { box: 'border-box' });
    scroll.addEventListener('scroll', look, { signal: left.signal, passive: true });
    left.signal.addEventListener('abort', () => sizes.disconnect());
    keepInPlace();
  });

  return {
    atNewest,
    toNewest() {
      atNewest.set(true);
      toNewest();
    },
  };
}
