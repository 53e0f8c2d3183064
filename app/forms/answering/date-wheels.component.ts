/*
 * Wraps Ionic's date picker for a form field and sends out each pick as text. The field and the
 * usual presentation decide together which wheels appear, and that in turn decides whether the
 * time in a pick is kept. Nothing is stored here: the parent passes the value back in.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonDatetime } from '@ionic/angular/ion-datetime';
import { settingOf } from '#domain/forms/fields';
import type { FormField } from '#domain/forms/form';
import { type Presentation, hasTime, presentationOf } from '#domain/forms/presentation';
import { has24Hours } from '#domain/hours';

/**
 * Without limits of its own a field accepts days from 1900 to 2099. Minutes go in steps of five.
 */
@Component({
  selector: 'app-date-wheels',
  imports: [IonDatetime],
  template: `
    <ion-datetime
      size="cover"
      minuteValues="0,5,10,15,20,25,30,35,40,45,50,55"
      [hourCycle]="has24Hours() ? 'h23' : undefined"
      [preferWheel]="preferWheel()"
      [presentation]="presentation()"
      [min]="settingOf(item(), 'min') || '1900-01-01'"
      [max]="settingOf(item(), 'max') || '2099-12-31'"
      [value]="value()"
      (ionChange)="choose($any($event.detail.value))"
    />
  `,
  styles: `
    ion-datetime {
      --background: var(--surface);
      --background-rgb: 255, 255, 255;
      margin: 0 auto;
    }
  `,
})
export class DateWheelsComponent {
  readonly item = input.required<FormField>();
  readonly usual = input<Presentation>('date');
  readonly value = input<string | null>(null);
  /**
   * Where no time is shown, "2024-05-03T14:25:00" goes out as "2024-05-03T00:00:00".
   */
  readonly pick = output<string>();
  protected readonly has24Hours = has24Hours;
  protected readonly settingOf = settingOf;
  /** The wheels keep a time also where they show none. */
  protected readonly choose = (value: string) => this.pick.emit(hasTime(this.presentation()) ? value : value.replace(/T.*/, 'T00:00:00'));
  protected readonly presentation = computed(() => presentationOf(this.item(), this.usual()));
  /** A day of birth is many months away in a calendar. */
  protected readonly preferWheel = computed(() => this.presentation() === 'date' && matchMedia('(pointer: coarse)').matches);
}
