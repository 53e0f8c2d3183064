/*
 * Lets staff tick, add, edit and order the options of a product as one control of a form. Its
 * value is only a list of option ids; names, prices and groups are looked up in
 * `ProductOptionsService`, so an id can outlive its option and is then shown as deleted. Ticks and
 * removals go through `manageActiveOptions`. A new option is made on another page: `add` notes
 * that one is awaited, and the effect in the constructor ticks it once the service reports its id
 * in `added`.
 */
import { Component, effect, inject, model, output, untracked } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { assetType } from '#domain/library/asset-types';
import type { ProductOptionRecord } from '#domain/products';
import { asTitle } from '#domain/users';
import { moneyWriter } from '../../core/money';
import { uploadAction } from '../../kit/collections/row-actions';
import { EmptyComponent } from '../../kit/empty.component';
import { ReorderListComponent, moved } from '../../kit/reorder-list.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { type OptionCategoryEntry, ProductOptionsService } from '../product-options.service';

const help = {
  heading: 'Options',
  paragraphs: [
    'You can expand a product offering with priced options, which are divided into groups and categories.',
    'A shirt, for example, has a category "size" with the options sm, md and lg, all priced at 0.',
  ],
  lessons: 'products',
};
/**
 * Joins the help only while the service knows of no options at all, not when this product merely
 * offers none.
 */
const none = 'There are no options yet.';

/** More than this can't be taken in at a glance. */
const few = 30;

/** Holds the ids of the options that a product offers, in the order in which members see them. */
@Component({
  selector: 'app-product-options',
  imports: [EmptyComponent, IonBadge, IonButton, IonCheckbox, IonIcon, IonItem, IonLabel, ReorderListComponent],
  template: `
    <div class="list">
      <ion-item>
        <ion-label>Options</ion-label>
        <ion-button slot="end" fill="clear" color="medium" aria-label="About options" (click)="explain()">
          <ion-icon slot="icon-only" name="help-circle-outline" aria-hidden="true" />
        </ion-button>
        <ion-button slot="end" fill="clear" aria-label="Add option" (click)="add()">
          <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
        </ion-button>
      </ion-item>
    </div>
    @for (group of options.sortedGroupArray(); track group.group) {
      <details class="list" [open]="options.productOptions().length <= few">
        <summary>{{ asTitle(group.group) || 'No group' }}</summary>
        @for (its of group.categories; track its.category) {
          <div>
            <ion-item class="category">
              <ion-label>
                <h3>{{ asTitle(its.category) || 'No category' }}</h3>
              </ion-label>
              <ion-button slot="end" fill="clear" [attr.aria-label]="'Add to ' + its.category" (click)="add(group.group, its)">
                <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
              </ion-button>
            </ion-item>
            @for (option of its.options; track option.id) {
              <div class="option">
                <ion-button fill="clear" color="medium" [attr.aria-label]="'Edit ' + option.name" (click)="loadEditOption(option)">
                  <ion-icon slot="icon-only" name="pencil" aria-hidden="true" />
                </ion-button>
                <ion-item>
                  <ion-checkbox [checked]="value().includes(option.id)" (ionChange)="manageActiveOptions(option.id, $event.detail.checked)">
                    {{ asTitle(option.name) || 'Unnamed' }}: +{{ money(option.price) }}
                  </ion-checkbox>
                </ion-item>
              </div>
            }
          </div>
        }
      </details>
    } @empty {
      <app-empty [of]="waiting" icon="options-outline" line="Sizes, colors and the like." button="Add option" (press)="add()" />
    }
    @if (value().length) {
      <h2 class="section">Reorder</h2>
      <app-reorder-list class="list" what="option" [items]="value()" (move)="value.set(moved(value(), $event))">
        <ng-template let-id let-index="index">
          @let option = options.returnOptionFromId(id);
          <ion-item>
            <ion-badge slot="start" color="light">{{ index + 1 }}</ion-badge>
            <ion-label>{{ option ? asTitle(option.name) + ' (' + option.category + ')' : 'Deleted' }}</ion-label>
            @if (!option && !options.loadingOptions()) {
              <ion-button slot="end" fill="clear" color="medium" aria-label="Remove" (click)="manageActiveOptions(id, false)">
                <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
              </ion-button>
            }
          </ion-item>
        </ng-template>
      </app-reorder-list>
    }
  `,
  styles: `
    summary {
      padding: var(--space-12) var(--space-16);
      font-weight: 700;
      cursor: pointer;
    }
    .option {
      display: flex;
      align-items: center;
    }
    .option ion-button {
      min-width: 44px;
    }
    .option ion-item {
      flex: 1;
      min-width: 0;
      --padding-start: 0;
    }
  `,
})
export class ProductOptionsComponent implements FormValueControl<readonly string[]> {
  /**
   * A template reaches only members of its class, so `asTitle`, `few` and `moved` are repeated as
   * fields.
   */
  protected readonly asTitle = asTitle;
  protected readonly money = moneyWriter();
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  protected readonly few = few;
  protected readonly moved = moved;
  protected readonly options = inject(ProductOptionsService);
  /**
   * Both are passed on uncalled, so that the empty view can read the current state itself and not
   * a snapshot from when the component was made.
   */
  protected readonly waiting = { loading: this.options.loadingOptions, error: this.options.productOptions.error };
  private readonly upload = uploadAction(assetType('product_option'));

  readonly value = model<readonly string[]>([]);
  readonly touch = output();

  /** Whether the next new option is one for this product. */
  private awaited = false;

  constructor() {
    // Runs again when `added` changes. `awaited` is a plain field, which the effect doesn't track,
    // so raising it alone ticks nothing.
    effect(() => {
      const id = this.options.added();
      // An id that comes while nothing is awaited was not asked for here, so it stays in `added`
      // untouched.
      if (!id || !this.awaited) return;
      // Lowered before the tick, so that one press of an add button leads to one ticked option at
      // most.
      this.awaited = false;
      // Only `added` should run this effect again, so whatever is read during these writes is kept
      // out of its dependencies. Setting `added` back to null uses up the id; the effect then runs
      // once more and stops at the check above.
      untracked(() => {
        this.options.added.set(null);
        this.manageActiveOptions(id, true);
      });
    });
  }

  protected manageActiveOptions(id: string, offered: boolean) {
    // Takes the id out first and then appends it if it is offered, so the list never gains a
    // duplicate and a newly ticked option comes last. With a, b and c, offering b gives a, c, b,
    // and withdrawing b gives a, c. Withdrawing an id that isn't there leaves the same ids.
    this.value.update((ids) => [...ids.filter((other) => other !== id), ...(offered ? [id] : [])]);
    this.touch.emit();
  }

  protected add(categoryGroup?: string, { category }: Partial<OptionCategoryEntry> = {}) {
    this.awaited = true;
    // Clears an id left by an option that nobody here awaited, so that the next one the effect
    // sees while `awaited` is up is new.
    this.options.added.set(null);
    // From the buttons without a category both values are undefined, and the router leaves such
    // parameters out of the address. From the button of a category, the page is told its group and
    // category.
    return this.router.navigate(['/options/manager/add'], { queryParams: { categoryGroup, category } });
  }

  protected async loadEditOption(option: ProductOptionRecord) {
    // Cancelling, or closing the dialog in another way, gives a role that matches neither check
    // below, so nothing happens.
    const { role } = await this.overlays.ask({
      header: 'Edit',
      message: 'Edit option?',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Upload', role: 'upload' },
        { text: 'Edit', role: 'edit' },
      ],
    });
    if (role === 'upload') await this.upload.run(option);
    if (role === 'edit') await this.router.navigate(['/options/manager', option.id]);
  }

  protected async explain() {
    // Imported only when somebody asks for help, so that the modal's code needn't load with this
    // component.
    const { EditorHelpModal } = await import('../../kit/editor-help.modal');
    // Makes a new array where a line is added. `help` is one constant for the whole module, and
    // pushing to it would repeat the line at every opening.
    const paragraphs = this.options.productOptions().length ? help.paragraphs : [...help.paragraphs, none];
    await this.overlays.openModal(EditorHelpModal, { badge: 'Editor', help: { ...help, paragraphs } });
  }
}
