/*
 * Starts a small Ionic app with two collection managers, a product editor and a page that opens
 * the link selector. Both managers draw the same editor page and differ in the CollectionPages
 * object that each provides to it. The products object serves twice: it sets up the product
 * manager, and the product editor builds its draft from it. The providers given at the start hold
 * for every route, while the setup of a manager stays inside its own component.
 */
import { JsonPipe } from '@angular/common';
import { Component, inject, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { bootstrapApplication } from '@angular/platform-browser';
import { ActivatedRoute, RouteReuseStrategy, provideRouter, withHashLocation } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonButton } from '@ionic/angular/ion-button';
import { IonRouterOutlet } from '@ionic/angular/ion-router-outlet';
import { IonicRouteStrategy } from '@ionic/angular/ionic-route-strategy';
import { features } from '#domain/collections';
import { newId } from '#domain/documents';
import type { RouteLink } from '#domain/menu';
import { openToAll } from '#domain/visibility';
import { provideControlKit } from '../../app/core/control-kit';
import { CollectionEditorPage } from '../../app/kit/collections/collection-editor-page.component';
import { collectionHelp } from '../../app/kit/collections/collection-help';
import { type CollectionPages, aboutRows, collectionPages } from '../../app/kit/collections/collection-pages';
import { itemDraft } from '../../app/kit/collections/item-draft';
import { EditorPageComponent } from '../../app/kit/editor-page.component';
import { type EditorTab, rulesOf } from '../../app/kit/field-rows';
import { LinkSelectorModal } from '../../app/kit/links/link-selector.modal';
import { restrictLines } from '../../app/kit/restrict-tab.component';
import { Overlays } from '../../app/platform/overlays/overlays.service';

/**
 * A function rather than a constant, so that each new collection gets an id of its own.
 * openToAll() is spread last, so its fields win over any of the same name before it.
 */
const newCollection = () => ({ id: newId(), index: 100, name: null, description: null, photo: null, icon: null, ...openToAll() });

/**
 * The feature is spread first, so a key written below it replaces one of the same name from the
 * domain.
 */
const products: CollectionPages = {
  ...features.products,
  newCollection,
  changeType: 'product',
  saved: 'Saved collection',
  itemType: 'product',
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows({}) },
    { value: 'restrict', label: 'Restrictions', restrict: restrictLines },
  ],
  help: collectionHelp('product', 'products'),
};

/**
 * The detail tab keeps just the first row that aboutRows({}) returns, so it depends on the order
 * of that list: a row put in front of it there would take its place here.
 */
const segments: CollectionPages = {
  ...features.segments,
  // The toggle in the restrict tab works on singleSegmentOnly, so a new segment begins with that
  // key present and switched off.
  newCollection: () => ({ ...newCollection(), singleSegmentOnly: false }),
  changeType: 'groups',
  saved: 'Saved segment',
  itemType: 'segment',
  merge: false,
  tabs: [
    { value: 'group', label: 'Detail', rows: aboutRows({}).slice(0, 1) },
    {
      value: 'restrict',
      label: 'Restrict',
      rows: [{ key: 'singleSegmentOnly', label: 'Single segment', control: 'toggle' }],
      restrict: restrictLines,
    },
  ],
  help: collectionHelp('segment', 'segments'),
};

/**
 * The provider sits on the component and not at the root, so the editor page in this template gets
 * the products, while the same page under segment-manager gets the segments.
 */
@Component({
  selector: 'product-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(products)],
  template: `<app-collection-editor-page />`,
})
class ProductManager {}

@Component({
  selector: 'segment-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(segments)],
  template: `<app-collection-editor-page />`,
})
class SegmentManager {}

interface Product {
  id: string;
  title: string | null;
  collection: string | null;
}

@Component({
  selector: 'product-crud',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Product"
      [listRoute]="draft.listRoute()"
      [draft]="draft"
      [form]="form"
      [texts]="{ added: 'Added product', saved: 'Saved product' }"
      [tabs]="tabs"
      [(tab)]="tab"
    />
  `,
})
class ProductCrud {
  /**
   * Read once, when the component is made. A later change of pid in the address would not reach a
   * component that is kept.
   */
  private readonly id = inject(ActivatedRoute).snapshot.paramMap.get('pid');
  protected readonly draft = itemDraft<Product>(products, {
    id: () => this.id,
    fresh: () => ({ id: '', title: null, collection: null }),
    changeType: 'product',
  });
  /**
   * Fields are set from top to bottom, and the order matters: this list reads draft.collectionRow,
   * and the form below needs both the draft and this list.
   */
  protected readonly tabs: readonly EditorTab<Product>[] = [
    {
      value: 'details',
      label: 'Details',
      rows: [{ key: 'title', label: 'Title', control: 'text', required: true }, this.draft.collectionRow],
    },
  ];
  /**
   * Has to be the value of one of the tabs above.
   */
  protected readonly tab = signal('details');
  /**
   * The rules come from the same tabs that draw the rows, so a mark such as required on the title
   * is written in one place.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));
}

@Component({
  selector: 'links-page',
  imports: [IonButton, JsonPipe],
  template: `
    <ion-button (click)="pick()">Pick pages</ion-button>
    <pre>{{ picked() | json }}</pre>
  `,
})
class LinksPage {
  private readonly overlays = inject(Overlays);
  protected readonly picked = signal<RouteLink[] | undefined>(undefined);

  /**
   * A result without data sets picked back to undefined, so an earlier choice doesn't outlast it.
   */
  protected async pick() {
    const { data } = await this.overlays.openModal<LinkSelectorModal, RouteLink[]>(LinkSelectorModal);
    this.picked.set(data);
  }
}

/** Features that stand on the parts of the app's staff pages, for tests only. */
@Component({ selector: 'app-root', imports: [IonApp, IonRouterOutlet], template: `<ion-app><ion-router-outlet /></ion-app>` })
class AppRoot {}

// The app takes this away itself, with its first page
document.getElementById('start')?.remove();

// The parameter in the editor's route has to be called pid, the key that ProductCrud asks for.
// With the hash location these paths stand behind the # in the address, so the server sees the
// same request for all of them.
bootstrapApplication(AppRoot, {
  providers: [
    provideControlKit(),
    provideRouter(
      [
        { path: 'products/manager', component: ProductManager },
        { path: 'products/manager/:pid', component: ProductCrud },
        { path: 'usergroups/manager', component: SegmentManager },
        { path: 'links', component: LinksPage },
      ],
      withHashLocation(),
    ),
    { provide: RouteReuseStrategy, useClass: IonicRouteStrategy },
  ],
}).catch((error: unknown) => console.error(error));
