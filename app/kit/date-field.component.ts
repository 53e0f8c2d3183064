import {
  Component,
  DestroyRef,
  ElementRef,
  afterNextRender,
  booleanAttribute,
  computed,
  inject,
  input,
  linkedSignal,
  model,
  output,
} from '@angular/core';
import { FORM_FIELD, type FormValueControl, transformedValue } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { dayAlone, dayjs } from '#domain/dates';
import { minutesOf, splitTime, twoDigits } from '#domain/opening-hours';
import { askBeforeLeaving } from '../core/unsaved';
import { halfProblem, leftHalf } from './left-half';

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
  `,
})
export class DateFieldComponent implements FormValueControl<Value> {
  protected readonly kinds = kinds;
  readonly value = model<Value>(null);
  readonly touch = output();
  readonly disabled = input(false);
  readonly required = input(false);
  readonly label = input.required<string>();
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

  private readonly shown = computed(() => this.textOf(this.value()));
  /** What is typed stays as it is while it means the value: the year 2030 begins as the year 2. */
  protected readonly typed = linkedSignal<string, string>({
    source: this.shown,
    computation: (shown, before) => (before && this.textOf(this.valueOf(before.value)) === shown ? before.value : shown),
  });

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly field = inject(FORM_FIELD, { optional: true, self: true });
  /** Browsers answer half a date with none at all. The form has it as an error, and keeps the value from before. */
  protected readonly half = transformedValue<Value, boolean>(this.value, {
    parse: (half) => (half ? { error: { kind: 'half', message: halfProblem(this.label()) } } : {}),
    format: () => false,
  });

  constructor() {
    // An empty field that is half filled in says nothing by itself, and not every browser leaves it for a button
    const look = () => this.look();
    document.addEventListener('click', look, true);
    inject(DestroyRef).onDestroy(() => document.removeEventListener('click', look, true));
    if (!this.field) return;
    const { state } = this.field;
    afterNextRender(() => leftHalf(state()).set(false));
    inject(DestroyRef).onDestroy(() => leftHalf(state()).set(this.half()));
    // "Done" in a sheet would take the value from before
    askBeforeLeaving({ changed: () => this.half() && !!this.host.closest('ion-modal'), discard: () => this.show(this.shown()) });
  }

  private readonly control = () => this.host.querySelector('input');

  protected look() {
    const half = !!this.control()?.validity.badInput;
    if (half !== this.half()) this.half.set(half);
  }

  protected type(text: string | null) {
    this.typed.set(text ?? '');
    // Without a form nobody else would know that it isn't complete
    if (!this.field || !this.control()?.validity.badInput) this.value.set(this.valueOf(text ?? ''));
    this.look();
  }

  protected remove() {
    this.value.set(null);
    this.show('');
  }

  private show(text: string) {
    this.typed.set(text);
    const control = this.control();
    if (control) control.value = text;
    this.half.set(false);
  }

  protected textOf(value: Value): string {
    if (value === null || value === '') return '';
    if (this.kind() === 'time') return minutesOf(String(value)) === null ? '' : twoDigits(String(value));
    const date = this.zone() ? dayjs(value).tz(this.zone()!) : dayjs(value);
    return date.isValid() ? date.format(kinds[this.kind()].pattern) : '';
  }

  private valueOf(text: string): Value {
    if (!text) return null;
    if (this.asText()) return text;
    if (this.alone()) return dayAlone(text);
    if (this.kind() === 'time') return splitTime(...(text.split(':').map(Number) as [number, number]));
    return (this.zone() ? dayjs.tz(text, this.zone()!) : dayjs(text)).toDate();
  }
}
