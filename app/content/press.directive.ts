import { Directive, input, output } from '@angular/core';

/** Lets people press what the control kit has no button for, with a finger, a mouse or the keyboard. */
@Directive({
  selector: '[appPress]',
  host: {
    '[attr.role]': "appPress() ? 'button' : null",
    '[attr.tabindex]': 'appPress() ? 0 : null',
    '[style.cursor]': "appPress() ? 'pointer' : null",
    '(click)': 'press.emit()',
    '(keydown.enter)': 'byKey($event)',
    '(keydown.space)': 'byKey($event)',
  },
})
export class PressDirective {
  /** False where a press does nothing to see, or a button inside takes the keyboard's. */
  readonly appPress = input(true);
  readonly press = output();

  protected byKey(event: Event): void {
    if (event.target !== event.currentTarget || !this.appPress()) return;
    event.preventDefault();
    this.press.emit();
  }
}
