/*
 * Lays days out as columns beside each other on one scale of time, where a minute of the day
 * becomes a distance from the first hour shown. The inputs go through columnOf into one layout per
 * day, and the template draws grounds, free slots, entries and the line of the present from it.
 * Presses leave as outputs, and nothing is changed here. After rendering, an effect scrolls to
 * today and the present time, and holds back once somebody has scrolled by hand.
 */
import { Component, ElementRef, afterRenderEffect, computed, inject, input, output, untracked } from '@angular/core';
import { dayjs } from '#domain/dates';
import { readableOn } from '#domain/theme';
import { everyMinute } from '../../../core/clock';
import { type Placed, type ShownHours, beginOfView, columnOf } from './columns';
import { CustomDateFormatter } from './date-formatter';
import type { SummaryCalendarEvent } from './entries';

/** A quarter of an hour is 25 pixels high. */
const pixels = (minutes: number) => (minutes * 25) / 15;

/**
 * Goes by the device's clock, so 14:30 gives 870 even on a day when the clocks change.
 */
const minutesOfDay = (time: Date) => time.getHours() * 60 + time.getMinutes();

/** Days beside each other, with what takes place on them. Where a screen is too narrow for all, it is moved sideways. */
@Component({
  selector: 'app-time-grid',
  host: { tabIndex: '0', role: 'region', 'aria-label': 'Calendar' },
  template: `
    <div class="grid" [style.--scrolled]="widths(104, 60)" [style.--fitting]="widths(84, 28)">
      <div class="corner">{{ zone() }}</div>
      @for (column of columns(); track column.date.getTime()) {
        <h2 [class.today]="isToday(column.date)">
          @if (days().length === 1) {
            {{ format.dayViewTitle(column.date) }}
          } @else {
            {{ format.weekViewColumnHeader(column.date) }} <span>{{ format.weekViewColumnSubHeader(column.date) }}</span>
          }
        </h2>
      }
      <div class="hours" aria-hidden="true">
        @for (hour of labels(); track hour.getTime()) {
          <span>{{ format.dayViewHour(hour) }}</span>
        }
      </div>
      @for (column of columns(); track column.date.getTime()) {
        <div class="day" [class.today]="isToday(column.date)" [style.height.px]="height()">
          @for (one of column.behind; track one.event.meta.eid) {
            <div class="behind" [style]="boxOf(one)">{{ one.event.title }}</div>
          }
          @if (open()) {
            @for (minutes of column.free; track minutes) {
              @let time = timeOn(column.date, minutes);
              <button
                type="button"
                class="free"
                [attr.aria-label]="'Free at ' + format.dayViewHour(time) + ', ' + format.dayViewTitle(time)"
                [tabIndex]="$first ? 0 : -1"
                [style.top.px]="topOf(minutes)"
                (click)="segmentClicked.emit(time)"
                (keydown.arrowDown)="step($event, 'nextElementSibling')"
                (keydown.arrowUp)="step($event, 'previousElementSibling')"
              ></button>
            }
          }
          @for (one of column.front; track one.event.meta.eid) {
            <button type="button" class="entry" [attr.aria-label]="spoken(one)" [style]="boxOf(one)" (click)="eventClicked.emit(one.event)">
              {{ written(one) }}
            </button>
          }
          @if (isToday(column.date) && now() >= 0 && now() < height()) {
            <div class="now" [style.top.px]="now()"></div>
          }
        </div>
      }
    </div>
  `,
  styles: `
    :host {
      position: absolute;
      inset: 0;
      overflow: auto;
      background: var(--surface);
      scroll-padding: 48px 0 0 48px;
    }
    :host:focus-visible {
      outline-offset: -3px;
    }
    .grid {
      display: grid;
      grid-template-columns: var(--scrolled);
      /* The last hours can be scrolled from under the buttons in the corners */
      padding-bottom: 88px;
    }
    /* All of a week is in sight on a tablet held sideways. A container query would have Safari scroll back to midnight */
    @media (min-width: 700px) {
      .grid {
        grid-template-columns: var(--fitting);
      }
    }
    h2,
    .corner {
      position: sticky;
      top: 0;
      z-index: 2;
      margin: 0;
      padding: var(--space-8) var(--space-4);
      border-bottom: 1px solid var(--ion-border-color);
      background: var(--surface);
      font-size: var(--text-14);
      text-align: center;
      white-space: nowrap;
    }
    h2 span {
      margin-inline-start: var(--space-4);
      color: var(--muted);
      font-weight: 400;
    }
    h2.today {
      box-shadow: inset 0 -3px var(--ink-primary);
    }
    .corner {
      left: 0;
      z-index: 4;
      padding-inline: 0;
      color: var(--muted);
      font-size: var(--text-12);
    }
    .hours {
      position: sticky;
      left: 0;
      z-index: 3;
      background: var(--surface);
      color: var(--muted);
      font-size: var(--text-12);
      text-align: center;
    }
    .hours span {
      display: block;
      height: 100px;
      padding-top: var(--space-4);
      border-top: 1px solid transparent;
    }
    .day {
      position: relative;
      border-inline-start: 1px solid var(--ion-border-color);
      background: repeating-linear-gradient(var(--ion-border-color) 0 1px, transparent 1px 100px);
    }
    .day > * {
      position: absolute;
      box-sizing: border-box;
      overflow: hidden;
      font-size: var(--text-12);
      line-height: 1.25;
    }
    .behind {
      inset-inline: 0;
      padding: var(--space-4);
      text-align: center;
    }
    button {
      margin: 0;
      border: 0;
      font: inherit;
      cursor: pointer;
    }
    .free {
      inset-inline: 0;
      width: 100%;
      height: 25px;
      background: none;
    }
    .free:hover,
    .free:focus-visible {
      background: color-mix(in srgb, var(--ink-primary) 12%, transparent);
    }
    .entry {
      display: flex;
      min-height: 24px;
      padding: 2px 3px;
      border: 1px solid;
      border-inline-start-width: 3px;
      border-radius: 4px;
      overflow-wrap: anywhere;
      text-align: start;
    }
    .now {
      inset-inline: 0;
      z-index: 1;
      height: 2px;
      background: var(--ion-color-danger);
      pointer-events: none;
    }
  `,
})
export class TimeGridComponent {
  /**
   * The host element is what scrolls (see :host in the styles), so positions are read from it and
   * set on it.
   */
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly format = CustomDateFormatter;

  /**
   * The effect below compares this array by identity: a new array, even of the same dates, counts
   * as a move to other days and scrolls again. It needs at least one date, as the labels are built
   * on the first.
   */
  readonly days = input.required<readonly Date[]>();
  readonly hours = input.required<ShownHours>();
  /**
   * Those of all days together. Within a column the template tracks them by eid, so two entries of
   * one day need different ones.
   */
  readonly events = input.required<readonly SummaryCalendarEvent[]>();
  /** The name of the device's zone, where that needs to be said. */
  readonly zone = input('');
  /** Whether free time can be pressed. */
  readonly open = input(false);
  /**
   * Only for entries in front. What lies behind is drawn as plain boxes that can't be pressed.
   */
  readonly eventClicked = output<SummaryCalendarEvent>();
  readonly segmentClicked = output<Date>();

  /**
   * Gives a new array whenever days, events or hours change, which also wakes the scrolling
   * effect.
   */
  protected readonly columns = computed(() => this.days().map((date) => columnOf(date, this.events(), this.hours())));
  /** Busy days are wider, and none gets too narrow to be read. */
  protected widths(busy: number, lane: number): string {
    // With 104 and 60, a busy day of three lanes gets at least max(104, 180) = 180px and a share
    // of 4fr. With 84 and 28 the same day can shrink to 84px.
    const days = this.columns().map(({ front, lanes }) => `minmax(${Math.max(front.length ? busy : 84, lanes * lane)}px, ${lanes + 1}fr)`);
    // The first 48px hold the hours. The scrolling below and the scroll-padding in the styles
    // count on the same width.
    return ['48px', ...days].join(' ');
  }
  /**
   * The end hour has a row of its own: 8 to 17 gives ten labels and so a height of 1000px. The day
   * they are built on doesn't matter, as only the hour is written.
   */
  protected readonly labels = computed(() => {
    const { dayStartHour, dayEndHour } = this.hours();
    return Array.from({ length: dayEndHour - dayStartHour + 1 }, (_, i) => this.timeOn(this.days()[0]!, (dayStartHour + i) * 60));
  });
  protected readonly height = computed(() => this.labels().length * pixels(60));
  /**
   * Negative before the first hour and at least the height after the last, so whoever uses it
   * checks both ends.
   */
  protected readonly now = computed(() => this.topOf(minutesOfDay(everyMinute())));

  constructor() {
    // A plain variable and no signal, so that writing it doesn't run the effect again. It starts
    // empty, which makes the first run scroll.
    let shown: { days?: readonly Date[]; top?: number } = {};
    afterRenderEffect(() => {
      // Both are read before the early return, so that the effect depends on them in every run.
      const [days, columns] = [this.days(), this.columns()];
      // Bookings may come in later than the grid, or while somebody looks elsewhere
      if (days === shown.days && this.host.scrollTop !== shown.top) return;
      // isToday and now follow the clock. If they were tracked, each new minute would run the
      // effect again and could move the grid under somebody who is reading.
      untracked(() => {
        const column = columns.find(({ date }) => this.isToday(date));
        const today = this.host.querySelector<HTMLElement>('.day.today');
        // False when today isn't among the days, or when the present lies outside the hours shown.
        // The height at which the grid stands is then left alone, since scrollTo ignores an
        // undefined top.
        const isNow = column && this.now() >= 0 && this.now() < this.height();
        const top = isNow ? this.topOf(beginOfView(column.front, minutesOfDay(everyMinute()))) : undefined;
        // The column of hours sticks to the left and covers 48px, so today is brought to its edge
        // and not beneath it.
        this.host.scrollTo({ left: today ? today.offsetLeft - 48 : 0, top });
      });
      // Read back and not taken from what was asked for, because the browser stops at the end of
      // the content. Otherwise the next comparison would take that for scrolling by hand.
      shown = { days, top: this.host.scrollTop };
    });
  }

  /**
   * Reads the ticking clock, so the marks of today move on at midnight without a new input.
   */
  protected isToday = (date: Date) => dayjs(everyMinute()).isSame(date, 'day');
  /**
   * The minutes are left to the Date constructor, which carries them over: 570 becomes 9:30, and
   * 1440 midnight of the next day. It counts by the clock, so 9:30 stays 9:30 when the clocks
   * change.
   */
  protected timeOn = (date: Date, minutes: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate(), 0, minutes);
  /**
   * With a first hour of 8, 9:30 is (570 - 480) * 25 / 15 = 150px from the top.
   */
  protected topOf = (minutes: number) => pixels(minutes - this.hours().dayStartHour * 60);

  /** Where it gets narrow, the colour tells what somebody comes for. */
  protected written = ({ event, lanes }: Placed) => (lanes > 2 && event.meta.person) || event.title;
  /**
   * Begins with what is seen on the entry, then adds the full title and the times. The Set drops
   * the title where it is already what is written, so it isn't read out twice.
   */
  protected spoken(one: Placed) {
    const { title, start, end } = one.event;
    const times = [start, end].map(this.format.dayViewHour).join(' to ');
    return [...new Set([this.written(one), title, times])].join(', ');
  }

  /**
   * From 570 to 615 in lane 1 of 3, with a first hour of 8, gives a top of 150px, a height of
   * 75px, and a left and width of a third each. Lanes count from 0. The styles keep very short
   * entries at 24px.
   */
  protected boxOf({ event, from, to, lane, lanes }: Placed) {
    return {
      top: `${this.topOf(from)}px`,
      height: `${pixels(to - from)}px`,
      left: `${(lane * 100) / lanes}%`,
      width: `${100 / lanes}%`,
      background: event.color.secondary,
      'border-color': event.color.primary,
      color: readableOn(event.color.secondary),
    };
  }

  /**
   * Only the first free slot of a day is reached with Tab, the others with the arrows. Without
   * preventDefault the arrow would scroll the grid as well. Where there is no neighbour, the focus
   * stays.
   */
  protected step(event: Event, towards: 'nextElementSibling' | 'previousElementSibling') {
    event.preventDefault();
    ((event.target as HTMLElement)[towards] as HTMLElement | null)?.focus();
  }
}
