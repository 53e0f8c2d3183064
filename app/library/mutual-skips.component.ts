/*
 * Shows the group of assets that skip one another with the given one, and edits the ids that this
 * asset itself names. The rows are worked out from `asset` and `library`, while `ids` decides
 * which of them can be deleted. Adding and deleting write only to `ids`, which is bound both ways;
 * saving is left to the parent.
 */
import { Component, computed, inject, input, model } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { type PlatformAssetRecord, skipGroup } from '#domain/library/assets';
import { ListRowComponent } from '../kit/list-row.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { kindOfAsset, pickAssets } from './pick-assets';

/** With which others an asset is left out of a package. */
@Component({
  selector: 'app-mutual-skips',
  imports: [IonButton, IonIcon, IonItem, IonLabel, ListRowComponent],
  template: `
    <ion-item>
      <ion-label>Mutual skips</ion-label>
      <ion-button slot="end" fill="clear" aria-label="Add a mutual skip" (click)="addAssetMutualSkips()">
        <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
      </ion-button>
    </ion-item>
    @for (line of lines(); track line.id) {
      <app-list-row
        [opens]="!line.isOwn"
        [heading]="line.asset ? line.asset.name || 'unnamed' : 'Not in the library any more'"
        [line]="line.isOwn ? 'This asset' : line.asset && kindOfAsset(line.asset)"
        (press)="toAsset(line.id)"
      >
        @if (line.isOwn) {
          <ion-icon slot="end" color="medium" name="person" aria-hidden="true" />
        }
        @if (line.deletable) {
          <ion-button
            actions
            fill="clear"
            color="medium"
            [attr.aria-label]="'Delete ' + (line.asset?.name || 'unnamed')"
            (click)="deleteMutualSkip(line.id)"
          >
            <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
          </ion-button>
        }
      </app-list-row>
    } @empty {
      <p class="muted">None</p>
    }
  `,
  styles: `
    p {
      margin: 0;
      padding: 0 var(--space-16) var(--space-16);
    }
  `,
})
export class MutualSkipsComponent {
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  protected readonly kindOfAsset = kindOfAsset;

  readonly asset = input.required<PlatformAssetRecord>();
  readonly library = input.required<readonly PlatformAssetRecord[]>();
  readonly ids = model.required<string[]>();

  protected readonly lines = computed(() => {
    const [own, library] = [this.asset(), this.library()];
    // Looks from the other side: assets whose own list names this one. The list may be missing,
    // which counts as not naming it.
    const others = library.filter(({ id, mutualAssetSkipIds }) => id !== own.id && mutualAssetSkipIds?.includes(own.id!));
    // Those that name this one belong to it, too. Staff take it out there.
    const ids = [...skipGroup(own, library), ...others.map(({ id }) => id!)];
    // The set drops repeats and keeps the first place: a, b and then b, c give a, b, c. The
    // template tracks rows by id, so each may come only once. An id without an asset in the
    // library keeps its row, so that it can still be deleted if it is in `ids`.
    return [...new Set(ids)].map((id) => ({
      id,
      isOwn: id === own.id,
      asset: library.find((asset) => asset.id === id),
      deletable: this.ids().includes(id),
    }));
  });

  protected async addAssetMutualSkips() {
    // This asset and those already named are handed over with the library, because the picks are
    // appended below without a check for repeats.
    const picked = await pickAssets(this.overlays, 'Mutual skip group', this.library(), [this.asset().id, ...this.ids()]);
    // Without picks nothing is written, as even an equal copy would tell the parent of a change.
    if (picked.length) this.ids.update((ids) => [...ids, ...picked]);
  }

  protected deleteMutualSkip(id: string) {
    this.ids.update((ids) => ids.filter((other) => other !== id));
  }

  protected toAsset(id: string) {
    return this.router.navigate(['/controls/import-assets', id]);
  }
}
