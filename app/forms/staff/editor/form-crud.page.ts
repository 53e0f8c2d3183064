/*
 * Puts the form editor together around one draft record, which the tabs, the field list and the
 * signal form all share. The page adds and saves through a wrapper that settles the record before
 * handing over to the draft. Groups and relators load separately and reach the rows as null until
 * they are there. What counts as an entity is judged by the stored form, while the type shown
 * follows the draft.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { RouterLink } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { addressOf, features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { type FormRecord, newForm } from '#domain/forms/form';
import { AuthService } from '../../../core/auth.service';
import { GroupsService } from '../../../core/groups.service';
import { live } from '../../../core/live';
import { AnalysisLinksComponent } from '../../../kit/analysis-links.component';
import { ChoiceFieldComponent } from '../../../kit/choice-field.component';
import { itemDraft } from '../../../kit/collections/item-draft';
import { EditorPageComponent } from '../../../kit/editor-page.component';
import { EditorToolsComponent } from '../../../kit/editor-tools.component';
import { ElementListComponent } from '../../../kit/element-list.component';
import { type Choice, rulesOf } from '../../../kit/field-rows';
import { RowDirective } from '../../../kit/field-rows.component';
import { DATABASE } from '../../../platform/hosts';
import { formCollections } from '../form-collections';
import { fieldKind } from './field-kind';
import { kindOf, ofKind, routesOf, settled } from './form-rules';
import { formTabs, help } from './form-tabs';

const choicesOf = (records: readonly Data[]): Choice[] => records.map(({ id, name }) => ({ value: id, label: name || 'unnamed' }));

/** Adds, edits and deletes one form. */
@Component({
  selector: 'form-crud',
  imports: [
    AnalysisLinksComponent,
    ChoiceFieldComponent,
    EditorPageComponent,
    EditorToolsComponent,
    ElementListComponent,
    FormField,
    IonButton,
    IonFooter,
    IonIcon,
    IonList,
    IonToolbar,
    RouterLink,
    RowDirective,
  ],
  template: `
    @let its = draft.record();
    <app-editor-page
      #page
      heading="Form"
      [listRoute]="draft.listRoute()"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Added form', saved: 'Saved form' }"
      [help]="help"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <app-editor-tools slot="fixed" type="form" [feature]="its" [route]="memberRoute()" />
      <ng-template appRow="object">
        <app-choice-field label="Type" [choices]="kinds" [disabled]="isEntity()" [value]="kind()" (valueChange)="apply($event)" />
      </ng-template>
      <ng-template appRow="analysisUrls" let-links><app-analysis-links [formField]="links" /></ng-template>
      @if (segment() === 'fields') {
        <ion-list>
          <app-element-list #fields label="Fields" [of]="$any(field)" [formField]="$any(form.items)" (edited)="page.save()" />
        </ion-list>
        <ion-button expand="block" fill="outline" (click)="fields.add()">
          <ion-icon slot="start" name="add" aria-hidden="true" />Add a field
        </ion-button>
        @if (!draft.id() && its.items.length) {
          <ion-button expand="block" (click)="page.add()">Save form</ion-button>
        }
      }
      @if (isEntity() && ['staff', 'staff_display'].includes(its.object_type)) {
        <ion-footer>
          <ion-toolbar>
            <ion-button class="foot form" expand="block" [routerLink]="'/objects/' + draft.id()">Manage</ion-button>
          </ion-toolbar>
        </ion-footer>
      }
    </app-editor-page>
  `,
})
export class FormCrud {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly groups = inject(GroupsService);
  readonly fid = input<string>();
  readonly type = input<string>();
  private readonly relators = live(() => this.database.collection('relators'), []);
  protected readonly help = help;

  protected readonly segment = signal('form');
  protected readonly draft = itemDraft<FormRecord>(formCollections, {
    id: this.fid,
    // A new form starts blank, and the kind asked for by the type input is laid over it, so what
    // ofKind returns wins over the values of newForm.
    fresh: () => ({ ...newForm(), ...ofKind(this.type() ?? null, this.auth.developer()) }),
    changeType: 'forms',
    // Puts the routes into the same batch as the form. They depend on the form's id, which is
    // taken from the argument because a form being added may have none in the draft yet.
    alongside: (batch, id) => {
      const routes = routesOf(this.draft.record(), id);
      if (routes) batch.update(`${features.forms.items.path}/${id}`, routes);
    },
  });
  /**
   * The template hands this to the page instead of the draft itself, since the draft's own add and
   * save would skip settling. The two methods must stay below the spread, or the draft's versions
   * would replace them.
   */
  protected readonly editor = {
    ...this.draft,
    add: async () => {
      // Must come before the draft's add, so that the settled record is the one added. The stored
      // form goes along for comparison.
      this.draft.record.update((form) => settled(form, this.draft.stored()));
      return this.draft.add();
    },
    save: async () => {
      this.draft.record.update((form) => settled(form, this.draft.stored()));
      return this.draft.save();
    },
  };

  /** Its records are there to stay. */
  protected readonly isEntity = computed(() => !!this.draft.stored()?.object);
  /**
   * These values are what apply passes to ofKind, and kind must yield one of them for the choice
   * to show a selection.
   */
  protected readonly kinds: readonly Choice[] = [
    { value: 'submittable', label: 'Submittable' },
    { value: 'object', label: 'Entity' },
  ];
  protected readonly kind = computed(() => kindOf(this.draft.record()));
  /**
   * Empty without an id. A stored entity with the id 'abc' leads to '/objects/abc', other forms to
   * their own address. Switching the type in the draft does not move the link until the form is
   * stored.
   */
  protected readonly memberRoute = computed(() => {
    const id = this.draft.id();
    return id && (this.isEntity() ? `/objects/${id}` : addressOf(features.forms.items, id));
  });

  /**
   * The signals are passed on uncalled, so the rows and rules read the current record each time.
   */
  private readonly around = { form: this.draft.record, stored: this.draft.stored };
  protected readonly field = fieldKind({
    ...this.around,
    groups: () => (this.groups.loading() ? null : choicesOf(this.groups.allgroups())),
  });
  /**
   * Class fields are set up in order, so this has to stand after field, and form below has to
   * stand after both.
   */
  protected readonly tabs = formTabs({
    ...this.around,
    field: this.field,
    relators: () => (this.relators.loading() ? null : choicesOf(this.relators())),
    developer: this.auth.developer,
    // Taken from groups(), whereas the field rows use allgroups(), so the two lists of segments
    // can differ.
    segments: () => (this.groups.loading() ? null : choicesOf(this.groups.groups())),
    collectionRow: { ...this.draft.collectionRow, label: 'Switch collection' },
  });
  /**
   * Checks come from the same rows that the tabs are made of, so a rule is changed at its row. The
   * template draws the field list itself, and the extra row here brings in the rules for its
   * items.
   */
  protected readonly form = form(
    this.draft.record,
    rulesOf([...this.tabs, { label: 'Fields', key: 'items', control: 'list', of: this.field }]),
  );

  /**
   * Overwrites only what ofKind returns and keeps the rest of the record, fields included unless
   * ofKind sets them. There is no check for stored entities here: the template disables the choice
   * for them.
   */
  protected apply(kind: unknown) {
    this.draft.record.update((record) => ({ ...record, ...ofKind(kind as string, this.auth.developer()) }));
  }
}
