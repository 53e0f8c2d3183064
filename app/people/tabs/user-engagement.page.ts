/*
 * Shows how a member uses the app in two lists, their session logs and the time they spent on
 * content. `segment` holds the chosen tab and also steers the reading: the query of the other tab
 * is null. Logs come in steps that a button extends, whereas the analytics are read whole. A log
 * opens in an overlay, and an analytics entry can be deleted.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { dateText } from '#domain/dates';
import type { SessionLogRecord } from '#domain/session-logs';
import type { ContentEngagementRecord } from '../../content/engagement';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { memberOfPage } from '../member-of-page';
import { UserTabComponent, listTab } from '../user-tab.component';

/**
 * Both the first number of logs and what each press of the button adds.
 */
const step = 15;

/** How a member uses the app: what their devices have sent, and how long they were on which page. */
@Component({
  selector: 'user-engagement',
  imports: [IonButton, IonIcon, UserTabComponent],
  template: `
    <app-user-tab heading="Engagement" [member]="member" [tabs]="tabs" [(tab)]="segment">
      <div [hidden]="segment() !== 'logs' || logs()?.length !== logLimit()">
        <ion-button fill="clear" expand="block" aria-label="Show more" (click)="upLogLimit()">
          <ion-icon slot="icon-only" name="add" aria-hidden="true" />
        </ion-button>
      </div>
    </app-user-tab>
  `,
})
export class UserEngagementPage {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  protected readonly member = memberOfPage();
  protected readonly segment = signal<string | undefined>('logs');
  /**
   * The button shows while the list is exactly as long as this limit. 12 logs of 15 mean that
   * there are no more, so it hides. With exactly 15 it shows, and one press raises the limit to 30
   * and hides it.
   */
  protected readonly logLimit = signal(step);

  /**
   * Reads `segment` and `logLimit` inside the function, so a change of either leads to a new
   * query.
   */
  protected readonly logs = live(() =>
    this.segment() === 'logs'
      ? this.database.collection<SessionLogRecord>(`users/${this.member.uid}/logs`).orderBy('time', 'desc').limit(this.logLimit())
      : null,
  );
  private readonly engagement = live(() =>
    this.segment() === 'engagement'
      ? this.database.collection<ContentEngagementRecord>(`users/${this.member.uid}/contentEngagement`).orderBy('date', 'desc')
      : null,
  );

  protected readonly tabs = [
    listTab({
      value: 'logs',
      label: 'Logs',
      of: this.logs,
      none: 'Each visit of this member to the app appears here.',
      // `join()` without an argument puts bare commas between the platforms: “iOS” and “Web”
      // become “ios,web”.
      row: (logRecord: SessionLogRecord) => ({
        heading: `${dateText(logRecord.time)} - ${logRecord.platforms.join().toLowerCase()}`,
        press: () => this.overlays.openNamed('sessionLogs', { display: 'displaylogs', logRecord }),
      }),
    }),
    listTab({
      value: 'engagement',
      label: 'Analytics',
      of: this.engagement,
      none: 'Pages that this member reads appear here, with the time spent on each.',
      // Parts that don't apply are false or empty and get filtered out. A page read to the end
      // without a click gives “complete.” and the date.
      row: ({ id, title, time, complete, ctaClicked, date }: ContentEngagementRecord) => ({
        heading: `${title || 'no content name recorded'} (${time} seconds)`.toLowerCase(),
        line: [complete && 'complete.', ctaClicked && `cta clicked : ${ctaClicked}.`, `${dateText(date)}.`].filter(Boolean).join(' '),
        actions: [{ icon: 'trash', label: 'Delete', press: () => this.deleteEngagement(id, title) }],
      }),
    }),
  ];

  protected upLogLimit() {
    this.logLimit.update((limit) => limit + step);
  }

  /**
   * The title may be null, so the question then speaks of “this page”.
   */
  private deleteEngagement(id: string, title: string | null) {
    const path = `users/${this.member.uid}/contentEngagement/${id}`;
    return this.feedback.deleted(`Delete what is known of “${title || 'this page'}”?`, () => this.database.doc(path).delete());
  }
}
