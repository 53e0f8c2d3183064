/*
 * Leads through two or three slides, of which one is in view, and hands the choice to whoever
 * opened the popover. The chosen period decides whether the slide for how long ago exists, and the
 * mode decides which button the last slide has. All state is in signals: the radio groups write
 * `period` and `timeframe`, the arrows move `slide`, and the last button closes the popover with
 * the values as they are then. Nothing has to be chosen first, so both can be null.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { periods, returnCutOffDates } from '#domain/periods';
import { capital } from '#domain/users';
import { Overlays } from '../platform/overlays/overlays.service';

/**
 * Asks for a period, and how many periods ago. Closes with both under the role "run", or in the mode "report" with the dates
 * as well under the role "save".
 */
@Component({
  selector: 'date-range-select-popover',
  imports: [IonButton, IonButtons, IonIcon, IonItem, IonRadio, IonRadioGroup, IonTitle, IonToolbar],
  template: `
    <ion-toolbar>
      <ion-buttons slot="start">
        <ion-button aria-label="Back" [disabled]="slide() === 0" (click)="slide.set(slide() - 1)">
          <ion-icon slot="icon-only" name="chevron-back" aria-hidden="true" />
        </ion-button>
      </ion-buttons>
      <ion-title>Select</ion-title>
      <ion-buttons slot="end">
        <ion-button aria-label="Next" [disabled]="slide() === slides().length - 1" (click)="slide.set(slide() + 1)">
          <ion-icon slot="icon-only" name="chevron-forward" aria-hidden="true" />
        </ion-button>
      </ion-buttons>
    </ion-toolbar>
    <div class="slides" [style.translate]="slide() * -100 + '%'">
      @for (name of slides(); track name) {
        <section [inert]="slides()[slide()] !== name">
          @switch (name) {
            @case ('Range') {
              <h2>Range</h2>
              <ion-radio-group aria-label="Range" [value]="period()" (ionChange)="period.set($event.detail.value)">
                @for (one of periods; track one) {
                  <ion-item lines="none"
                    ><ion-radio [value]="one">{{ capital(inWords(one)) }}</ion-radio></ion-item
                  >
                }
                <ion-item lines="none"><ion-radio [value]="null">All</ion-radio></ion-item>
              </ion-radio-group>
            }
            @case ('Period') {
              <h2>Period</h2>
              <ion-radio-group aria-label="Period" [value]="timeframe()" (ionChange)="timeframe.set($event.detail.value)">
                @for (ago of [0, -1, -2, -3, -4]; track ago) {
                  <ion-item lines="none"
                    ><ion-radio [value]="ago">{{ describe(ago) }}</ion-radio></ion-item
                  >
                }
              </ion-radio-group>
            }
            @default {
              @if (asks() === 'csv') {
                <ion-button expand="block" (click)="submit()">Export</ion-button>
              } @else if (asks() === 'report') {
                <ion-button expand="block" (click)="save()">Run</ion-button>
              }
            }
          }
        </section>
      }
    </div>
    <div class="dots" aria-hidden="true">
      @for (name of slides(); track name) {
        <span [class.on]="slides()[slide()] === name"></span>
      }
    </div>
  `,
  styles: `
    :host {
      display: block;
      overflow: hidden;
    }
    ion-title {
      padding-inline: 52px;
    }
    .slides {
      display: flex;
      transition: translate 400ms;
    }
    section {
      display: flex;
      flex: none;
      flex-direction: column;
      justify-content: center;
      width: 100%;
      padding: 0 var(--space-16);
    }
    h2 {
      margin: var(--space-8) 0;
      font-size: var(--text-16);
      font-weight: 700;
    }
    ion-radio-group {
      flex: 1;
    }
    ion-item {
      --min-height: 44px;
      --padding-start: 0;
      --inner-padding-end: 0;
    }
    .dots {
      display: flex;
      justify-content: center;
      gap: var(--space-8);
      padding: var(--space-12);
    }
    span {
      width: 8px;
      height: 8px;
      border-radius: 50%;
      background: var(--ion-border-color);
    }
    span.on {
      background: var(--ink-primary);
    }
  `,
})
export class DateRangeSelectPopover {
  /**
   * Set by whoever opens the popover. The data export leaves it out and so gets the "csv" button.
   */
  readonly mode = input<string>();

  private readonly overlays = inject(Overlays);
  protected readonly capital = capital;
  protected readonly periods = periods;
  /**
   * An empty mode counts as "csv" too, hence `||` and not `??`.
   */
  protected readonly asks = computed(() => this.mode() || 'csv');
  /**
   * Null stands for "All", which is also what is selected at the start.
   */
  protected readonly period = signal<string | null>(null);
  protected readonly timeframe = signal<number | null>(null);
  /**
   * Without a period there is nothing to count back, so "All" leads straight from the range to the
   * button. The names are also the keys by which the template tracks and switches its sections, so
   * they have to stay unique and match its cases.
   */
  protected readonly slides = computed(() => (this.period() ? ['Range', 'Period', 'Send'] : ['Range', 'Send']));
  /**
   * An index into `slides()`. The list only changes length through the range's radio buttons,
   * which can be used only on slide 0, so the index stays within it. The arrows are disabled at
   * both ends for the same reason.
   */
  protected readonly slide = signal(0);

  /** "financial year" */
  protected readonly inWords = (period: string) => period.replace('-', ' ');

  /**
   * Words for a number of periods back, given as zero or less: with "financial-year", 0 gives
   * "This financial year", -1 "Last financial year" and -3 "3 financial years ago". Days have
   * words of their own for the first two.
   */
  protected describe(ago: number): string {
    // The period can't be null here, since the slide that calls this is only there while one is
    // chosen.
    const period = this.inWords(this.period()!);
    if (ago === 0) return period === 'day' ? 'Today' : `This ${period}`;
    if (ago === -1) return period === 'day' ? 'Yesterday' : `Last ${period}`;
    return `${-ago} ${period}s ago`;
  }

  /**
   * Closes with the bare choice and leaves the dates to the receiver. The keys and the role "run"
   * are what `dataExport` reads: under any other role it stops without exporting.
   */
  protected submit(): void {
    void this.overlays.closePopover({ period: this.period(), timeframe: this.timeframe() }, 'run');
  }

  protected save(): void {
    const [timeRange, timeRangeModifier] = [this.period(), this.timeframe()];
    // The choice is spread in last, so it wins should the calculated dates have keys of the same
    // name. It goes along under other names than in `submit`: `timeRange` for the period and
    // `timeRangeModifier` for how many periods ago.
    void this.overlays.closePopover({ ...returnCutOffDates(timeRange, timeRangeModifier), timeRange, timeRangeModifier }, 'save');
  }
}
