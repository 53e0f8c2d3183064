import { DestroyRef, Directive, ElementRef, inject, input, output } from '@angular/core';
import { GestureController } from '@ionic/angular/gesture-controller';

/** Tells when somebody keeps a finger on an element, whether it moves or not. */
@Directive({ selector: '[appLongPress]' })
export class LongPressDirective {
  /** How long a press is held, in milliseconds. */
  readonly delay = input(1500);
  readonly press = output();
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const gesture = inject(GestureController).create({
      el: inject<ElementRef<HTMLElement>>(ElementRef).nativeElement,
      gestureName: 'long-press',
      threshold: 0,
      onStart: () => this.longPressAction(),
      onEnd: () => clearTimeout(this.timer),
    });
    gesture.enable();
    inject(DestroyRef).onDestroy(() => {
      clearTimeout(this.timer);
      gesture.destroy();
    });
  }

  private longPressAction(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.press.emit(), this.delay());
  }
}
