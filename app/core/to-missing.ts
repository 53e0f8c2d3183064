import { ElementRef, inject } from '@angular/core';
import { Overlays } from '../platform/overlays/overlays.service';
import { UiFeedbackService } from './ui-feedback.service';

/**
 * Leads people to what is still missing on a page, and says what it is until they see to it. Main buttons can always be pressed, since a pale one doesn't say
 * what it waits for:
 *
 *     private readonly toMissing = missingGuide();
 *
 *     if (!this.plan()) return this.toMissing('#plans', 'Please choose a plan first.');
 */
export function missingGuide(): (place: string, text: string) => Promise<void> {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const [feedback, overlays] = [inject(UiFeedbackService), inject(Overlays)];
  return async (place, text) => {
    const found = host.querySelector<HTMLElement>(place);
    const { top = 0, height = 0 } = found?.getBoundingClientRect() ?? {};
    const half = innerHeight / 2;
    // Of a long list people need its beginning
    if (height < half) found?.scrollIntoView({ block: 'center', behavior: 'smooth' });
    else if (top < 0 || top > half) found?.scrollIntoView({ behavior: 'smooth' });
    (found?.querySelector('input') ?? found)?.focus({ preventScroll: true });
    const begun = new Promise((begin) => ['click', 'input'].forEach((event) => found?.addEventListener(event, begin, { once: true })));
    await feedback.endToast();
    const note = await overlays.toast({ message: text, duration: 3000, position: 'bottom' });
    void begun.then(() => note.dismiss());
  };
}
