import { Directive, ElementRef, inject, input } from '@angular/core';

/** A chip that people switch on and off, or choose among others: `<ion-chip [appPressed]="on()" (click)="toggle()">`. */
@Directive({
  selector: 'ion-chip[appPressed]',
  host: {
    role: 'button',
    tabindex: '0',
    '[attr.color]': "appPressed() ? 'primary' : null",
    '[attr.outline]': "appPressed() ? null : ''",
    '[attr.aria-pressed]': 'appPressed()',
    '(keydown.enter)': 'chip.click()',
    '(keydown.space)': '$event.preventDefault(); chip.click()',
  },
})
export class PressedDirective {
  protected readonly chip = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly appPressed = input.required<boolean>();
}
