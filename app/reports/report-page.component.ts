/*
 * Frames a report in two states, told apart by the report's `fetched`. Before a search it offers a
 * ready-made or a custom range; afterwards it shows the period, the progress or the failure, and
 * the content projected by the page around it. Period and progress live in the report, which is
 * steered from here by setting its two dates and calling `search`, `quickTime` and `clear`. The
 * rows stay with the page, which hears of a download through `export`.
 */
import { Component, booleanAttribute, computed, input, model, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { dateText } from '#domain/dates';
import { DateFieldComponent } from '../kit/date-field.component';
import type { Help } from '../kit/editor-help.modal';
import { EmptyComponent } from '../kit/empty.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { TabStripComponent, type Tab } from '../kit/tab-strip.component';
import type { Report } from './report';

/** The frame of a report: it asks for the period, and then shows the content, which says what was found in it. */
@Component({
  selector: 'app-report-page',
  imports: [DateFieldComponent, EmptyComponent, IonButton, IonIcon, IonList, IonSpinner, StaffPageComponent, TabStripComponent],
  template: `
    @let its = report();
    <app-staff-page badge="Report" [heading]="heading()" [backTo]="backTo()" [help]="help()">
      @if (its.fetched()) {
        <ion-button actions fill="clear" aria-label="Download" [disabled]="its.incomplete()" (click)="export.emit()">
          <ion-icon slot="icon-only" name="download" aria-hidden="true" />
        </ion-button>
      }
      <ng-container ngProjectAs="[top]">
        @if (its.fetched() && views().length) {
          <app-tab-strip [tabs]="views()" [(tab)]="view" />
        }
      </ng-container>
      @if (about(); as text) {
        <p class="muted">{{ text }}</p>
      }
      @if (its.fetched()) {
        <div class="head">
          <ion-button size="small" fill="outline" (click)="its.clear()">
            <ion-icon slot="start" name="close" aria-hidden="true" />Clear
          </ion-button>
          @if (its.loading()) {
            <span role="status"><ion-spinner aria-hidden="true" /> {{ its.count().toLocaleString('en-US') }} so far</span>
          } @else {
            <span>{{ complete() ? dateText(its.startTime(), null, 'day') + ' – ' + dateText(its.endTime(), null, 'day') : 'All' }}</span>
          }
        </div>
        @if (its.unarchived(); as count) {
          <p role="status">{{ heading() }} of this period that aren’t archived yet, and aren’t counted here: {{ count }}</p>
        }
        @if (its.error()) {
          <app-empty [failure]="its.error()" button="Try again" (press)="its.search()" />
        } @else if (!its.loading() || partly()) {
          <ng-content />
        }
      } @else {
        <h2 class="section">Defined range</h2>
        <ion-button expand="block" fill="outline" (click)="its.quickTime()">Select</ion-button>
        <h2 class="section">Custom range</h2>
        <ion-list>
          <app-date-field kind="date" label="Start" [value]="its.startTime()" (valueChange)="its.startTime.set($any($event))" />
          <app-date-field kind="date" label="End" [value]="its.endTime()" (valueChange)="its.endTime.set($any($event))" />
        </ion-list>
        @if (complete()) {
          <ion-button expand="block" (click)="its.search()">Search</ion-button>
        }
      }
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    .head {
      display: flex;
      align-items: center;
      justify-content: space-between;
      gap: var(--space-12);
      min-height: 44px;
      margin-bottom: var(--space-8);
    }
    .head span {
      display: flex;
      gap: var(--space-8);
      align-items: center;
      color: var(--muted);
    }
    ion-list {
      margin-bottom: var(--space-16);
    }
  `,
})
export class ReportPageComponent {
  /**
   * The narrowed `Report` type leaves out `found`, `export` and `drop`, so the frame can steer the
   * search but not reach the records.
   */
  readonly report = input.required<Report>();
  /**
   * Also begins the notice of what isn't archived, as in 'Orders of this period that aren’t
   * archived yet', so it has to read well as a plural there.
   */
  readonly heading = input.required<string>();
  readonly backTo = input('/controls/reports');
  /** What is counted, and by which date. */
  readonly about = input<string>();
  readonly help = input<Help>();
  /** Whether the content can be read while more is on its way. */
  readonly partly = input(false, { transform: booleanAttribute });
  /**
   * While this is empty no tabs are drawn, and `view` stays as the page set it.
   */
  readonly views = input<readonly Tab[]>([]);
  /**
   * Two-way, so that a tab chosen here reaches the page, which picks its content by it.
   */
  readonly view = model<string>();
  /**
   * Carries no value, since the page knows its rows and hands them to the report's own export. The
   * button waits while `incomplete` holds; a failure alone doesn't disable it, because the report
   * then asks staff whether to take a partial list.
   */
  readonly export = output();

  protected readonly dateText = dateText;
  /**
   * Both dates or nothing: with only a start set, Search stays hidden. If `quickTime` leaves a
   * date empty, the head says 'All', which matches the report's query, since that drops both
   * bounds as soon as one is missing.
   */
  protected readonly complete = computed(() => !!this.report().startTime() && !!this.report().endTime());
}
