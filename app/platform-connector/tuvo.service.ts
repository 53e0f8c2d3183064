import { Injectable, computed, effect, inject, signal } from '@angular/core';
import type { Data } from '#domain/documents';
import { live } from '../core/live';
import { environment } from '../environment';
import { MAKER_DATABASE } from '../platform/hosts';

/** `users/{appId}` of the maker's database: what the maker knows about this app. */
export interface AppIndexRecord extends Data {
  /** Whose library of assets and packages this app uses. */
  agent?: string | null;
}

/** `terms/{id}` of the maker's database. */
export interface TermsRecord {
  id: string;
  termsDate: Date;
  /** For the business, in HTML. */
  businessTerms: string;
  /** For its members, in HTML. */
  userTerms: string;
}

export type AppLinkRecord = Data & { id: string };
export type PlatformAssetRecord = Data & { id: string; type: string };
export type PlatformPackageRecord = Data & { id: string };

/** The app's line to its maker. */
@Injectable({ providedIn: 'root' })
export class TuvoService {
  readonly firestore = inject(MAKER_DATABASE);
  readonly appId = environment.tuvoId;

  readonly appIndexObject = live(() => this.firestore.doc<AppIndexRecord>(`users/${this.appId}`), null);
  /** The agent of the moment at which the app started. */
  readonly activeAgentId = signal<string | null>(null);

  private readonly terms = live(() => this.firestore.collection<TermsRecord>('terms').orderBy('termsDate', 'desc').limit(1), []);
  readonly termsAndCondition = computed<TermsRecord | undefined>(() => this.terms()[0]);

  /** Empty until `getLinks` was called. */
  readonly links = signal<AppLinkRecord[]>([]);

  readonly assets = signal<PlatformAssetRecord[]>([]);
  readonly allAssetTypes = computed(() => [...new Set(this.assets().map(({ type }) => type))].sort());
  readonly packages = signal<PlatformPackageRecord[]>([]);

  constructor() {
    const first = effect(() => {
      const index = this.appIndexObject();
      if (!index) return;
      this.activeAgentId.set(index.agent ?? null);
      first.destroy();
    });
  }

  async getLinks(): Promise<void> {
    this.links.set(await this.firestore.collection<AppLinkRecord>('links').where('uid', '==', this.appId).get());
  }

  /** Reads the agent's library afresh. */
  async getAssets(): Promise<void> {
    const agent = this.activeAgentId();
    if (!agent) return;
    const [assets, packages] = await Promise.all([
      this.firestore.collection<PlatformAssetRecord>(`users/${agent}/assets`).get(),
      this.firestore.collection<PlatformPackageRecord>(`users/${agent}/packages`).get(),
    ]);
    this.assets.set(assets);
    this.packages.set(packages);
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

  /** Records hold dates as they are, so there is nothing to take out for the library. */
  removeUnsupportedFields<R extends Data>(record: R): R {
    return record;
  }
}
