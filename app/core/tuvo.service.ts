import { Injectable, computed, effect, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { type AssetMethod, documentAsset } from '#domain/built-content';
import type { Data } from '#domain/documents';
import { environment } from '../environment';
import { MAKER_DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { live } from './live';
import { ThemeService } from './theme.service';
import { UiFeedbackService } from './ui-feedback.service';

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
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly theme = inject(ThemeService);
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

  /**
   * Puts a record into the agent's library under its own id, with a name and a description that staff give it, so that other
   * apps can install it. What is there already is replaced. A list, which `setValue` names as a field of its record, has no id
   * and is new every time.
   */
  async uploadAsset(
    type: string,
    path: string,
    method: AssetMethod,
    setValue: string | null,
    record: Data | readonly unknown[],
    assetId: string | null,
  ): Promise<void> {
    const agent = this.activeAgentId();
    if (!agent) return this.feedback.presentAlert('Upload', null, 'This app has no library to save an asset in.');
    const id = assetId ?? this.firestore.newId();
    const asset = this.firestore.doc<PlatformAssetRecord>(`users/${agent}/assets/${id}`);
    const known = await this.overlays.busy(() => asset.get()).catch((error: Error) => error);
    if (known instanceof Error) return this.feedback.presentAlert('Upload', null, known.message);

    const { data, role } = await this.overlays.ask({
      header: `${known ? 'Update' : 'Add'} "${type}"`,
      inputs: [
        { name: 'name', placeholder: 'name', value: known?.['name'] },
        { name: 'description', placeholder: 'description', value: known?.['description'] },
      ],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: known ? 'Update' : 'Create', role: 'save' },
      ],
    });
    if (role !== 'save') return;
    if (type === 'features_menu' || type === 'utilities_menu') {
      const { role } = await this.overlays.choose('Change Asset Method', [
        { text: 'Update', role: 'update' },
        { text: 'Set', role: 'set' },
        { text: 'Cancel', role: 'cancel' },
      ]);
      if (role === 'update' || role === 'set') method = role;
    }
    const saved = asset.set({
      ...documentAsset(path, type, record, this.theme.images().inappicon, new Date()),
      ...{ method, setValue, id, assetId, appOriginId: this.appId, invisibleInPackage: false },
      name: data?.values['name'] || 'unnamed',
      description: data?.values['description'] || null,
    });
    if (await this.feedback.saved(saved)) await this.router.navigateByUrl(`/controls/import-assets/${id}`);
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
