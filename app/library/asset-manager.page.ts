/*
 * Lists the library's assets under tabs by kind, and gathers picks that staff can turn into a
 * package. The loaded content flows through `shown`, which applies the tab, into the rows. Picks
 * are kept as ids in `selected`, apart from the tab, so they outlast a change of tab. What counts
 * or uses them reads `selectedAssets`, which leaves out ids that the content no longer knows. The
 * count for deleting takes in the whole list, whatever the tab or the picks.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { AssetLibrary, libraryContent, libraryNote } from '../core/asset-library.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { kindTabs } from './kind-tabs';
import { goneForAll } from './offered';
import { kindOfAsset } from './pick-assets';

/** Everything that this app can install and offer, one by one. Staff make packages of it. */
@Component({
  selector: 'asset-manager',
  imports: [EmptyComponent, IonBadge, IonButton, IonFooter, IonIcon, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page
      backTo="/controls/datamanagement"
      [heading]="content.error() ? 'Assets' : 'Assets (' + content.assets().length + ')'"
      [note]="note()"
      [tabs]="tabs()"
      [(tab)]="assetTypeFilter"
    >
      <ng-container ngProjectAs="[actions]">
        @if (selectedAssets().length) {
          <ion-badge color="primary" role="status" [attr.aria-label]="selectedAssets().length + ' selected'">{{
            selectedAssets().length
          }}</ion-badge>
        }
        @if (selectedAssets().length > 1) {
          <ion-button fill="clear" color="medium" aria-label="Clear the selection" (click)="selected.set([])">
            <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
          </ion-button>
          <ion-button fill="clear" aria-label="Create a package" (click)="addPackage()">
            <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (content.assets().length) {
        <div class="list">
          @for (line of shown(); track line.asset.id) {
            @let place = selectedAssets().indexOf(line.asset.id!) + 1;
            <app-list-row
              opens
              [class.chosen]="place"
              [heading]="line.asset.name || 'unnamed'"
              [line]="kindOfAsset(line.asset)"
              (press)="importAsset(line.asset.id!)"
            >
              <span slot="start" class="muted">{{ line.number }}</span>
              <ion-button
                actions
                fill="clear"
                [attr.aria-label]="'Select ' + (line.asset.name || 'unnamed') + (place ? ', ' + place : '')"
                [attr.aria-pressed]="place > 0"
                (click)="addToSelected(line.asset.id!)"
              >
                @if (place) {
                  <ion-badge color="primary">{{ place }}</ion-badge>
                } @else {
                  <ion-icon slot="icon-only" color="medium" name="ellipse-outline" aria-hidden="true" />
                }
              </ion-button>
            </app-list-row>
          }
        </div>
      } @else {
        <app-empty
          icon="code-download-outline"
          [line]="
            library.isShared()
              ? 'What is uploaded from an editor stands here, to be installed in other apps.'
              : 'What is uploaded from an editor stands here, to be installed again.'
          "
          [of]="content"
          [button]="library.path('assets') && !content.error() ? 'Add' : undefined"
          (press)="importAsset('add')"
        />
      }
      @if (content.assets().length) {
        <ion-footer>
          <div class="foot shared">
            <ion-button fill="outline" color="danger" (click)="deleteUnpackaged()">Delete all not in packages</ion-button>
            <ion-button (click)="importAsset('add')"><ion-icon slot="start" name="add-circle" aria-hidden="true" />Add</ion-button>
          </div>
        </ion-footer>
      }
    </app-staff-page>
  `,
  styles: `
    /* There may be hundreds, of which a few are in view */
    app-list-row {
      content-visibility: auto;
      contain-intrinsic-height: auto 64px;
    }
    app-list-row ion-button {
      width: 48px;
    }
    span {
      min-width: 1.5rem;
      margin-inline-end: var(--space-12);
      font-size: var(--text-14);
      text-align: end;
    }
    .foot > :last-child {
      flex: none;
    }
  `,
})
export class AssetManager {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  protected readonly library = inject(AssetLibrary);
  protected readonly content = libraryContent('names');
  protected readonly note = libraryNote();
  /**
   * A template reaches only members of its class, so the imported function has to be one.
   */
  protected readonly kindOfAsset = kindOfAsset;

  /**
   * A kind `x` gets a tab labelled `x(s)`. The chosen tab and the tabs come from the same list of
   * kinds, so both follow when the library changes.
   */
  private readonly types = kindTabs(this.content.allAssetTypes, (type) => `${type}(s)`);
  protected readonly assetTypeFilter = this.types.chosen;
  protected readonly tabs = this.types.tabs;
  /**
   * The number is the place in the whole list, not among the rows shown: of the kinds x, y, x, the
   * tab for x shows rows 1 and 3. That is why one `flatMap` does both jobs; a filter before it
   * would number the rows anew. Without a chosen kind, every asset passes.
   */
  protected readonly shown = computed(() => {
    const type = this.assetTypeFilter();
    return this.content.assets().flatMap((asset, at) => (!type || asset.type === type ? [{ asset, number: at + 1 }] : []));
  });

  /** In the order of picking, which becomes that of the package. */
  protected readonly selected = signal<readonly string[]>([]);
  /**
   * An id whose asset is gone stays in `selected` but isn't counted here, so the badges close up:
   * of a, b, c without b, c becomes 2. Picks that the tab hides still count.
   */
  protected readonly selectedAssets = computed(() => this.selected().filter((id) => this.content.returnAsset(id)));

  protected addToSelected(id: string) {
    // A second press takes the pick out, and later ones move up: a, b, c without b is a, c. Picked
    // again, b goes to the end. Each press makes a new array, since a signal takes the same array
    // for no change.
    this.selected.update((all) => (all.includes(id) ? all.filter((other) => other !== id) : [...all, id]));
  }

  /**
   * The footer and the empty list pass 'add' in place of an id, so new and existing assets share
   * one route.
   */
  protected importAsset(id: string) {
    return this.router.navigate(['/controls/import-assets', id]);
  }

  /**
   * Its button shows only from two picks on. The dialog comes first, then the package is made, and
   * only then are the picks cleared.
   */
  protected async addPackage() {
    // Each name is both the placeholder and the key under which the value comes back, so it must
    // match what is read from `values` below.
    const { data, role } = await this.overlays.ask({
      header: 'Create package',
      inputs: ['name', 'industry', 'type'].map((name) => ({ name, placeholder: name })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Ok', role: 'done' },
      ],
    });
    if (role !== 'done') return;
    // An answer with the role 'done' is taken to carry data. Only a missing name gets a default
    // here; an industry or type left blank becomes null in the call below.
    const { name = '', industry, type } = data!.values;
    // The picks are read after the dialog has closed, so an asset that went away meanwhile is not
    // passed on.
    const made = this.library.createPackage(name, this.selectedAssets(), industry || null, type || null);
    // If saving fails, the picks stay, and staff can try again without choosing anew.
    if (await this.feedback.saved(made)) this.selected.set([]);
  }

  protected async deleteUnpackaged() {
    const number = this.library.unpackaged(this.content.assets(), this.content.packages()).length;
    const isShared = this.library.isShared();
    // With nothing to delete, a short message takes the place of the question.
    if (!number) return this.feedback.presentToast(`Every asset ${isShared ? 'of this app ' : ''}is in a package`, 2000);
    const assets = `${number === 1 ? '1 asset' : `${number} assets`}${isShared ? ' of this app' : ''}`;
    // For 3 assets in a shared library this reads: 3 assets of this app can’t be brought back.
    // They are gone for every app that uses this library. For one asset in a library that isn't
    // shared, the first sentence stands alone, with "1 asset".
    const gone = `${assets} can’t be brought back.${isShared ? ` ${goneForAll(number > 1)}` : ''}`;
    const sure = await this.overlays.confirm('Delete all not in packages', gone, 'Delete');
    // The call gets no list, so neither the tab nor the picks narrow what is deleted.
    if (sure) await this.feedback.saved(this.library.deleteAllAssetsNotInPackage());
  }
}
