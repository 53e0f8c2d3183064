import { NgTemplateOutlet } from '@angular/common';
import {
  CUSTOM_ELEMENTS_SCHEMA,
  Component,
  ElementRef,
  TemplateRef,
  afterNextRender,
  afterRenderEffect,
  booleanAttribute,
  computed,
  contentChild,
  effect,
  input,
  model,
  viewChild,
} from '@angular/core';
import type { SwiperContainer } from 'swiper/element';
import { windowWidth } from '../core/window-width';

/** How many slides stand side by side, from so many pixels of the window on. The widest comes first. */
export const sideBySide = (widths: readonly (readonly [from: number, slides: number])[]) =>
  computed(() => widths.find(([from]) => windowWidth() >= from)?.[1] ?? 1);

/**
 * Slides that people swipe through, each drawn by the template inside.
 *
 *     <app-carousel [slides]="pictures()"><ng-template let-picture><img [src]="picture" alt="" /></ng-template></app-carousel>
 */
@Component({
  selector: 'app-carousel',
  imports: [NgTemplateOutlet],
  schemas: [CUSTOM_ELEMENTS_SCHEMA],
  template: `
    <swiper-container #deck init="false" [class.dots]="dots()" [style.--width]="100 / perView() + '%'" (swiperslidechange)="follow($event)">
      @for (slide of slides(); track $index) {
        <!-- The Tab key would draw the next one half into view -->
        <swiper-slide [inert]="autoHeight() && $index !== active()">
          <div><ng-container *ngTemplateOutlet="template(); context: { $implicit: slide }" /></div>
        </swiper-slide>
      }
    </swiper-container>
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
    swiper-container {
      --swiper-theme-color: var(--ink-primary);
      --swiper-pagination-bottom: 0;
      --swiper-pagination-bullet-size: 8px;
      --swiper-pagination-bullet-horizontal-gap: 5px;
    }
    /* The same place before the library is there */
    swiper-container:not(:defined) {
      display: flex;
      overflow: hidden;
    }
    swiper-slide:not(:defined) {
      flex: 0 0 var(--width);
    }
    /* All as high as the highest */
    swiper-slide,
    swiper-slide > div {
      display: flex;
      box-sizing: border-box;
      height: auto;
    }
    swiper-slide > div {
      flex: 1;
      min-width: 0;
    }
    .dots swiper-slide {
      padding-bottom: var(--space-24);
    }
  `,
})
export class CarouselComponent<T> {
  readonly slides = input.required<readonly T[]>();
  /** A fraction shows the beginning of the next one. */
  readonly perView = input(1);
  readonly dots = input(true);
  /** As high as the slide on show, instead of the highest. */
  readonly autoHeight = input(false, { transform: booleanAttribute });
  /** The first slide in view. */
  readonly active = model(0);

  protected readonly template = contentChild.required(TemplateRef);
  private readonly deck = viewChild.required<ElementRef<SwiperContainer>>('deck');

  constructor() {
    afterNextRender(async () => {
      const { register } = await import('swiper/element/bundle');
      register();
      const deck = this.deck().nativeElement;
      // Its events would be taken for the page's own otherwise: it sends one named "click", too
      Object.assign(deck, {
        eventsPrefix: 'swiper',
        speed: 400,
        keyboard: true,
        initialSlide: this.active(),
        autoHeight: this.autoHeight(),
        ...this.options(),
      });
      if (deck.isConnected) deck.initialize();
    });
    effect(() => void Object.assign(this.deck().nativeElement, this.options()));
    effect(() => {
      // Read also while there is no library yet, so that it is followed
      const active = this.active();
      this.deck().nativeElement.swiper?.slideTo(active);
    });
    // What is on the slide may grow while people work with it
    afterRenderEffect((onCleanup) => {
      if (!this.autoHeight() || !this.slides().length) return;
      const deck = this.deck().nativeElement;
      const observer = new ResizeObserver(() => deck.swiper?.updateAutoHeight(200));
      const shown = deck.querySelectorAll('swiper-slide > div')[this.active()];
      if (shown) observer.observe(shown);
      onCleanup(() => observer.disconnect());
    });
  }

  private options() {
    return { slidesPerView: this.perView(), pagination: this.dots() && { clickable: true } };
  }

  protected follow({ target }: Event): void {
    const { nativeElement } = this.deck();
    // It begins where people have gone while it was being fetched, and says so before it is there
    if (target === nativeElement && nativeElement.swiper) this.active.set(nativeElement.swiper.activeIndex);
  }
}
