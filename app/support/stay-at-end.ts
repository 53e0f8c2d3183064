import { DestroyRef, ElementRef, afterNextRender, inject } from '@angular/core';

/**
 * Keeps the end of the caller's list on the screen, whatever grows: the list, a picture in it, or the keyboard below it.
 * Who has scrolled up to read stays there. Gives what brings people back to the end.
 */
export function stayAtEnd(): () => void {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const left = new AbortController();
  inject(DestroyRef).onDestroy(() => left.abort());
  let atEnd = true;
  let toEnd = () => {};

  afterNextRender(async () => {
    const scroll = await host.closest('ion-content')!.getScrollElement();
    toEnd = () => void (scroll.scrollTop = scroll.scrollHeight);
    let height = 0;
    let length = 0;
    const settle = () => {
      height = scroll.clientHeight;
      length = host.offsetHeight;
      if (atEnd) toEnd();
    };
    const look = () => {
      // The browser scrolls by itself when the room changes, and tells late of the last scroll when the list has grown since
      if (scroll.clientHeight === height && host.offsetHeight === length) atEnd = scroll.scrollTop + height > scroll.scrollHeight - 48;
    };
    const sizes = new ResizeObserver(settle);
    for (const element of [host, scroll]) sizes.observe(element);
    scroll.addEventListener('scroll', look, { signal: left.signal, passive: true });
    left.signal.addEventListener('abort', () => sizes.disconnect());
    settle();
  });

  return () => {
    atEnd = true;
    toEnd();
  };
}
