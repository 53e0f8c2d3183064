import { ElementRef, Injector, afterNextRender, inject } from '@angular/core';

/** Puts people into the first field of a form that has a message, as soon as it shows. */
export function wrongFieldOpener(): () => void {
  const [host, injector] = [inject<ElementRef<HTMLElement>>(ElementRef).nativeElement, inject(Injector)];
  const open = () => host.querySelector<HTMLElement>('app-sign-field:has([role=alert]:not(:empty)) ion-input')?.focus();
  return () => void afterNextRender(open, { injector });
}
