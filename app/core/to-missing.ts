import { ElementRef, inject } from '@angular/core';
import { UiFeedbackService } from './ui-feedback.service';

/**
 * Leads people to what is still missing on a page, and says what it is. Main buttons can always be pressed, since a pale one doesn't say
 * what it waits for:
 *
 *     private readonly toMissing = missingGuide();
 *
 *     if (!this.plan()) return this.toMissing('#plans', 'Please choose a plan first.');
 */
export function missingGuide(): (place: string, text: string) => Promise<void> {
  const [host, feedback] = [inject<ElementRef<HTMLElement>>(ElementRef).nativeElement, inject(UiFeedbackService)];
  return (place, text) => {
    const found = host.querySelector<HTMLElement>(place);
    const { top = 0, height = 0 } = found?.getBoundingClientRect() ?? {};
    const half = innerHeight / 2;
    // Of a long list people need its beginning
    if (height < half) found?.scrollIntoView({ block: 'center', behavior: 'smooth' });
    else if (top < 0 || top > half) found?.scrollIntoView({ behavior: 'smooth' });
    (found?.querySelector('input') ?? found)?.focus({ preventScroll: true });
    return feedback.presentToast(text, 3000);
  };
}
