import { Injectable, computed, effect, inject, signal } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import type { TrackedChangeRecord } from '#domain/changes';
import { type Data, newId } from '#domain/documents';
import { LogEntry, LogType, SessionLogRecord, logLine, logTypes, sortLogs } from '#domain/session-logs';
import { withoutSignIn } from '#domain/start-address';
import { PageMeta, visitedName } from '#domain/visited-pages';
import { copy } from '#domain/encoding';
import { environment } from '../environment';
import type { Tracker } from '../platform/analytics/tracker';
import type { Writer } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { devicePlatforms, isNative } from '../platform/phone/device';
import { currentAddress } from './address';
import { AuthService } from './auth.service';
import { live } from './live';
import { Overlays } from '../platform/overlays/overlays.service';

const channels = { log: 'log', error: 'err', warn: 'warn', debug: 'debug' } as const satisfies Record<string, LogType>;

/** Session logs, page titles, and the log of staff's changes (audit log). */
@Injectable({ providedIn: 'root' })
export class AnalyticsService {
  private readonly database = inject(DATABASE);
  private readonly auth = inject(AuthService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly address = currentAddress();

  readonly version = environment.version;
  readonly pagesMeta = signal<PageMeta[]>([]);

  /** Captured lines by type, each list in the order in which they came. */
  readonly captured: Readonly<Record<LogType, LogEntry[]>> = { log: [], err: [], warn: [], debug: [], route: [], event: [] };

  private readonly settings = live(() => this.database.doc<{ trackingId?: string }>('config/analytics/trackingId/trackingId'), null);
  readonly trackingId = computed(() => this.settings()?.trackingId || null);
  private readonly tracker = signal<Tracker | null>(null);
  readonly gaActive = computed(() => this.tracker() !== null);

  /** The change that was picked in a history list. */
  trackedDetails: TrackedChangeRecord | null = null;
  /** The rows that the next page is to export. */
  csvDataExporterArray: Data[] = [];

  constructor() {
    effect(() => {
      const id = this.trackingId();
      if (id) void this.startTracker(id);
    });
  }

  initialize(host: { console: Console }): void {
    for (const [channel, type] of Object.entries(channels) as [keyof typeof channels, LogType][]) {
      const output = host.console[channel].bind(host.console);
      host.console[channel] = (...values: unknown[]) => {
        output(...values);
        this.capture(type, logLine(values));
      };
    }
    this.router.events.subscribe((event) => {
      if (!(event instanceof NavigationEnd)) return;
      const address = withoutSignIn(event.urlAfterRedirects);
      this.tracker()?.pageView(address);
      this.capture('route', address || 'undefined route');
    });
    host.console.debug(devicePlatforms().join(','));
    if (isNative()) void this.uploadAtPauses();
  }

  /** Pages call it whenever they are entered. */
  logPage(name: string, description: string | null, icon: string | null, image: string | null, route: string): void {
    this.pagesMeta.update((pages) => [...pages, { name, description, icon, image, route }]);
  }

  /** The title of the page on screen, as that page gave it. */
  readonly returnPageTitle = computed(() => visitedName(this.pagesMeta(), this.address()) ?? '...');

  async returnPagesForBreadcrumbs(): Promise<PageMeta[]> {
    return this.pagesMeta();
  }

  sendEvent(category: string, action: string, label: string | null = null, value: number | null = null, parameters: Data = {}): void {
    this.tracker()?.event(category, action, label, value, parameters);
    this.capture('event', `${category} ${action} ${label} ${value}`);
  }

  sendError(message: string): void {
    this.tracker()?.event('error', message, null, 0);
  }

  returnLogs(): LogEntry[] {
    return sortLogs(logTypes.flatMap((type) => this.captured[type]));
  }

  async displayLogs(): Promise<void> {
    await this.overlays.openNamed('sessionLogs', { display: 'mylogs' });
  }

  /** Uploads this session's log lines, which staff can read at the person's record. */
  async uploadLogs(logs = this.returnLogs(), id = newId()): Promise<void> {
    const uid = this.auth.uid();
    if (!uid) return;
    const record: SessionLogRecord = {
      logs,
      platforms: devicePlatforms(),
      time: new Date(),
      id: null,
      type: 'analytics',
      version: this.version,
    };
    await this.database.collection(`users/${uid}/logs`).doc(id).set(record);
  }

  /**
   * Adds an entry to the audit log. The records are copied at once, so the caller may go on changing them. Needn't be awaited and never
   * fails: the edit itself is saved.
   */
  async trackChange(type: string, path: string, operation: string, old: Data | null, changed: Data | null): Promise<void> {
    try {
      const batch = this.database.batch();
      this.noteChange(batch, type, path, operation, old, changed);
      await batch.commit();
    } catch (error) {
      console.error(`The change of ${path} is missing in the history.`, error);
    }
  }

  /** Stored together with the change itself. Where records go, there has to be a way back also when the answer is lost. */
  noteChange(writer: Pick<Writer, 'set'>, type: string, path: string, operation: string, old: Data | null, changed: Data | null): void {
    const id = this.database.newId();
    writer.set(`trackedChanges/${id}`, {
      id,
      type,
      operation,
      path,
      old: copy(old ?? null),
      new: copy(changed ?? null),
      date: new Date(),
      staffUid: this.auth.uid(),
    });
  }

  private capture(type: LogType, log: string): void {
    this.captured[type].push({ log, time: new Date(), type });
  }

  private async startTracker(id: string): Promise<void> {
    const { startTracker } = await import('../platform/analytics/tracker');
    const tracker = startTracker(id);
    // The first page is reported when it opens
    if (this.router.navigated) tracker.pageView(withoutSignIn(this.router.url));
    this.tracker.set(tracker);
  }

  private async uploadAtPauses(): Promise<void> {
    const { App } = await import('@capacitor/app');
    const run = newId();
    await App.addListener('pause', () => {
      console.debug('pausing application');
      // The log of one run grows in one place
      this.uploadLogs(undefined, run).catch((error: unknown) => console.warn(error));
    });
  }
}
