/*
 * Lets staff set a page's query and the texts that each of its records turns into, all edited in
 * the `form` that the parent passes in. What the tab shows follows the record in that form: test
 * fields appear for names found in the path, and the demo button once there is a path. Testing a
 * value changes the query part of the address. A demo fetch fills `dynamicDemoProperties`, and
 * only then do the element rows offer a button that appends a placeholder to their text.
 */
import { Location } from '@angular/common';
import { Component, computed, inject, input, signal } from '@angular/core';
import { type FieldTree, FormField } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToggle } from '@ionic/angular/ion-toggle';
import type { ContentPageRecord } from '#domain/content';
import { returnPath } from '#domain/dynamic-query';
import { AuthService } from '../../core/auth.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ChoiceSheetModal } from '../../kit/choice-sheet.modal';
import { EditorHelpModal } from '../../kit/editor-help.modal';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { DynamicCtaHelpersService } from '../dynamic-cta-helpers.service';
import { askingHere } from '../section-elements';
import { elementHelp, queryRows, templates } from './dynamics-rows';

/**
 * Follows the rows in `templates`, so the keys that `addDynamicDataToProperty` accepts are those
 * the template loops over.
 */
type Template = (typeof templates)[number]['key'];

/** The query whose records become elements of the page, and what each element says about its record. */
@Component({
  selector: 'app-dynamics-tab',
  imports: [FieldRowsComponent, FormField, IonButton, IonIcon, IonInput, IonItem, IonList, IonTextarea, IonToggle],
  template: `
    <app-field-rows [rows]="queryRows" [form]="form()" />
    @if (testers().length) {
      <h2 class="section">Testing</h2>
      <ion-list>
        @for (name of testers(); track name) {
          <ion-item>
            @if (name === 'uid') {
              <ion-toggle [checked]="!!asking().parameters['uid']" (ionChange)="test('uid', $event.detail.checked ? auth.uid() : null)">
                My user ID
              </ion-toggle>
            } @else {
              <ion-input
                labelPlacement="stacked"
                [label]="name === 'rid' ? 'Rid' : 'Riid'"
                [value]="asking().parameters[name] ?? ''"
                (ionChange)="test(name, $any($event.detail.value))"
              />
            }
          </ion-item>
        }
      </ion-list>
    }
    <h2 class="section">
      Element
      <ion-button
        fill="clear"
        color="medium"
        aria-label="About elements"
        (click)="overlays.openModal(EditorHelpModal, { badge: '', help: elementHelp })"
      >
        <ion-icon slot="icon-only" name="help-circle-outline" aria-hidden="true" />
      </ion-button>
      @if (section().dynamicPath) {
        <ion-button size="small" fill="outline" (click)="getDemoDynamicData()">Fetch demo data</ion-button>
      }
    </h2>
    <ion-list>
      @for (template of templates; track template.key) {
        <ion-item>
          <ion-textarea labelPlacement="stacked" autoGrow [rows]="1" [label]="template.label" [formField]="$any(form())[template.key]" />
          @if (dynamicDemoProperties().length) {
            <ion-button
              slot="end"
              fill="clear"
              [attr.aria-label]="'Add data to ' + template.label"
              (click)="addDynamicDataToProperty(template.key)"
            >
              <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
            </ion-button>
          }
        </ion-item>
      }
    </ion-list>
    @if (section().content.length) {
      <app-field-rows [rows]="codeRows()" [form]="form()" />
    }
  `,
  styles: `
    h2 {
      display: flex;
      align-items: center;
    }
    h2 ion-button + ion-button {
      margin-inline-start: auto;
    }
  `,
})
export class DynamicsTabComponent {
  private readonly feedback = inject(UiFeedbackService);
  private readonly helpers = inject(DynamicCtaHelpersService);
  private readonly location = inject(Location);
  private readonly router = inject(Router);
  protected readonly auth = inject(AuthService);
  protected readonly overlays = inject(Overlays);
  protected readonly asking = askingHere();
  /**
   * The template reaches only members of the class, so the imported modal, help and rows are held
   * as fields.
   */
  protected readonly EditorHelpModal = EditorHelpModal;
  protected readonly elementHelp = elementHelp;
  protected readonly queryRows = queryRows;
  protected readonly templates = templates;

  readonly form = input.required<FieldTree<ContentPageRecord>>();
  /**
   * The first call reads the input, the second the state of the whole form, and `value()` its
   * record. Everything computed from this therefore follows edits at once.
   */
  protected readonly section = computed(() => this.form()().value());
  /** The names in the path for which staff can put a value into the address, to see what the page then shows. */
  protected readonly testers = computed(() => ['uid', 'rid', 'riid'].filter((name) => this.section().dynamicPath?.includes(name)));
  /**
   * Property names of the first demo record. While it is empty, the element rows have no add
   * button.
   */
  protected readonly dynamicDemoProperties = signal<string[]>([]);
  protected readonly codeRows = computed(() => [
    {
      label: 'Custom element template',
      key: 'useCodeIdAsElement',
      control: 'choice',
      choices: [...this.section().content.map(({ id, title }) => ({ value: id, label: title })), { value: null, label: 'None' }],
    } as const,
  ]);

  /**
   * An empty string counts like null, and a null parameter is dropped from the address: clearing
   * the Rid field removes `rid` instead of leaving `rid=`.
   */
  protected async test(name: string, value: string | null) {
    // Has to be read before navigating, since the navigation replaces the path in the address bar
    // with the router's own.
    const address = this.location.path();
    const queryParams = { [name]: value || null };
    // Empty commands keep the router's current path, `merge` keeps the other parameters, and
    // `replaceUrl` adds no step to the history.
    await this.router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true });
    // The router doesn't know that a page which was just added has an address of its own by now
    const [page] = address.split('?');
    const [, query] = this.location.path().split('?');
    // Joins the path from before with the query from after the navigation. The history state is
    // handed over again because `replaceState` would otherwise overwrite it with null.
    this.location.replaceState(page!, query, this.location.getState());
  }

  protected async getDemoDynamicData() {
    // Names from an earlier fetch go first, so a failed one leaves no add buttons for properties
    // of another query.
    this.dynamicDemoProperties.set([]);
    try {
      const [first] = await this.helpers.getDynamicDataByType(this.section(), this.asking());
      // A query without records gives no `first`, and then the list of names stays empty.
      this.dynamicDemoProperties.set(Object.keys(first ?? {}));
      await this.feedback.presentToast('Data returned', 1000);
    } catch (error) {
      const path = returnPath(this.section(), this.asking()) ?? this.section().dynamicPath;
      await this.feedback.presentAlert('No data', path, (error as Error).message);
    }
  }

  protected async addDynamicDataToProperty(key: Template) {
    // The sheet gets this signal to put the choice in, and it is read once the sheet is done.
    // Still null means that nothing was picked, and the text stays as it is.
    const chosen = signal<unknown>(null);
    const choices = this.dynamicDemoProperties().map((name) => ({ value: name, label: name }));
    await this.overlays.openSheet(ChoiceSheetModal, { heading: 'Add dynamic data', choices, chosen });
    if (!chosen()) return;
    // Headings and descriptions get a blank before the placeholder, other texts none: "Hello"
    // becomes "Hello {{name}}", but "/content/" becomes "/content/{{id}}". An empty text is
    // filtered out before joining, so the result never starts with that blank.
    const isProse = key === 'dynamicHeading' || key === 'dynamicDescription';
    // A blank would break an address, and the name of an icon
    this.form()
      [key]()
      .value.update((text) => [text, `{{${chosen()}}}`].filter(Boolean).join(isProse ? ' ' : ''));
  }
}
