/*
 * Shows captured log lines in a modal, by type or all together, and lets the lines of this run be
 * sent to staff. The display input decides where lines come from: the analytics service's live
 * capture or the record passed in. One lookup by type feeds both the merged list and the
 * single-type lists, and the selected mode picks which of them is drawn. A one-second tick keeps
 * the single-type lists up to date, while the merged one stands still until an input changes.
 */
import { Component, DestroyRef, computed, inject, input, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { LogType, SessionLogRecord, logTypes, sortLogs } from '#domain/session-logs';
import { AnalyticsService } from '../core/analytics.service';
import { formattedDate } from '../core/date-format';
import { Overlays } from '../platform/overlays/overlays.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { ModalHeaderComponent } from '../kit/modal-header.component';

/**
 * iconInAll replaces icon only in the mixed list. An error there gets remove-circle, but
 * close-circle under its own segment; the types without iconInAll look the same in both.
 */
const kinds: Record<LogType, { label: string; icon: string; iconInAll?: string; color?: string }> = {
  log: { label: 'Logs', icon: 'caret-forward', color: 'medium' },
  err: { label: 'Errs', icon: 'close-circle', iconInAll: 'remove-circle', color: 'danger' },
  warn: { label: 'Warns', icon: 'warning', color: 'warning' },
  debug: { label: 'Debugs', icon: 'code', color: 'medium' },
  route: { label: 'Routes', icon: 'pin', color: 'primary' },
  event: { label: 'Events', icon: 'bulb', color: 'success' },
};

/** Captured lines: those of this run, or those that a member's device has sent. */
@Component({
  selector: 'session-logs-modal',
  imports: [IonButton, IonContent, IonIcon, IonItem, IonLabel, IonList, IonSegment, IonSegmentButton, IonToolbar, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Logs">
      <ng-container end>
        <ion-button aria-label="Wrap lines" [attr.aria-pressed]="wrap()" (click)="flipWrap()">
          <ion-icon slot="icon-only" name="list" aria-hidden="true" />
        </ion-button>
        @if (ofThisRun()) {
          <ion-button aria-label="Send" (click)="send()"><ion-icon slot="icon-only" name="send" aria-hidden="true" /></ion-button>
        }
      </ng-container>
      <ion-toolbar>
        <ion-segment [scrollable]="true" [value]="mode()" (ionChange)="mode.set($any($event.detail.value))">
          <ion-segment-button value="all"><ion-label>All</ion-label></ion-segment-button>
          @for (type of types; track type) {
            <ion-segment-button [value]="type"
              ><ion-label>{{ kinds[type].label }}</ion-label></ion-segment-button
            >
          }
        </ion-segment>
      </ion-toolbar>
    </app-modal-header>
    <ion-content>
      <div class="page">
        <ion-list>
          @for (entry of shown(); track $index) {
            <ion-item [button]="mode() !== 'all'" [detail]="false" (click)="mode() !== 'all' && flipWrap()">
              <ion-icon
                slot="start"
                size="small"
                [name]="icon(entry.type)"
                [color]="kinds[entry.type].color"
                [attr.aria-label]="entry.type"
              />
              <ion-label [class.ion-text-wrap]="wrap()" [class.ion-text-nowrap]="!wrap()">
                {{ entry.log }}
                @if (wrap()) {
                  <p class="ion-text-end">{{ formattedDate(entry.time, ofThisRun() ? 'mediumTime' : 'medium') }}</p>
                }
              </ion-label>
            </ion-item>
          } @empty {
            <ion-item><ion-label class="muted">Nothing here</ion-label></ion-item>
          }
        </ion-list>
      </div>
    </ion-content>
  `,
  styles: `
    ion-item ion-label {
      font-family: ui-monospace, monospace;
      font-size: var(--text-14);
      overflow-wrap: anywhere;
    }
    ion-item ion-icon {
      margin-inline-end: var(--space-12);
    }
  `,
})
export class LessionLogsModal {
  /** "mylogs" for this run; anything else shows the record. */
  readonly display = input('mylogs');
  readonly logRecord = input<SessionLogRecord>();

  private readonly analytics = inject(AnalyticsService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly router = inject(Router);
  protected readonly overlays = inject(Overlays);

  protected readonly kinds = kinds;
  protected readonly types = logTypes;
  protected readonly formattedDate = formattedDate;
  protected readonly mode = signal<'all' | LogType>('all');
  protected readonly wrap = signal(false);
  protected readonly ofThisRun = computed(() => this.display() === 'mylogs');

  /** Lines come in at any time, also while something is drawn, so the lists are looked at now and then. */
  private readonly looks = signal(0);
  /**
   * Gives a new function after each tick, so whatever tracks this signal is worked out again even
   * if the inputs are the same. The lines themselves are read when that function is called, not
   * when it is made.
   */
  private readonly lists = computed(() => {
    this.looks();
    return (type: LogType) =>
      this.ofThisRun() ? this.analytics.captured[type] : (this.logRecord()?.logs ?? []).filter((entry) => entry.type === type);
  });
  /**
   * The two inputs are read here just to be tracked, because everything inside untracked leaves no
   * dependency. The tick therefore does not sort the whole list again every second or move its
   * rows while someone reads; switching to another record does.
   */
  protected readonly all = computed(() => {
    this.display();
    this.logRecord();
    return untracked(() => sortLogs(logTypes.flatMap(this.lists())));
  });
  /**
   * The copy matters for a single type: a computed that returns the same array counts as
   * unchanged, so lines pushed into a captured array would not be drawn. As lists is tracked here,
   * new lines show within about a second.
   */
  protected readonly shown = computed(() => {
    const mode = this.mode();
    return mode === 'all' ? this.all() : [...this.lists()(mode)];
  });

  constructor() {
    // The interval would outlive the modal and keep it in memory, so it is cleared on destroy.
    // DestroyRef has to be injected here, while the constructor still runs in an injection
    // context.
    const timer = setInterval(() => this.looks.update((looks) => looks + 1), 1000);
    inject(DestroyRef).onDestroy(() => clearInterval(timer));
  }

  protected icon(type: LogType): string {
    return (this.mode() === 'all' && kinds[type].iconInAll) || kinds[type].icon;
  }

  /**
   * Called by the toolbar button, and by a tap on a row once a single type is selected. Unwrapped
   * rows also leave out the time.
   */
  protected flipWrap(): void {
    this.wrap.update((wrap) => !wrap);
  }

  /**
   * The role of the pressed button decides what follows. Cancel, or any other role, leaves the
   * modal open and sends nothing.
   */
  protected async send(): Promise<void> {
    const { role } = await this.overlays.ask({
      header: 'Send debug logs',
      message: 'Force send logs to staff? This will not notify staff. If you want to notify staff send through feedback system.',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Feedback', role: 'feedback' },
        { text: 'Send', role: 'send' },
      ],
    });
    if (role === 'send') {
      try {
        // Uploads the merged list, whichever segment is selected.
        await this.analytics.uploadLogs(this.all());
      } catch (error) {
        // A failed upload returns before closeModal, so the modal stays open and sending can be
        // tried again.
        console.error(error);
        return this.feedback.presentAlert('Not sent', null, 'An unknown error occurred. Please try again.');
      }
    }
    // Closing is awaited before the navigation, so that the modal is gone by the time the support
    // page opens.
    if (role === 'send' || role === 'feedback') await this.overlays.closeModal();
    if (role === 'feedback') await this.router.navigateByUrl('/support');
  }
}
