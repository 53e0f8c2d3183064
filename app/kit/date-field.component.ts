import { Component, booleanAttribute, computed, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { dayAlone, dayjs, whoseClocks } from '#domain/dates';
import { deviceZone, homeZone } from '#domain/home-zone';
import { minutesOf, splitTime, twoDigits } from '#domain/opening-hours';
import { TypedField } from './typed-field';

type Value = Date | string | null;

const kinds = {
  date: { type: 'date', pattern: 'YYYY-MM-DD' },
  datetime: { type: 'datetime-local', pattern: 'YYYY-MM-DDTHH:mm' },
  time: { type: 'time', pattern: '' },
} as const;

/** Holds a `Date`, or with `asText` what was typed, or for a time of day a text such as "9:0". The device's own control asks for it. */
@Component({
  selector: 'app-date-field',
  imports: [IonButton, IonIcon, IonInput, IonItem],
  template: `
    <ion-item>
      <ion-input
        labelPlacement="stacked"
        [class.empty]="!typed() && !half()"
        [type]="kinds[kind()].type"
        [label]="label()"
        [value]="typed()"
        [disabled]="disabled()"
        [min]="textOf(from() ?? null)"
        [max]="textOf(to() ?? null)"
        [step]="step() ? '' + 60 * step()! : undefined"
        (ionInput)="type($any($event.detail.value))"
        (ionBlur)="look(); touch.emit()"
      />
      @if ((value() || half()) && !required() && !disabled()) {
        <ion-button slot="end" fill="clear" color="medium" [attr.aria-label]="'Remove ' + label()" (click)="remove()">
          <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
        </ion-button>
      }
    </ion-item>
    @if (clocks(); as clocks) {
      <p class="muted">{{ clocks }}</p>
    }
  `,
  styles: `
    p {
      margin: 0;
      padding: 0 var(--space-16) var(--space-12);
      font-size: var(--text-14);
    }
  `,
})
export class DateFieldComponent extends TypedField<Date | string> {
  protected readonly kinds = kinds;
  readonly kind = input<keyof typeof kinds>('datetime');
  /** On whose clock; without one, on this device's. */
  readonly zone = input<string | null>();
  readonly asText = input(false);
  /** For a day without a time, which is the same in every zone. */
  readonly alone = input(false, { transform: booleanAttribute });
  /** What the device's control offers: nothing before or after these, and minutes in such steps. */
  readonly from = input<Date>();
  readonly to = input<Date>();
  readonly step = input<number>();

  /** Whose clocks these are, where the business's show something else. */
  protected readonly clocks = computed(() => {
    if (this.kind() !== 'datetime' || this.zone()) return undefined;
    const value = this.value();
    const name = whoseClocks(value instanceof Date ? value : new Date(), deviceZone(), homeZone());
    return name ? `On this device’s clocks (${name.trim()})` : undefined;
  });

  protected textOf(value: Value): string {
    if (value === null || value === '') return '';
    if (this.kind() === 'time') return minutesOf(String(value)) === null ? '' : twoDigits(String(value));
    const date = this.zone() ? dayjs(value).tz(this.zone()!) : dayjs(value);
    return date.isValid() ? date.format(kinds[this.kind()].pattern) : '';
  }

  protected valueOf(text: string): Value {
    if (!text) return null;
    if (this.asText()) return text;
    if (this.alone()) return dayAlone(text);
    if (this.kind() === 'time') return splitTime(...(text.split(':').map(Number) as [number, number]));
    return (this.zone() ? dayjs.tz(text, this.zone()!) : dayjs(text)).toDate();
  }
}
