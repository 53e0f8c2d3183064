/*
 * Lets somebody choose an industry and one of its packages, and installs the assets of that
 * package. Choosing a package makes a working copy in a signal of its own; the button's text, the
 * progress and the list of what to install are all computed from that copy. `take` first opens the
 * inspector if assets still need settings, then installs what is left, and marks each written
 * asset in the copy. Those marks move the progress bar, and they keep a second attempt from
 * installing the same assets again.
 */
import { Component, type WritableSignal, computed, inject, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import {
  type PlatformAssetRecord,
  type PlatformPackageRecord,
  industryIcon,
  industryName,
  leftOut,
  needSetUp,
  toSetUp,
} from '#domain/library/assets';
import { libraryContent } from '../core/asset-library.service';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { AssetInstaller } from '../library/asset-installer.service';
import { Overlays } from '../platform/overlays/overlays.service';
import type { StepBody } from './step';

/** What others have built for the same line of business becomes the start of this one. */
@Component({
  selector: 'app-template-step',
  imports: [EmptyComponent, IonIcon, IonList, IonProgressBar, ListRowComponent],
  template: `
    @if (library.loading() || !library.allPackageIndustries().length) {
      <app-empty icon="cloud-download-outline" heading="No templates yet" line="You can build your app without one." [of]="library" />
    } @else {
      <h2 class="section">1. Select industry</h2>
      <ion-list>
        @for (industry of industries(); track industry) {
          <app-list-row
            opens
            [detail]="!packageIndustryFilter()"
            [class.chosen]="!!packageIndustryFilter()"
            [icon]="industryIcon(industry) ?? 'home'"
            [heading]="industryName(industry)"
            (press)="setIndustryPackageFilter(industry)"
          >
            @if (packageIndustryFilter()) {
              <ion-icon slot="end" name="checkmark" aria-label="Chosen" />
            }
          </app-list-row>
        }
      </ion-list>
      @if (packageIndustryFilter()) {
        <h2 class="section">2. Select package</h2>
        <ion-list>
          @for (one of packages(); track one.id) {
            <app-list-row
              opens
              [detail]="!basePackage()"
              [class.chosen]="!!basePackage()"
              [icon]="one.icon ?? (basePackage() ? 'checkmark-circle' : 'apps')"
              [heading]="one.name ?? ''"
              [line]="one.description"
              (press)="toggleBasePackage(one)"
            >
              @if (basePackage()) {
                <ion-icon slot="end" name="checkmark" aria-label="Chosen" />
              }
            </app-list-row>
          }
        </ion-list>
      }
      @if (installing()) {
        <ion-progress-bar color="dark" aria-label="Installed" [value]="returnAmountInstalled()" />
      }
    }
  `,
})
export class TemplateStepComponent implements StepBody {
  private readonly installer = inject(AssetInstaller);
  private readonly overlays = inject(Overlays);
  protected readonly library = libraryContent();
  protected readonly industryIcon = industryIcon;
  protected readonly industryName = industryName;
  readonly id = 'pack';

  /**
   * Null means that no industry is chosen. The list then offers them all; otherwise it shrinks to
   * the chosen one, and pressing that one again brings the others back.
   */
  protected readonly packageIndustryFilter = signal<string | null>(null);
  protected readonly industries = computed(() => {
    const chosen = this.packageIndustryFilter();
    return chosen ? [chosen] : this.library.allPackageIndustries();
  });
  /** A working copy, which the inspector fills in. Nothing of it goes back to the library. */
  private readonly chosen = signal<WritableSignal<PlatformPackageRecord> | null>(null);
  protected readonly basePackage = computed(() => {
    // The outer signal says which copy there is, the inner one what is in it. Reading both here
    // makes everything computed from `basePackage` follow a new choice as well as edits and marks
    // within the copy.
    const copy = this.chosen()?.();
    // Changing the industry doesn't drop the copy, it only hides it. Whoever returns to its
    // industry without choosing another package finds it again, with its settings and marks.
    return copy?.industry === this.packageIndustryFilter() ? copy : null;
  });
  protected readonly packages = computed(() => {
    const chosen = this.basePackage();
    return chosen ? [chosen] : this.returnRelevantPackages();
  });
  private readonly returnRelevantPackages = computed(() =>
    this.library.packages().filter(({ industry }) => industry === this.packageIndustryFilter()),
  );

  /**
   * Installed assets are left aside, so after a partly failed attempt they don't ask for settings
   * once more.
   */
  private readonly returnRequiresConfiguration = computed(() =>
    needSetUp(this.basePackage()?.assets.filter(({ installed }) => !installed) ?? []),
  );
  /**
   * `leftOut` gets the whole list, including what is installed already, and its result is compared
   * by object, not by id.
   */
  private readonly toInstall = computed(() => {
    const assets = this.basePackage()?.assets ?? [];
    const out = leftOut(assets);
    return assets.filter((asset) => !out.has(asset) && !asset.installed);
  });
  /**
   * The order matters: "Setup" wins as long as a single asset that isn't installed needs settings,
   * even if others could be installed at once. "Skip" remains when no package is chosen or nothing
   * of it is left to install.
   */
  readonly cta = computed(() => (this.returnRequiresConfiguration().length ? 'Setup' : this.toInstall().length ? 'Install' : 'Skip'));

  protected readonly installing = signal(false);
  protected readonly returnAmountInstalled = computed(() => {
    const done = this.basePackage()?.assets.filter(({ installed }) => installed).length ?? 0;
    // The sum is taken before `||`, so 3 installed and 1 to go give 3 / 4 = 0.75. With nothing on
    // either side the divisor becomes 1, which gives 0 instead of NaN.
    return done / (done + this.toInstall().length || 1);
  });

  protected setIndustryPackageFilter(industry: string) {
    this.packageIndustryFilter.update((chosen) => (chosen === industry ? null : industry));
  }

  protected toggleBasePackage(one: PlatformPackageRecord) {
    // While a package is chosen, its row is the only one, so a press takes the choice back and
    // drops the copy with its settings and marks. Choosing it again starts from the library's
    // record.
    this.chosen.set(this.basePackage() ? null : signal({ ...one, assets: one.assets.map(toSetUp) }));
  }

  async take(): Promise<boolean> {
    if (this.returnRequiresConfiguration().length && !(await this.launchInspector())) return false;
    // Read only after the inspector has closed, so what was changed there counts. Without a result
    // from `withoutOwn` nothing is installed and the person stays on this step; an empty list is a
    // result and goes on.
    const assets = await this.installer.withoutOwn(this.toInstall());
    return !!assets && this.install(assets);
  }

  private async launchInspector(): Promise<boolean> {
    const { WizardPackageInspectorPage } = await import('./inspector/package-inspector.modal');
    // The inspector gets the signal itself, not its value, so its changes arrive in the copy
    // directly and only the role has to come back. A role other than "install" ends `take`. The
    // assertion holds because assets that need settings exist only with a chosen package.
    const { role } = await this.overlays.openModal(WizardPackageInspectorPage, { tuvoPackage: this.chosen()! }, { cssClass: 'full' });
    return role === 'install';
  }

  /** False when something failed. It can be tried again: then only what is still missing comes. */
  private async install(assets: readonly PlatformAssetRecord[]): Promise<boolean> {
    this.installing.set(true);
    const results = await this.installer.installAll(assets, async (asset) => {
      const installed = await this.installer.importAsset(asset, asset.mergeFields, asset.subscribableConfig, asset.bookableConfigs);
      // Marked one by one while the others are still under way, which is what moves the progress
      // bar. Other outcomes leave the asset unmarked, so it stays in `toInstall`.
      if (installed.outcome === 'written') this.mark(asset);
      return installed;
    });
    this.installing.set(false);
    await this.installer.tellMissing(results);
    return results.every(({ installed }) => installed.outcome !== 'failed');
  }

  private mark(asset: PlatformAssetRecord) {
    // Compares by identity, so it needs the very object that is in the copy. The other assets keep
    // theirs, and the marks that follow in the same run still find them.
    const marked = (one: PlatformAssetRecord) => (one === asset ? { ...one, installed: true } : one);
    this.chosen()!.update((copy) => ({ ...copy, assets: copy.assets.map(marked) }));
  }
}
