/*
 * Deals elements one by one and moves the tile by writing its transform directly. Dragging and the
 * arrow keys both end in `swipe`, which slides the tile out, presses the element if it was taken,
 * lets `nextSwipe` choose the following one and slides the tile back. The current element is a
 * linked signal: it can be set here, but starts over when the deck changes.
 */
import { Component, DestroyRef, ElementRef, afterNextRender, computed, inject, input, linkedSignal, viewChild } from '@angular/core';
import { GestureController } from '@ionic/angular/gesture-controller';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { CtaTileComponent } from './cta-tile.component';

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** One element at a time: to the right takes it, to the left leaves it. */
@Component({
  selector: 'app-swipe-deck',
  imports: [CtaTileComponent],
  template: `
    <div
      #box
      tabindex="0"
      role="group"
      aria-label="Swipe right to choose, left for the next"
      (keydown.arrowRight)="swipe(1)"
      (keydown.arrowLeft)="swipe(-1)"
    >
      @if (subject(); as subject) {
        <app-cta-tile still [cta]="subject" [content]="content()" />
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
      overflow: hidden;
    }
    div {
      max-width: 480px;
      margin: 0 auto;
      touch-action: pan-y;
      cursor: grab;
    }
  `,
})
export class SwipeDeckComponent {
  readonly content = input.required<ContentPageRecord>();
  readonly elements = input.required<CtaElement[]>();
  /** Whether more can be read when the deck is through. */
  readonly more = input(false);
  /**
   * Functions rather than outputs, because the deck has to wait for the press and catch failures
   * of both.
   */
  readonly pressCta = input.required<(element: CtaElement) => Promise<void>>();
  readonly readOn = input.required<() => Promise<void>>();

  private readonly feedback = inject(UiFeedbackService);
  private readonly gestures = inject(GestureController);
  private readonly destroyed = inject(DestroyRef);
  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');

  /** What only stands around records isn't dealt. */
  private readonly deck = computed(() =>
    this.elements().filter(
      ({ dynamicLoadMore, dynamicPrevious, dynamicStatic, dynamicNone }) =>
        !dynamicLoadMore && !dynamicPrevious && !dynamicStatic && !dynamicNone,
    ),
  );
  /** Begins again when there are other elements. */
  protected readonly subject = linkedSignal(() => this.deck()[0] ?? this.elements().find(({ dynamicNone }) => dynamicNone));

  constructor() {
    // The required view child can't be read before the view is rendered, and the gesture needs its
    // element.
    afterNextRender(() => this.initializeGestures());
  }

  private initializeGestures(): void {
    const gesture = this.gestures.create({
      el: this.box().nativeElement,
      gestureName: 'swipe',
      gesturePriority: 100,
      threshold: 5,
      passive: false,
      // Without a transition the tile sticks to the finger; the default one would make it lag
      // behind.
      onStart: () => this.shift(0, 'none'),
      onMove: ({ deltaX }) => this.shift(deltaX, 'none'),
      // More than 125 pixels decide: 130 gives 1, -200 gives -1, and 125 gives 0, which puts the
      // tile back.
      onEnd: ({ deltaX }) => void this.swipe(Math.abs(deltaX) > 125 ? Math.sign(deltaX) : 0),
    });
    gesture.enable();
    this.destroyed.onDestroy(() => gesture.destroy());
  }

  /** 1 takes the element, -1 leaves it, 0 puts it back. */
  protected async swipe(direction: number): Promise<void> {
    const subject = this.subject();
    if (direction && subject) {
      // A whole window width takes the tile out of sight whatever its own size.
      this.shift(direction * window.innerWidth);
      if (direction > 0) {
        // The slide takes 0.3 seconds, so the tile is gone before the element is pressed.
        await pause(400);
        // A failed press is only logged, so the deck still moves on and the tile comes back.
        await this.pressCta()(subject).catch((error: unknown) => console.error(error));
        await pause(300);
        // Not awaited, since reading more may take long and the tile should return meanwhile.
        void this.nextSwipe();
      } else {
        await pause(100);
        void this.nextSwipe();
        await pause(200);
      }
    }
    this.resetSwipe();
  }

  /**
   * In a deck of three, places 0 and 1 lead to the next element. Place 2 reads on if there is
   * more, and otherwise returns to the first with a message.
   */
  private async nextSwipe(): Promise<void> {
    const subject = this.subject();
    const deck = this.deck();
    const place = deck.indexOf(subject!);
    // The element that stands for an empty result has nothing after it, so it stays and only the
    // message appears.
    if (subject?.dynamicNone) return this.sayEnd();
    if (place < deck.length - 1) return this.subject.set(deck[place + 1]);
    // Nothing is set here: elements that arrive change the deck, which resets `subject`. If
    // reading fails, the last element simply stays.
    if (this.more()) return this.readOn()().catch(() => undefined);
    this.subject.set(deck[0]);
    return this.sayEnd();
  }

  private readonly sayEnd = () => this.feedback.presentToast('No more content to load. Return to start', 2000);

  private readonly resetSwipe = () => this.shift(0);

  private shift(pixels: number, transition = '0.3s ease-out'): void {
    Object.assign(this.box().nativeElement.style, { transition, transform: `translateX(${pixels}px)` });
  }
}
