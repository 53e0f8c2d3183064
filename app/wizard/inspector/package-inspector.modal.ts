/*
 * Walks somebody through a package asset by asset and writes each answer straight into the signal
 * its opener handed over. `shown` steers it all: it is "intro", "install" or an asset's index as
 * text, and the asset, its rows and its position are computed from it. Moving on goes through
 * `directToAsset`, which fills in starting values before the asset is shown. A change replaces the
 * package and the asset it touches with new objects, which is what makes the computed values
 * follow.
 */
import { Component, Injector, type WritableSignal, computed, inject, input, signal, untracked } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { type Data, newId } from '#domain/documents';
import { type PlatformAssetRecord, type PlatformPackageRecord, asAsked, isClass, isIncomplete, leftOut } from '#domain/library/assets';
import { deviceZone } from '#domain/home-zone';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { windowWidth } from '../../core/window-width';
import { FieldRowsComponent, RowDirective } from '../../kit/field-rows.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { type Tab, TabStripComponent } from '../../kit/tab-strip.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { assetRows, classKind } from './asset-rows';
import { FolderFieldComponent } from './folder-field.component';
import { UploadFieldComponent } from './upload-field.component';

/**
 * Leads through the assets of a package before they are installed: what each is, and what it asks. Everything is written into the
 * opener's own copy of the package, and is there again when it opens once more. Closes with the role "install".
 */
@Component({
  selector: 'app-wizard-package-inspector',
  imports: [
    FieldRowsComponent,
    FolderFieldComponent,
    FormField,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonInput,
    IonItem,
    IonList,
    ListRowComponent,
    ModalHeaderComponent,
    RowDirective,
    TabStripComponent,
    UploadFieldComponent,
  ],
  templateUrl: './package-inspector.modal.html',
  styleUrl: './package-inspector.modal.css',
})
export class WizardPackageInspectorPage {
  private readonly auth = inject(AuthService);
  private readonly injector = inject(Injector);
  private readonly locations = inject(LocationService);
  protected readonly overlays = inject(Overlays);
  protected readonly isClass = isClass;

  /**
   * A signal within an input: the first call gives the opener's signal, the second the package in
   * it. Writes go to the inner one, so the opener has them at once.
   */
  readonly tuvoPackage = input.required<WritableSignal<PlatformPackageRecord>>();
  protected readonly package = computed(() => this.tuvoPackage()());

  /** The package as a whole, its end, or one of its assets by its place. */
  protected readonly shown = signal('intro');
  /**
   * "intro" and "install" become NaN, which is no index, so there is no asset for them.
   */
  protected readonly subjectAsset = computed<PlatformAssetRecord | undefined>(() => this.package().assets[Number(this.shown())]);
  /**
   * `place` is the index in the whole package, not among the visible assets. With the second of
   * three hidden, the places are "0" and "2".
   */
  protected readonly returnVisibleAssets = computed(() =>
    this.package().assets.flatMap((asset, place) => (asset.invisibleInPackage ? [] : { asset, place: String(place) })),
  );
  /**
   * -1 for "intro" and "install", which `nextAssetConfig` relies on.
   */
  protected readonly position = computed(() => this.returnVisibleAssets().findIndex(({ place }) => place === this.shown()));

  protected readonly heading = computed(() => {
    const name = this.package().name ?? '';
    return windowWidth() < 600 ? name : `"${name}" package installer`;
  });
  protected readonly tabs = computed((): Tab[] => [
    { value: 'intro', label: 'Package', icon: 'information-circle' },
    ...this.returnVisibleAssets().map(({ asset, place }) => ({ value: place, label: asset.name ?? '', icon: sign(asset) })),
    { value: 'install', label: 'Install', icon: 'cloud-download' },
  ]);
  /** What won't come, but for what people skip themselves. */
  protected readonly missing = computed(() => {
    // Worked out over all assets, hidden ones too, since an asset can be left out because of
    // another one.
    const out = leftOut(this.package().assets);
    return this.package().assets.flatMap((asset) =>
      !out.has(asset) || asset.skip
        ? []
        : { name: asset.name ?? '', line: isIncomplete(asset) ? 'Still needs to be set up' : 'Goes with something that is left out' },
    );
  });

  /**
   * The zone is passed as a function, so it is looked up when asked for and not fixed while this
   * component is built. Without one for the active location, the device's zone is taken.
   */
  private readonly classes = classKind(() => this.locations.returnTimeZone(this.auth.getCurrentActiveLocationLid()) ?? deviceZone());
  /** Over the whole package, so that what is typed is in it at once. */
  protected readonly form = computed(() => {
    const copy = this.tuvoPackage() as WritableSignal<Data>;
    // The injector is given because a computed runs outside the injection context. `untracked`
    // keeps reads made while building the form from becoming dependencies, so typing doesn't build
    // a new form; only another signal from the opener does.
    return untracked(() => form(copy, { injector: this.injector }));
  });
  protected readonly rows = computed(() => {
    const asset = this.subjectAsset();
    return asset ? assetRows(asset, Number(this.shown()), this.classes) : [];
  });
  protected readonly pictures = computed(() => this.rows().flatMap((row) => (row.control === 'own' ? row : [])));
  /** It can do without its folder for now. */
  protected readonly disableAllConfigurationsIncomplete = computed(() => {
    // Judged on a copy with both folder flags off, so a missing folder alone doesn't count, while
    // the package keeps its flags. A class without any bookableConfigs counts as incomplete as
    // well.
    const asset = { ...this.subjectAsset()!, quickContent: false, quickProduct: false };
    return isIncomplete(asset) || (isClass(asset) && !asset.bookableConfigs?.length);
  });
  protected readonly multiplierNumber = signal(0);

  /**
   * `place` has to be the index of a real asset. On "intro" it would be NaN, which `with` takes
   * for 0, and the first asset would be overwritten.
   */
  private readonly change = (changes: Partial<PlatformAssetRecord>, place = Number(this.shown())) =>
    this.tuvoPackage().update((copy) => ({ ...copy, assets: copy.assets.with(place, { ...copy.assets[place]!, ...changes }) }));
  protected readonly keepFiles = (key: 'quickContentConfig' | 'quickProductConfig', files: unknown) => this.change({ [key]: files });

  protected directToAsset(shown: string) {
    // For "intro" and "install" there is no asset; the empty object leaves every value undefined,
    // so nothing is written below.
    const { type, subscribableConfig, asset, mergeFields } = this.package().assets[Number(shown)] ?? {};
    if (mergeFields) this.change({ mergeFields: asAsked(mergeFields) }, Number(shown));
    // Its price is as good a start as any
    const { amount: price, interval } = (asset ?? {}) as Data;
    // Only filled in while there is none, so coming back keeps what was entered. An amount of 20
    // per "month" gives that price and interval; without them it is null and "week".
    if (type === 'subscribable' && !subscribableConfig) {
      this.change({ subscribableConfig: { price: price ?? null, interval: interval ?? 'week' } }, Number(shown));
    }
    this.multiplierNumber.set(0);
    this.shown.set(shown);
  }

  /** From the package to its first asset, and from the last one to the end. */
  protected nextAssetConfig() {
    // Position -1 plus 1 gives the first visible asset, so "intro" needs no case of its own. After
    // the last one there is no place, and "install" follows.
    this.directToAsset(this.returnVisibleAssets()[this.position() + 1]?.place ?? 'install');
  }

  protected skipAsset() {
    // Works both ways: a second press takes the asset back in and stays on it, so that it can be
    // set up.
    const skip = !this.subjectAsset()!.skip;
    this.change({ skip });
    if (skip) this.nextAssetConfig();
  }

  protected completeConfiguration() {
    // Completing an asset that was skipped before brings it back.
    this.change({ skip: false });
    this.nextAssetConfig();
  }

  /** Each copy is a record of its own, and has all that was entered so far. */
  protected runAssetMultiplier() {
    const [asset, place] = [this.subjectAsset()!, Number(this.shown())];
    // Whole copies only, up to the asset's own limit: 7.5 with a limit of 5 gives 5.
    const number = Math.min(Math.floor(this.multiplierNumber()), asset.allowMultiplesUpTo!);
    // Three copies of "Yoga" become "Yoga 1" to "Yoga 3". The first keeps the assetId, so what
    // refers to it still finds an asset; the others get new ones. `structuredClone` keeps them
    // from sharing nested values.
    const copies = Array.from({ length: number }, (_, i) => ({
      ...structuredClone(asset),
      name: `${asset.name} ${i + 1}`,
      assetId: i ? newId() : asset.assetId,
      allowMultiplesUpTo: null,
    }));
    // The copies take the place of the original, so `shown` now points at the first of them, and
    // later assets move back by the number of copies less one.
    this.tuvoPackage().update((copy) => ({ ...copy, assets: copy.assets.toSpliced(place, 1, ...copies) }));
    this.multiplierNumber.set(0);
  }
}

/**
 * The order decides: installed wins over skipped, and a skipped asset shows no alert even if it is
 * incomplete.
 */
function sign(asset: PlatformAssetRecord): string {
  if (asset.installed) return 'checkmark-circle';
  if (asset.skip) return 'arrow-redo';
  return isIncomplete(asset) ? 'alert' : 'checkmark';
}
