/*
 * Turns row descriptions into the controls of an editor, each bound to the form field that its key
 * names. The rows are filtered by the record and split into groups at their headings; the template
 * then picks a control by `row.control` and gets the field and its problem from `fieldOf` and
 * `problemOf`. Input goes straight into the form, after which `react` lets a row change other
 * fields of the record. Rows that the page draws itself take their templates from the component's
 * content or from `templates`, and `open` hands both on to a sheet along with the same form.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, Directive, TemplateRef, computed, contentChildren, inject, input, output } from '@angular/core';
import { FieldTree, FormField } from '@angular/forms/signals';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { IonRange } from '@ionic/angular/ion-range';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToggle } from '@ionic/angular/ion-toggle';
import type { Data } from '#domain/documents';
import { Overlays } from '../platform/overlays/overlays.service';
import { ImagesFieldComponent } from './media/images-field.component';
import { MediaFieldComponent } from './media/media-field.component';
import { ChoiceFieldComponent } from './choice-field.component';
import { ColourFieldComponent } from './colour-field.component';
import { DateFieldComponent } from './date-field.component';
import { NumberFieldComponent } from './number-field.component';
import { ElementListComponent } from './element-list.component';
import { FieldRow, expectedIn, fieldAt, problemsOf } from './field-rows';
import { IconFieldComponent } from './icon-field.component';
import { LinkFieldComponent } from './links/link-field.component';
import { LinksFieldComponent } from './links/links-field.component';
import { ProblemMarkComponent } from './problem-mark.component';
import { SecretFieldComponent } from './secret-field.component';
import { SoundFieldComponent } from './sound-field.component';
import { StyleFieldComponent } from './styles/style-field.component';

/** A line that the page draws itself: `<ng-template appRow="hours" let-field>`. */
@Directive({ selector: 'ng-template[appRow]' })
export class RowDirective {
  /**
   * Has to equal the `key` of a row whose control is 'own'. The key 'top' is looked up by `topOf`
   * instead.
   */
  readonly key = input.required<string>({ alias: 'appRow' });
  /**
   * The field is passed as `$implicit`, which is what a bare `let-field` receives. It is the field
   * itself, not its value, so the template calls it to read its state.
   */
  readonly template = inject<TemplateRef<{ $implicit: FieldTree<unknown> }>>(TemplateRef);
}

/** What stays in sight above an editor's lines, also in the sheets that they open: `<ng-template appRow="top">`. */
export const topOf = (rows: () => readonly RowDirective[]) => computed(() => rows().find(({ key }) => key() === 'top')?.template ?? null);

/** Draws the lines of an editor over a form. */
@Component({
  selector: 'app-field-rows',
  imports: [
    ChoiceFieldComponent,
    ColourFieldComponent,
    DateFieldComponent,
    NumberFieldComponent,
    ElementListComponent,
    FormField,
    IconFieldComponent,
    ImagesFieldComponent,
    LinkFieldComponent,
    LinksFieldComponent,
    MediaFieldComponent,
    ProblemMarkComponent,
    SecretFieldComponent,
    SoundFieldComponent,
    StyleFieldComponent,
    IonInput,
    IonItem,
    IonLabel,
    IonNote,
    IonRange,
    IonTextarea,
    IonToggle,
    NgTemplateOutlet,
  ],
  template: `
    @for (group of groups(); track group.heading) {
      @if (group.heading && !group.quiet) {
        <h2 class="section">{{ group.heading }}</h2>
      }
      <div class="list">
        @for (row of group.rows; track row.label + $any(row).key) {
          @let field = $any(fieldOf(row));
          @let problem = problemOf(row);
          <div>
            <div class="line">
              @switch (row.control) {
                @case ('heading') {}
                @case ('warning') {
                  <ion-item>
                    <ion-label color="danger" class="ion-text-wrap" role="status">{{ row.label }}</ion-label>
                  </ion-item>
                }
                @case ('reading') {
                  <ion-item>
                    <ion-label>{{ row.label }}</ion-label>
                    <span slot="end" class="reading">{{ row.text(record()) || '–' }}</span>
                  </ion-item>
                }
                @case ('sheet') {
                  <ion-item button detail (click)="open(row.heading ?? row.label, row.rows)">
                    <ion-label>{{ row.label }}</ion-label>
                  </ion-item>
                }
                @case ('toggle') {
                  <ion-item>
                    <ion-toggle class="ion-text-wrap" [formField]="field" (ionChange)="react(row)">{{ row.label }}</ion-toggle>
                  </ion-item>
                }
                @case ('choice') {
                  <app-choice-field
                    [label]="row.label"
                    [choices]="row.choices"
                    [heading]="row.heading"
                    [several]="!!row.several"
                    [search]="!!row.search"
                    [placeholder]="row.placeholder"
                    [formField]="field"
                    (valueChange)="react(row)"
                  />
                }
                @case ('date')
                @case ('datetime') {
                  <app-date-field
                    [kind]="row.control"
                    [label]="row.label"
                    [zone]="row.zone?.()"
                    [asText]="!!row.asText"
                    [from]="row.from?.()"
                    [to]="row.to?.()"
                    [step]="row.step"
                    [formField]="field"
                    (valueChange)="react(row)"
                  />
                }
                @case ('time') {
                  <app-date-field kind="time" [label]="row.label" [step]="row.step" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('number') {
                  <app-number-field [label]="row.label" [placeholder]="row.placeholder" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('slider') {
                  <ion-item>
                    <ion-range
                      labelPlacement="stacked"
                      pin
                      snaps
                      [ticks]="false"
                      [label]="row.label + ': ' + (row.words?.[field().value()] ?? field().value() ?? '–')"
                      [min]="row.min"
                      [max]="row.max"
                      [step]="row.step ?? 1"
                      [formField]="field"
                      (ionChange)="react(row)"
                    />
                  </ion-item>
                }
                @case ('colour') {
                  <app-colour-field [label]="row.label" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('link') {
                  <app-link-field [label]="row.label" [placeholder]="row.placeholder" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('links') {
                  <app-links-field [label]="row.label" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('icon') {
                  <app-icon-field [label]="row.label" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('sound') {
                  <app-sound-field [label]="row.label" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('secret') {
                  <app-secret-field [label]="row.label" [placeholder]="row.placeholder" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('images') {
                  <app-images-field [label]="row.label" [problem]="problem" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('image')
                @case ('video')
                @case ('audio') {
                  <app-media-field [type]="row.control" [label]="row.label" [formField]="field" (valueChange)="react(row)" />
                }
                @case ('list') {
                  <app-element-list
                    [label]="row.label"
                    [problem]="problem"
                    [of]="row.of"
                    [formField]="field"
                    (valueChange)="react(row)"
                    (edited)="row.of.savedAtOnce && accepted.emit()"
                    (made)="accepted.emit()"
                  />
                }
                @case ('style') {
                  <app-style-field
                    [label]="row.label"
                    [of]="row.style"
                    [custom]="row.custom ? $any(fieldAt($any(form()), row.custom)) : null"
                    [formField]="field"
                    (valueChange)="react(row)"
                  />
                }
                @case ('own') {
                  <div><ng-container *ngTemplateOutlet="templateOf(row.key); context: { $implicit: field }" /></div>
                }
                @case ('textarea') {
                  <ion-item>
                    <ion-textarea
                      labelPlacement="stacked"
                      autoGrow
                      [label]="row.label"
                      [placeholder]="row.placeholder"
                      [formField]="field"
                      (ionInput)="react(row)"
                    />
                  </ion-item>
                }
                @default {
                  <ion-item>
                    <ion-input
                      labelPlacement="stacked"
                      [type]="row.control"
                      [autocomplete]="row.control === 'password' ? 'new-password' : 'off'"
                      [clearOnEdit]="false"
                      [label]="row.label"
                      [placeholder]="row.placeholder"
                      [formField]="field"
                      (ionInput)="react(row)"
                    />
                  </ion-item>
                }
              }
              <!-- These have a head of their own for it -->
              @if (row.control !== 'list' && row.control !== 'images') {
                <app-problem-mark [problem]="problem" [wrong]="!!field?.().touched()" />
              }
            </div>
            <!-- Nobody is told off for what they haven't come to yet -->
            @if (problem && field?.().touched()) {
              <ion-note color="danger">{{ problem }}</ion-note>
            } @else if (row.help) {
              <ion-note>{{ row.help }}</ion-note>
            }
          </div>
        }
      </div>
    }
  `,
  styles: `
    .line {
      display: flex;
      align-items: center;
    }
    .line > :first-child {
      flex: 1;
      min-width: 0;
    }
    .line > app-problem-mark:not(:empty) {
      margin-inline: var(--space-4) var(--space-16);
    }
    ion-range {
      padding-inline: var(--space-16);
    }
    .reading {
      max-width: 60%;
      margin-block: var(--space-8);
      color: var(--muted);
      text-align: end;
      overflow-wrap: anywhere;
      user-select: text;
    }
    ion-note {
      display: block;
      padding: 0 var(--space-16) var(--space-12);
      font-size: var(--text-14);
    }
    ion-note:not([color]) {
      color: var(--muted);
    }
  `,
})
export class FieldRowsComponent<T extends Data> {
  private readonly overlays = inject(Overlays);

  /**
   * The template tracks a row by its label and key together, and a group by its heading, so these
   * have to be distinct. A row without a key, such as a warning, is told apart by its label alone.
   */
  readonly rows = input.required<readonly FieldRow<T>[]>();
  /**
   * The tree of the whole record, not of one field: `when` and `also` look at the record as a
   * whole, and keys such as "address.city" are followed from its root.
   */
  readonly form = input.required<FieldTree<T>>();
  /** Lines that somebody further up draws. */
  readonly templates = input<readonly RowDirective[]>([]);
  /** Somebody has accepted an element that is to be stored at once. */
  readonly accepted = output();

  /**
   * Finds templates that stand directly in the component's content. Those inside a further element
   * are not found, as `descendants` isn't set.
   */
  private readonly own = contentChildren(RowDirective);
  /**
   * Its own templates come first, and the lookup takes the first match, so one given here wins
   * over one of the same key from further up.
   */
  private readonly drawn = computed(() => [...this.own(), ...this.templates()]);
  /**
   * Reads signals while the template is drawn, so a change of templates shows by itself. An
   * unknown key gives null, and the outlet then draws nothing.
   */
  protected readonly templateOf = (key: string) => this.drawn().find((row) => row.key() === key)?.template ?? null;

  /**
   * Depends on the whole record, so a change to one field also works out anew which rows are
   * shown.
   */
  protected readonly record = computed(() => this.form()().value() as T);
  protected readonly groups = computed(() => {
    // Begins with a group without a heading, for rows that stand above the first one. It also
    // means that `at(-1)` below finds a group for any row.
    const groups: { heading?: string; quiet?: boolean; rows: FieldRow<T>[] }[] = [{ rows: [] }];
    for (const row of this.rows()) {
      // A heading can be hidden this way too. It then starts no group, and the rows below it join
      // the group before. A hidden row merely isn't drawn: its value stays in the record.
      if (row.when && !row.when(this.record())) continue;
      // Only a `read` that returns false makes a heading quiet; without `read` the comparison is
      // with undefined, and the heading is shown. A quiet one still starts a list of its own, so
      // the grouping remains visible.
      if (row.control === 'heading') groups.push({ heading: row.label, quiet: row.read?.() === false, rows: [] });
      else groups.at(-1)!.rows.push(row);
    }
    // Drops headings with nothing left below them. Take heading A with one hidden row, then
    // heading B with two shown ones: the groups hold 0, 0 and 2 rows, and just B is drawn.
    return groups.filter(({ rows }) => rows.length);
  });

  /**
   * A template reaches only members of its class. The 'style' row uses this to find its second
   * field, named by `custom`.
   */
  protected readonly fieldAt = fieldAt;
  /**
   * Rows without a key, such as headings, warnings and sheets, have no field. The template
   * therefore asks with `field?.()` wherever a row of any kind may come along.
   */
  protected readonly fieldOf = (row: FieldRow<T>) => ('key' in row ? fieldAt(this.form() as never, row.key) : null);
  /**
   * Errors of the form go before what is merely expected, and only the first one is told. A sheet
   * has no field, but `problemsOf` looks into its rows: if a shown, required one in it is empty,
   * the sheet's own line is marked with "… is missing". `expectedIn` doesn't look inside, so an
   * expected field that is empty marks its own row but not the sheet.
   */
  protected readonly problemOf = (row: FieldRow<T>) => problemsOf([row], this.form())[0]?.message ?? expectedIn(row, this.form());

  /** Once the field itself has its new value. */
  protected react(row: FieldRow<T>) {
    // The first test is for rows without a field, the second for those that leave `also`
    // undefined.
    if (!('also' in row) || !row.also) return;
    // Bound, so that an `also` written as a method can still use `this` for its row once it is
    // called later.
    const also = row.also.bind(row);
    const form = this.form() as unknown as FieldTree<Data>;
    // The control's event can come before the form has the new value, so the record is read in a
    // microtask, not here. What `also` returns replaces whole top-level fields: { address: { city:
    // 'Rome' } } would drop the street from `address`, so a map has to be returned complete.
    // Fields it doesn't name keep their values.
    queueMicrotask(() => form().value.update((record) => ({ ...record, ...also(record as T) })));
  }

  protected async open(heading: string, rows: readonly FieldRow<T>[]) {
    // Loaded when a sheet is opened, so an editor without sheets doesn't fetch it.
    const { RowsModal } = await import('./rows.modal');
    // The sheet gets the same form, not a copy, so what is changed there is in the record at once
    // and nothing has to be carried back. It gets `drawn` rather than `templates`, as its rows may
    // need a template from this component's own content, and may open further sheets in turn.
    await this.overlays.openModal(RowsModal<T>, { heading, rows, form: this.form(), templates: this.drawn() });
  }
}
