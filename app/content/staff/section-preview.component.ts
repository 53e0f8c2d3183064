/*
 * Draws the section that staff are editing with the component members get, at the full width of a
 * phone or computer and then zoomed down to the room there is. The content passes through a
 * debounced copy of the record, while the box, the background and the check for emptiness follow
 * each edit directly. A ResizeObserver on the host feeds the zoom, and the choice of screen is
 * shared by all previews through a signal outside the class.
 */
import { Component, DestroyRef, ElementRef, computed, debounced, inject, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Background, ContentPageRecord } from '#domain/content';
import { returnBackground, sectionStyle } from '#domain/cta-format';
import { openToAll } from '#domain/visibility';
import { devicePlatforms } from '../../platform/phone/device';
import { ContentCtaComponent } from '../content-cta.component';

/** Nothing is asked for every letter of a query's path. */
const typed = ({ dynamicPath }: ContentPageRecord) => (dynamicPath ? new Promise<void>((resolve) => setTimeout(resolve, 500)) : undefined);

/**
 * Layout widths in pixels before zooming. This one also stands in for the room until the host has
 * been measured.
 */
const phone = 360;
const computer = 1120;
/** Staff who look at one screen go on with it, also in what they open over the page. */
const isWide = signal(false);

/** What staff are making, as those see it who may see all of it: small, and without effect when it is tapped. */
@Component({
  selector: 'app-section-preview',
  imports: [ContentCtaComponent, IonIcon],
  host: { '[style.background]': 'ground()' },
  template: `
    <div class="screen">
      <div inert aria-hidden="true" [style.width.px]="width()" [style.zoom]="zoom()">
        @if (isEmpty()) {
          <p class="muted">What members will see</p>
        } @else {
          <div [style]="box()"><app-content-cta [content]="shown()" [screenWidth]="width()" /></div>
        }
      </div>
    </div>
    @if (!isEmpty()) {
      <button type="button" [attr.aria-label]="'Show it on a ' + (isWide() ? 'phone' : 'computer')" (click)="isWide.set(!isWide())">
        <ion-icon [name]="isWide() ? 'phone-portrait-outline' : 'desktop-outline'" aria-hidden="true" />
      </button>
    }
  `,
  styles: `
    :host {
      position: relative;
      display: block;
      border-bottom: 1px solid var(--ion-border-color);
      background: var(--ground);
    }
    .screen {
      overflow: hidden auto;
      max-height: 34vh;
    }
    .screen > div {
      margin: auto;
    }
    p {
      text-align: center;
    }
    button {
      position: absolute;
      inset-block-end: 0;
      inset-inline-end: 0;
      width: 44px;
      height: 44px;
      border: 0;
      background: none;
      color: var(--muted);
      font-size: var(--text-20);
      cursor: pointer;
    }
  `,
})
export class SectionPreviewComponent {
  readonly section = input.required<ContentPageRecord>();
  /** What lies behind the sections around it. A page on its own has none, and no box. */
  readonly stack = input<Partial<Background> | null>({});

  protected readonly isWide = isWide;
  protected readonly width = computed(() => (isWide() ? computer : phone));
  private readonly room = signal(phone);
  /**
   * With 400 pixels of room, a computer is drawn at 400 / 1120, about 0.36. A phone would get 400
   * / 360, so the limit of 0.75 applies.
   */
  protected readonly zoom = computed(() => Math.min(0.75, this.room() / this.width()));

  private readonly isIos = devicePlatforms().includes('ios');
  /**
   * With a query path, `typed` holds a new record back for 500 milliseconds. Without one it
   * returns undefined, and the record is taken over at once.
   */
  private readonly settled = debounced(this.section, typed);
  /**
   * `openToAll()` is spread last so that it overrides the limits on each element. Only copies are
   * changed, never the record being edited.
   */
  protected readonly shown = computed(() => {
    const section = this.settled.value();
    return { ...section, ctas: section.ctas.map((element) => ({ ...element, ...openToAll() })) };
  });
  /**
   * The default `{}` counts as a stack. Only an explicit null drops the section's style and leaves
   * plain padding.
   */
  protected readonly box = computed(() => (this.stack() ? sectionStyle(this.section(), this.isIos) : { padding: '16px' }));
  /**
   * Null removes the inline style, and the `--ground` background of the stylesheet shows again.
   */
  protected readonly ground = computed(() => (this.stack() ? returnBackground(this.stack()!) : null));
  /**
   * A query path alone counts as content, because its elements come from records. Elements with
   * none of these fields filled don't count.
   */
  protected readonly isEmpty = computed(() => {
    const { ctas, dynamicPath } = this.section();
    return (
      !dynamicPath && !ctas.some(({ cta, description, icon, image, audio, video }) => cta || description || icon || image || audio || video)
    );
  });

  constructor() {
    const resized = new ResizeObserver(([its]) => this.room.set(its!.contentRect.width));
    // `inject` works here only because the constructor runs in an injection context; inside the
    // observer's callback it would throw.
    resized.observe(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
    inject(DestroyRef).onDestroy(() => resized.disconnect());
  }
}
