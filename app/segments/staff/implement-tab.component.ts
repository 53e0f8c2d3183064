/*
 * Lets staff choose one of three views on the things that can be customized for a segment: its
 * discounts, what only some segments see, and what is hidden from some. The chosen view decides
 * which list of an asset is counted, sorted by and changed, and a filter can narrow the rows to
 * one kind. Restrictions are written through the assets, discount codes through their own service,
 * and both hand their promise to the feedback service. Rows aren't changed here after saving,
 * because they are computed from the live records.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import type { DiscountCode } from '#domain/discounts';
import { type Asset, type RestrictableKind, type SegmentRecord, restrictableKinds, requiredText, restrictedText } from '#domain/segments';
import { DiscountCodesService } from '../../checkout/discount-codes.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { PressedDirective } from '../../kit/pressed.directive';
import { Overlays } from '../../platform/overlays/overlays.service';
import { pathOf, segmentAssets } from './segment-assets';
import { SegmentConfigurationManagerModal } from './segment-configuration-manager.modal';

/**
 * The list of a view is the name of a field of Asset, so rows, texts and buttons can read
 * asset[view.list] without telling the views apart. The literal types kept by as const are what
 * makes that access type-check.
 */
const views = [
  { value: 'discounts for', label: 'Discounts', action: 'Discounts for', list: 'codes' },
  { value: 'only show', label: 'Only shows', action: 'Only show', list: 'required' },
  { value: 'dont show', label: 'Hidden', action: "Don't show", list: 'restricted' },
] as const;

type View = (typeof views)[number];

/** What a segment's people see and what they save: staff restrict and reduce things for them, one by one. */
@Component({
  selector: 'app-implement-tab',
  imports: [EmptyComponent, IonButton, IonChip, IonIcon, IonLabel, IonList, ListRowComponent, PressedDirective],
  template: `
    @if (!view()) {
      <p>Press to implement customizations for users in the "{{ segment().name }}" segment.</p>
    }
    <div class="views">
      @for (one of views; track one.value) {
        <ion-button size="small" [fill]="one === view() ? 'solid' : 'outline'" [attr.aria-pressed]="one === view()" (click)="view.set(one)">
          {{ one.label }}
        </ion-button>
      }
    </div>
    @if (view(); as view) {
      @if (relevant().length > 1 || filterAsset()) {
        <div class="kinds">
          @for (type of relevant(); track type.path) {
            <ion-chip [appPressed]="type === filterAsset()" (click)="toggle(type)">
              <ion-icon [name]="type === filterAsset() ? 'close' : 'search'" aria-hidden="true" /><ion-label>{{
                plural(type.name)
              }}</ion-label>
            </ion-chip>
          }
        </div>
      }
      @if (!assets.loading() && rows().length) {
        <ion-list>
          @for (asset of rows(); track asset.type.path + asset.id) {
            <app-list-row [heading]="asset.title + ' (' + asset.type.name + ')'" [line]="text(asset, view)">
              @if (asset === unfolded()) {
                <ul>
                  @for (code of asset.codes; track $index) {
                    <li>
                      - {{ code.name?.toLowerCase() }}
                      @if (asset.codes.length > 1) {
                        <ion-button
                          size="small"
                          fill="clear"
                          [attr.aria-label]="'Edit ' + code.name"
                          (click)="editDiscountCode(asset, code)"
                        >
                          <ion-icon slot="icon-only" name="pencil" aria-hidden="true" />
                        </ion-button>
                      }
                    </li>
                  }
                </ul>
              }
              <ng-container ngProjectAs="[actions]">
                @if (view.list === 'codes') {
                  @if (asset.codes.length) {
                    <ion-button
                      fill="clear"
                      [attr.aria-label]="'Discounts for ' + asset.title"
                      [attr.aria-expanded]="asset === unfolded()"
                      (click)="unfoldedPath.set(asset === unfolded() ? null : pathOf(asset))"
                    >
                      <ion-icon slot="icon-only" [name]="asset === unfolded() ? 'caret-up' : 'caret-down'" aria-hidden="true" />
                    </ion-button>
                  }
                  @if (asset.codes.length <= 1) {
                    <ion-button
                      fill="clear"
                      [attr.aria-label]="(asset.codes.length ? 'Edit' : 'Add') + ' discount for ' + asset.title"
                      (click)="editDiscountCode(asset, asset.codes[0])"
                    >
                      <ion-icon slot="icon-only" [name]="asset.codes.length ? 'pencil' : 'add'" aria-hidden="true" />
                    </ion-button>
                  }
                } @else if (asset[view.list].includes(segment().id!)) {
                  <ion-button
                    fill="clear"
                    [attr.aria-label]="'Remove restriction of ' + asset.title"
                    (click)="restrict(asset, view.list, false)"
                  >
                    <ion-icon slot="icon-only" name="close" aria-hidden="true" />
                  </ion-button>
                } @else {
                  <ion-button
                    fill="clear"
                    [attr.aria-label]="view.action + ' ' + asset.title"
                    (click)="addFeatureRestriction(asset, view.list)"
                  >
                    <ion-icon slot="icon-only" name="funnel" aria-hidden="true" />
                  </ion-button>
                }
              </ng-container>
            </app-list-row>
          }
        </ion-list>
      } @else {
        <app-empty [of]="assets" />
      }
    }
  `,
  styles: `
    p {
      margin: var(--space-16);
      text-align: center;
      text-wrap: balance;
    }
    .views,
    .kinds {
      display: flex;
      flex-wrap: wrap;
      justify-content: center;
      gap: var(--space-8);
      margin: var(--space-12) 0;
    }
    ion-chip {
      margin: 0;
    }
    ul {
      margin: var(--space-8) 0 0;
      padding: 0;
      list-style: none;
      overflow-wrap: anywhere;
    }
  `,
})
export class ImplementTabComponent {
  private readonly discounts = inject(DiscountCodesService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  /** As it is stored. */
  readonly segment = input.required<SegmentRecord>();

  /** Some kinds are called by several already. */
  protected readonly plural = (name: string) => name.replace(/s?$/, 's');
  /**
   * Has to be called while the component is being created, since it injects the database. The id
   * is wrapped in a computed because a required input can't be read yet at that time; it is read
   * when the assets are first asked for.
   */
  protected readonly assets = segmentAssets(computed(() => this.segment().id!));
  protected readonly views = views;
  /**
   * Null until staff press one of the buttons. Until then there is an introduction and no rows.
   */
  protected readonly view = signal<View | null>(null);
  protected readonly filterAsset = signal<RestrictableKind | null>(null);
  /**
   * Pressing the chosen kind again takes the filter off. Kinds are compared by identity, which
   * works because the assets carry the very objects of restrictableKinds.
   */
  protected readonly toggle = (type: RestrictableKind) => this.filterAsset.update((before) => (before === type ? null : type));

  /**
   * Only the view of discounts leaves kinds out, namely those without discount. The other two
   * views offer all assets.
   */
  private readonly offered = computed(() => this.assets().filter(({ type }) => this.view()?.list !== 'codes' || type.discount));
  protected readonly relevant = computed(() => {
    // A filter stays when the view changes, and has to be there to be taken off
    const there = new Set([this.filterAsset(), ...this.offered().map(({ type }) => type)]);
    // Going through restrictableKinds gives each kind once and in a fixed order, whatever the
    // order of the assets, and drops the null of a missing filter. Assets of the second, first and
    // second kind give the first and the second.
    return restrictableKinds.filter((type) => there.has(type));
  });
  /**
   * The assets with the longest lists come first: lengths of 0, 2 and 1 become 2, 1 and 0, and
   * equal ones keep their order. For restrictions the length counts the groups of all segments,
   * while the codes are already narrowed to this segment.
   */
  protected readonly rows = computed(() => {
    const [view, filter] = [this.view(), this.filterAsset()];
    if (!view) return [];
    return this.offered()
      .filter(({ type }) => !filter || type === filter)
      .toSorted((a, b) => b[view.list].length - a[view.list].length);
  });

  protected readonly pathOf = pathOf;
  /**
   * A path and not the asset itself, because the assets are built anew whenever a record or the
   * checkout settings change. A kept object would then match no row any more.
   */
  protected readonly unfoldedPath = signal<string | null>(null);
  /**
   * Finds the row again by its path. It is undefined in the other views and once the last code of
   * the asset is gone, so nothing is left unfolded without content.
   */
  protected readonly unfolded = computed(() =>
    this.view()?.list === 'codes'
      ? this.rows().find((asset) => asset.codes.length && this.pathOf(asset) === this.unfoldedPath())
      : undefined,
  );

  /**
   * The two restriction texts get the whole list along with the segment, as it may name other
   * groups too. The codes need no such comparison, since segmentAssets has kept only those of this
   * segment.
   */
  protected text({ required, restricted, codes }: Asset, { list }: View): string {
    if (list === 'required') return requiredText(required, this.segment());
    if (list === 'restricted') return restrictedText(restricted, this.segment());
    return `${codes.length} exclusive discounts for "${this.segment().name}" user group members.`;
  }

  /**
   * Setting a restriction goes through the sheet and is written only when that closes with save.
   * Taking one off skips the sheet: the template calls restrict directly.
   */
  protected async addFeatureRestriction(feature: Asset, type: 'required' | 'restricted') {
    const { role } = await this.overlays.openSheet(SegmentConfigurationManagerModal, { type, feature, group: this.segment() });
    if (role === 'save') await this.restrict(feature, type, true);
  }

  /**
   * True adds the id of the segment to the stored list and false takes it out; the groups of other
   * segments stay there. The list held by asset isn't used for writing, so it may be out of date
   * without harm to their entries.
   */
  protected restrict(asset: Asset, list: 'required' | 'restricted', restricted: boolean) {
    return this.feedback.saved(this.assets.restrict(asset, list, restricted));
  }

  /** Adds one where there is none. */
  protected async editDiscountCode(feature: Asset, code?: DiscountCode) {
    // Folds the codes before the sheet opens, so they stay folded also when staff cancel.
    this.unfoldedPath.set(null);
    // The template passes the first code of an asset, which is undefined where there are none, and
    // that turns editing into adding.
    const inputs = { type: 'discount', mode: code ? 'edit' : 'add', feature, group: this.segment(), code } as const;
    const { data, role } = await this.overlays.openSheet<SegmentConfigurationManagerModal, DiscountCode>(
      SegmentConfigurationManagerModal,
      inputs,
    );
    // The pair tells what happens: null and a code adds, two codes replace the first by the
    // second, a code and null deletes. With any other role nothing is written.
    if (role === 'save' || role === 'delete') await this.feedback.saved(this.change(code ?? null, role === 'save' ? data! : null));
  }

  private async change(was: DiscountCode | null, now: DiscountCode | null) {
    // A falsy answer is turned into an error, so that the promise given to the feedback service
    // rejects instead of passing for a success.
    if (await this.discounts.change(was, now)) return;
    throw new Error('Somebody else has changed or deleted this code meanwhile.');
  }
}
