/*
 * Runs one page for three cases, told apart by `collectionId` in the address: an id shows that
 * collection, 'add' makes a new one, and none lists the items of all. The address gives the id,
 * and the id feeds both the draft of the settings and the live query of the items. `tab` decides
 * between the items and the settings, and is worked out anew when the address changes. Once a new
 * collection is stored, `showItems` puts its id in the place of 'add'. What differs between
 * features comes from COLLECTION_PAGES.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { addressOf, byIndex, lastPlace } from '#domain/collections';
import type { Data } from '#domain/documents';
import { offeredType } from '#domain/library/asset-types';
import { asTitle } from '#domain/users';
import { pageQuery } from '../../core/address';
import { live } from '../../core/live';
import { MergeAssetService } from '../../core/merge-asset.service';
import { DATABASE } from '../../platform/hosts';
import { draft } from '../draft';
import { EditorPageComponent } from '../editor-page.component';
import { EditorToolsComponent } from '../editor-tools.component';
import { EmptyComponent } from '../empty.component';
import { rulesOf } from '../field-rows';
import { ReorderActionsComponent } from '../reorder-actions.component';
import { reordering } from '../reordering';
import { StaffPageComponent } from '../staff-page.component';
import { COLLECTION_PAGES } from './collection-pages';
import { CollectionRowsComponent } from './collection-rows.component';
import { type RowAction, type Stored, uploadAction } from './row-actions';

/** What is shown in place of the settings' tabs. */
const itemsView = 'items';

/** One collection of a feature, which its page provides with `collectionPages`: its items, and its own settings. */
@Component({
  selector: 'app-collection-editor-page',
  imports: [
    CollectionRowsComponent,
    EditorPageComponent,
    EditorToolsComponent,
    EmptyComponent,
    IonButton,
    IonIcon,
    ReorderActionsComponent,
    StaffPageComponent,
  ],
  templateUrl: './collection-editor-page.component.html',
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class CollectionEditorPage {
  private readonly database = inject(DATABASE);
  private readonly merging = inject(MergeAssetService);
  private readonly router = inject(Router);
  /**
   * Has to stay above the fields that read it, as initialisers run from top to bottom.
   */
  protected readonly pages = inject(COLLECTION_PAGES);
  /**
   * `asks` and `made` are called here because they may inject, which works while the page is being
   * made but no longer when an action is pressed.
   */
  private readonly copying = {
    asks: this.pages.asks?.(),
    keeps: this.pages.keeps,
    replaces: this.pages.replaces,
    made: this.pages.made?.(),
  };
  protected readonly title = `${this.pages.singular} collection`;
  protected readonly helpId = `${this.pages.help.id}-collection-helper-modal`;

  private readonly query = pageQuery();
  /** Stays the same object while the address is the same, to keep the page's state. */
  private readonly address = computed(() => ({ id: this.query.get('collectionId'), mode: this.query.get('mode') }), {
    // Each run makes a new object, so without this any other change in the query would count as a
    // new address and reset `tab`.
    equal: (a, b) => a.id === b.id && a.mode === b.mode,
  });
  /**
   * Null for 'add' as well as for no collection at all. Where the two must be told apart,
   * `address()` is asked instead.
   */
  private readonly id = computed(() => (this.address().id === 'add' ? null : this.address().id));

  /** Without a collection the page lists those of all. */
  protected readonly isOfAll = computed(() => !this.address().id);

  protected readonly draft = draft({
    collection: this.pages.collections.path,
    id: this.id,
    fresh: this.pages.newCollection,
    made: async () => ({ index: lastPlace() }),
    changeType: this.pages.changeType,
  });
  /**
   * The form writes into the signal it is given, so what staff type is at once in the draft's
   * record, from which the heading and the note are read too.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.pages.tabs));
  protected readonly ready = computed(() => this.draft.state() === 'ready');
  /** What the collection lacks. */
  protected readonly missing = computed(() => (this.ready() ? this.form().errorSummary()[0]?.message : undefined));

  /**
   * 'add' is caught before `itemsOf`, which would take the null id for all collections and list
   * their items under a new one.
   */
  protected readonly items = live(() => (this.address().id === 'add' ? null : this.itemsOf(this.id())), []);
  /**
   * An empty list alone proves nothing: the query may still be running, or may have failed.
   */
  protected readonly isEmpty = computed(() => !this.items.loading() && !this.items.error() && !this.items().length);
  protected readonly order = reordering(
    this.pages.items.path,
    computed(() => this.items().toSorted(byIndex)),
  );

  protected readonly itemsView = itemsView;
  protected readonly tab = linkedSignal<ReturnType<typeof this.address>, string | undefined>({
    source: this.address,
    // From 'add' to the new id the tab stays: it begins on the first settings tab, `showItems`
    // sets 'items', and the address with the id keeps that. Going from one stored collection to
    // another shows the items, unless the mode is 'edit'.
    computation: ({ id, mode }, before) => {
      if (id === 'add' || mode === 'edit') return this.pages.tabs[0]!.value;
      return before?.source.id === 'add' ? before.value : itemsView;
    },
  });

  /**
   * The same draft, with only `delete` replaced by one that looks for items first.
   */
  protected readonly editor = {
    ...this.draft,
    delete: async () => {
      // Somebody may have added something just before
      const [item] = await this.itemsOf(this.id()).limit(1).get();
      // Throwing here keeps the draft's own `delete` from running, so no item is left naming a
      // collection that is gone. One item is reason enough, hence the limit.
      if (item) throw new Error(`There is a ${this.pages.singular.toLowerCase()} in this collection by now.`);
      await this.draft.delete();
    },
  };

  /** Whoever has several of them sees in which one they are. */
  protected readonly called = computed(() => {
    if (this.isOfAll()) return `All ${this.pages.plural.toLowerCase()}`;
    return (this.ready() && asTitle(this.draft.record()[this.pages.collections.name])) || null;
  });
  protected readonly note = computed(() => (this.ready() ? this.pages.badge?.(this.draft.record()) : undefined));
  protected readonly memberRoute = computed(() => {
    // The default applies only where a feature gives no `memberRoute`. One that returns null keeps
    // its null.
    const { collections, memberRoute = ({ id }: Data) => addressOf(collections, id) } = this.pages;
    return this.ready() ? memberRoute(this.draft.record(), this.order.items()) : null;
  });
  protected readonly line = (item: Stored, place: number) => this.pages.itemLine?.(item, place, this.draft.record());
  /**
   * Merging is offered unless a feature sets `merge` to false; leaving it out means yes.
   */
  protected readonly actions: readonly RowAction[] = [
    { label: 'Duplicate', icon: 'copy', at: 'beside', run: (item) => this.duplicate(item) },
    uploadAction(offeredType(this.pages.items)),
    ...(this.pages.merge === false
      ? []
      : [{ label: 'Merge', icon: 'git-merge', at: 'end', run: (item: Stored) => this.merge(item) } as const]),
  ];

  /** Those of all collections, when no collection is named. */
  private itemsOf(id: string | null) {
    const { path, unlisted = [] } = this.pages.items;
    const all = this.database.collection<Stored>(path).without(...unlisted);
    return id ? all.where(this.pages.belongsTo, '==', id) : all;
  }

  /** Once it is stored. Going back from a new one doesn't make another. */
  protected readonly showItems = () => {
    // Comes before the navigation, since `tab` carries its value over when the address leaves
    // 'add'. For a collection that was stored before, this is all there is to do.
    this.tab.set(itemsView);
    // Who saves while they leave goes on to where they want
    if (this.address().id !== 'add' || this.router.currentNavigation()) return;
    // `this.id()` is still null here, as the address says 'add' until the navigation is done. The
    // draft knows the new id.
    const queryParams = { ...this.pages.queryParams, collectionId: this.draft.id() };
    void this.router.navigate([this.pages.managerRoute], { queryParams, replaceUrl: true });
  };

  protected toCollections() {
    return this.router.navigateByUrl(this.pages.listRoute);
  }

  protected openSettings() {
    // `toggle` works both ways, so it may only be called while ordering is on; else it would start
    // it.
    if (this.order.active()) this.order.toggle();
    this.tab.set(this.pages.tabs[0]!.value);
  }

  protected open(id: string) {
    return this.router.navigate([this.pages.managerRoute, id]);
  }

  protected add() {
    // In the list of all the id is null, and the router leaves the parameter out: the new item's
    // editor then opens with no collection named.
    const queryParams = { ...this.pages.queryParams, collectionId: this.id() };
    return this.router.navigate([this.pages.managerRoute, 'add'], { queryParams });
  }

  private duplicate(item: Stored) {
    const { items, itemType } = this.pages;
    return this.merging.duplicateItem(item, `${items.path}/`, itemType, items.name, this.copying);
  }

  private merge(item: Stored) {
    const { items, itemType } = this.pages;
    return this.merging.mergeItem(item, this.order.items(), itemType, `${items.path}/`, items.name, this.copying);
  }
}
