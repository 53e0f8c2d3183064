/*
 * Lays out one element from the look that tileLook computes: media, then heading, description and
 * button in a text column. One media template is placed at the top, left, right or bottom, as the
 * look says. Heading and description are filled in by the template service and go through the
 * sanitize pipe before they become HTML. Where text lies over a picture, a computed pair of text
 * colour and veil is set on the text box, and the writing inherits that colour. The button has no
 * handler of its own, so a click on it bubbles up to whatever holds the tile.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { tileLook } from '#domain/cta-format';
import { elementText } from '#domain/dynamic-elements';
import { withTextKept } from '#domain/markup';
import { type ColorFamily, familyColor, hexToRGB, readableOn } from '#domain/theme';
import { SanitizePipe } from '../core/sanitize.pipe';
import { ThemeService } from '../core/theme.service';
import { ContentCtaUnitMultimediaComponent } from './cta-unit-multimedia.component';
import { Templates } from './templates.service';

/** An element as a tile: media, heading, description and perhaps a button. Whoever holds it is pressed, not the tile itself. */
@Component({
  selector: 'app-content-cta-unit',
  imports: [ContentCtaUnitMultimediaComponent, IonButton, IonIcon, NgTemplateOutlet, SanitizePipe],
  template: `
    <ng-template #media><app-content-cta-unit-multimedia [cta]="cta()" [content]="content()" /></ng-template>

    @if (look().mediaPosition === 'top') {
      <ng-container *ngTemplateOutlet="media" />
    }
    @if (look().hasText) {
      <div
        [class]="'text ' + (look().overlay ? 'over ' + look().overlay : '')"
        [style]="look().styles.textCard"
        [style.color]="over()?.color"
        [style.background]="over()?.veil"
      >
        @if (look().mediaPosition === 'left') {
          <div class="start" [style]="look().styles.sideColumn"><ng-container *ngTemplateOutlet="media" /></div>
        }
        <div class="column" [style]="look().styles.textColumn">
          @if (cta().icon && look().overlay) {
            <div class="row" [style.justify-content]="look().styles.button['justify-content']">
              <ion-icon [name]="cta().icon!" [style]="look().styles.icon" aria-hidden="true" />
            </div>
          }
          @if (look().hasWriting) {
            <div
              [class.inked]="look().overlay || look().textColor"
              [style]="look().styles.writing"
              [style.color]="over() ? 'inherit' : undefined"
            >
              @if (heading()) {
                <h2
                  [class.cut]="look().styles.heading['-webkit-line-clamp']"
                  [style]="look().styles.heading"
                  [innerHTML]="heading() | sanitize"
                ></h2>
              }
              @if (description()) {
                <div
                  [class.cut]="look().styles.description['-webkit-line-clamp']"
                  [style]="look().styles.description"
                  [innerHTML]="description() | sanitize"
                ></div>
              }
            </div>
          }
          @if (look().hasButton) {
            <div class="row" [style]="look().styles.button">
              <ion-button
                [class.wide]="cta().buttonExpand !== 'inline'"
                [color]="buttonColor()"
                [fill]="cta().fill || 'solid'"
                [size]="cta().buttonSize ?? undefined"
                [shape]="cta().buttonShape ?? undefined"
              >
                @if (cta().linkAsButtonIcon) {
                  <ion-icon [slot]="cta().iconPosition || 'end'" [name]="cta().linkAsButtonIcon!" aria-hidden="true" />
                }
                {{ cta().linkAsButtonCta || 'Learn more' }}
              </ion-button>
            </div>
          }
        </div>
        @if (look().mediaPosition === 'right') {
          <div class="end" [style]="look().styles.sideColumn"><ng-container *ngTemplateOutlet="media" /></div>
        }
      </div>
    }
    @if (look().mediaPosition === 'bottom') {
      <ng-container *ngTemplateOutlet="media" />
    }
  `,
  styles: `
    :host {
      display: block;
      position: relative;
    }
    .text {
      display: flex;
      align-items: center;
    }
    .column {
      min-width: 0;
    }
    /* Rather wider than a word that breaks, as "Membership-s" */
    .column:only-child {
      min-width: auto;
      max-width: 100%;
    }
    .column:only-child h2 {
      overflow-wrap: break-word;
    }
    .start,
    .end {
      box-sizing: border-box;
      padding-inline-end: var(--space-12);
    }
    .end {
      padding-inline: var(--space-12) 0;
    }
    .row {
      display: flex;
    }
    h2 {
      margin: 0;
      font-weight: 600;
      line-height: 1.3;
      overflow-wrap: anywhere;
    }
    .inked h2 {
      color: inherit;
    }
    h2 + div {
      margin-top: var(--space-4);
      line-height: 1.4;
    }
    .cut {
      display: -webkit-box;
      -webkit-box-orient: vertical;
      overflow: hidden;
    }
    .wide {
      flex: 1;
    }
    .over {
      position: absolute;
      inset-inline: 0;
      z-index: 1;
      box-sizing: border-box;
    }
    .over.top {
      top: 0;
    }
    .over.bottom {
      bottom: 0;
    }
    .over.center {
      top: 50%;
      transform: translateY(-50%);
    }
  `,
})
export class ContentCtaUnitComponent {
  /**
   * Settings that are left out get their defaults in the template: fill becomes solid, the label
   * "Learn more", the button's icon goes to the end, and any buttonExpand other than inline, null
   * too, makes the button wide.
   */
  readonly cta = input.required<CtaElement>();
  /**
   * Both the look and the text templates depend on this record, so a change to it can alter layout
   * as well as wording.
   */
  readonly content = input.required<ContentPageRecord>();
  private readonly templates = inject(Templates);
  /**
   * Needed only for text over a picture, where a colour family has to become a real colour.
   */
  private readonly theme = inject(ThemeService);

  /**
   * The media component calls tileLook with the same two inputs, so position here and rows there
   * agree. Left and right are placed inside the text box and therefore need hasText; top and
   * bottom stand outside it and don't.
   */
  protected readonly look = computed(() => tileLook(this.cta(), this.content()));
  /**
   * Heading and description are separate computeds, so a template that fails in one leaves the
   * other as it is.
   */
  protected readonly heading = computed(() => this.text('cta'));
  protected readonly description = computed(() => this.text('description'));
  /** On a picture text has the colour that staff chose for it, else white, and a veil behind it on which it can be read. */
  protected readonly over = computed(() => {
    // Both an overlay and a picture are needed. With undefined the colour and background bindings
    // set nothing, and the writing isn't told to inherit, so the usual text colour holds.
    if (!this.look().overlay || !this.cta().image) return undefined;
    // A family name such as the theme uses, not a CSS colour, so it has to be looked up before it
    // can be used.
    const family = this.look().textColor;
    // Black at 45% keeps 55% of the picture's brightness: a white spot of 255 falls to about 140,
    // and white letters stand out on it.
    if (!family) return { color: '#ffffff', veil: 'rgb(0 0 0 / 45%)' };
    // The cast only satisfies the compiler. A family that the theme doesn't hold gives no colour
    // here, and then the Ionic variable of that name is used with a white veil. A found colour
    // gets a veil made from what readableOn returns for it.
    const color = familyColor(this.theme.defaults(), family as ColorFamily);
    // The theme has no red: that is the same everywhere, and dark
    return { color: color ?? `var(--ion-color-${family})`, veil: hexToRGB(color ? readableOn(color) : '#ffffff', 0.7) };
  });
  /**
   * Turns null into undefined, which the button's input takes as no colour set.
   */
  protected readonly buttonColor = computed(() => this.look().buttonColor ?? undefined);

  /**
   * Runs inside the computeds above, so the signals it reads are tracked and the text is made anew
   * when the element or its page changes.
   */
  private text(field: 'cta' | 'description'): string | null {
    // An error that left a computed would be thrown again at each read in the template and stop
    // the tile from rendering.
    try {
      return withTextKept(elementText(this.cta(), field, this.content(), this.templates.render) ?? '', true);
    } catch (error) {
      // What can't be read as a template is shown as it was written
      console.warn(error);
      // May be null, and then the template leaves that part out. The raw text still passes the
      // sanitize pipe, as both ways end in the same binding.
      return this.cta()[field];
    }
  }
}
