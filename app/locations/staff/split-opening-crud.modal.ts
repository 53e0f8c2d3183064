/*
 * Lets staff set the start and end of one weekday's break in a modal. It works on its own copy of
 * the break, in which either end may still be missing, and pressing an end opens its time wheels
 * and fills in a suggestion. Closing hands back the data together with a role, "save" or "delete",
 * and the opener acts on that role; nothing is stored here.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonDatetime } from '@ionic/angular/ion-datetime';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type OpeningSplit, minutesOf, splitTime, twoDigits } from '#domain/opening-hours';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';

type End = keyof OpeningSplit;

/** The break of one weekday. The opener's own stays as it was until this one is saved. */
@Component({
  selector: 'split-opening-crud',
  imports: [IonButton, IonDatetime, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Splits">
      <ng-container end>
        <ion-button color="danger" aria-label="Delete" (click)="remove()">
          <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
        </ion-button>
        <ion-button aria-label="Save" [disabled]="!complete()" (click)="save()">
          <ion-icon slot="icon-only" name="save" aria-hidden="true" />
        </ion-button>
      </ng-container>
    </app-modal-header>
    <div class="page">
      <h2>Add split</h2>
      <p class="muted">Timezone: {{ timezone() }}</p>
      @for (end of ends; track end.key) {
        @let time = newSplit()[end.key];
        <button type="button" [attr.aria-expanded]="picking() === end.key" (click)="pick(end.key)">
          {{ end.label }}
          <span [class.muted]="!time">{{ time ? end.existing + twoDigits(time) : end.key }}</span>
        </button>
        @if (picking() === end.key) {
          <ion-datetime
            presentation="time"
            size="cover"
            hourCycle="h23"
            minuteValues="0,15,30,45"
            [value]="twoDigits(time!)"
            (ionChange)="setDate($any($event.detail.value), end.key)"
          />
        }
      }
    </div>
  `,
  styles: `
    .page {
      width: 100%;
    }
    h2 {
      margin: var(--space-8) 0 0;
      font-size: var(--text-20);
      font-weight: 700;
    }
    p {
      margin: var(--space-4) 0 var(--space-12);
    }
    .page > button {
      display: flex;
      align-items: center;
      justify-content: space-between;
      width: 100%;
      min-height: 52px;
      padding: 0 var(--space-4);
      border: 0;
      border-top: 1px solid var(--ion-border-color);
      background: none;
      color: inherit;
      font: inherit;
      cursor: pointer;
    }
    ion-datetime {
      --background: var(--surface);
      --background-rgb: 255, 255, 255;
    }
  `,
})
export class SplitOpeningCrudModal {
  protected readonly overlays = inject(Overlays);
  protected readonly twoDigits = twoDigits;
  protected readonly ends: readonly { key: End; label: string; existing: string }[] = [
    { key: 'start', label: 'Start', existing: 'Existing value: ' },
    { key: 'end', label: 'End', existing: 'Existing value: ' },
  ];

  readonly existingSplit = input<OpeningSplit | null>(null);
  readonly timezone = input('');

  /**
   * Starts from the opener's break and starts over if another is passed in. Spreading null adds
   * nothing, so without a break both ends remain null.
   */
  protected readonly newSplit = linkedSignal<Record<End, string | null>>(() => ({ start: null, end: null, ...this.existingSplit() }));
  /**
   * Saving is disabled until this is true, so a break with one end doesn't leave through the
   * button.
   */
  protected readonly complete = computed(() => this.newSplit().start !== null && this.newSplit().end !== null);
  /** Whose wheels are shown. */
  protected readonly picking = signal<End | null>(null);

  /** Begins at noon, and ends an hour after it has begun: most breaks need no turn of the wheels. */
  protected pick(end: End) {
    // A second press on the same end hides its wheels, and a press on the other moves them there,
    // so at most one set is open.
    this.picking.update((shown) => (shown === end ? null : end));
    // A time that is already there is kept. Since a missing one is filled in below within the same
    // click, the wheels have a time by the time they are drawn.
    if (this.newSplit()[end] !== null) return;
    // Counted in minutes from midnight. With a start of 12:00 the end is 720 + 60 = 780, which is
    // 13:00; with 23:30 it is 1470, and the remainder by 1440 leaves 30, which is 0:30. An end
    // that is picked before the start also becomes 13:00.
    const begins = end === 'start' ? 12 * 60 : ((minutesOf(this.newSplit().start) ?? 12 * 60) + 60) % (24 * 60);
    this.set(end, Math.floor(begins / 60), begins % 60);
  }

  /** The time as it was picked, in nobody's time zone. */
  protected setDate(value: string, end: End) {
    // Takes the first hour and minute from the text and drops the rest: "09:30:00+02:00" gives 09
    // and 30, whatever the offset says. No match gives an empty list.
    const [, hour, minute] = /(\d\d):(\d\d)/.exec(value) ?? [];
    // These are still strings, so "00" counts as present and midnight gets through. Without a
    // match the old time stays.
    if (hour && minute) this.set(end, Number(hour), Number(minute));
  }

  private set(end: End, hour: number, minute: number) {
    // Replaces one end in a copy and leaves the other as it is.
    this.newSplit.update((split) => ({ ...split, [end]: splitTime(hour, minute) }));
  }

  protected save() {
    return this.overlays.closeModal(this.newSplit(), 'save');
  }

  /**
   * Null alone doesn't say why the modal closed, so the role tells the opener to remove the break.
   */
  protected remove() {
    return this.overlays.closeModal(null, 'delete');
  }
}
