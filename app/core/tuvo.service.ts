import { Injectable, computed, effect, inject, signal } from '@angular/core';
import type { Data } from '#domain/documents';
import type { LibraryPlace } from '#domain/library/apps';
import { environment } from '../environment';
import { MAKER_DATABASE } from '../platform/hosts';
import { live } from './live';

/** `users/{appId}` of the maker's database: what the maker knows about this app. */
interface AppIndexRecord extends Data, LibraryPlace {
  /** Whose library of assets and packages this app uses. */
  agent?: string | null;
  wizardCompleted?: boolean;
  /** The maker's lessons and name aren't shown; the agent's lessons take their place. */
  removeTuvoAppBranding?: boolean;
  agentLessons?: { name: string; link: string }[];
}

/** `terms/{id}` of the maker's database. */
interface TermsRecord {
  id: string;
  termsDate: Date;
  /** For the business, in HTML. */
  businessTerms: string;
  /** For its members, in HTML. */
  userTerms: string;
}

/** The app's line to its maker. */
@Injectable({ providedIn: 'root' })
export class TuvoService {
  readonly firestore = inject(MAKER_DATABASE);
  readonly appId = environment.tuvoId;

  readonly appIndexObject = live(() => this.firestore.doc<AppIndexRecord>(`users/${this.appId}`), null);
  /** The agent of the moment at which the app started. */
  readonly activeAgentId = signal<string | null>(null);

  readonly showTuvoAppBranding = computed(() => !!this.appIndexObject() && !this.appIndexObject()!.removeTuvoAppBranding);

  private readonly terms = live(() => this.firestore.collection<TermsRecord>('terms').orderBy('termsDate', 'desc').limit(1), []);
  readonly termsAndCondition = computed<TermsRecord | undefined>(() => this.terms()[0]);

  constructor() {
    const first = effect(() => {
      const index = this.appIndexObject();
      if (!index) return;
      this.activeAgentId.set(index.agent ?? null);
      first.destroy();
    });
  }

  wizardCompleted(): Promise<void> {
    return this.firestore.doc(`users/${this.appId}`).update({ wizardCompleted: true });
  }

  /** Takes back what the maker was told about this app's set-up and its way into the stores. */
  async unsubmitApp(): Promise<void> {
    const states = [
      'wizardCompleted',
      'submitted',
      'androidDeployed',
      'iosDeployed',
      'iosBuildPendingRelease',
      'iosReleasePendingReview',
      'androidBuildPendingRelease',
      'androidReleasePendingReview',
    ];
    await this.firestore.doc(`users/${this.appId}`).update(Object.fromEntries(states.map((state) => [state, false])));
  }
}
