/*
 * Narrows step by step from a relator to one of its records, a form and an assignment, and lists
 * the objects stored under that combination. Each choice is kept as an id only, and a computed
 * looks up the matching item, so that data arriving later is picked up without touching the
 * choice. The queries read those computeds, so choosing another relator changes what is asked for
 * further down, while the linked signals forget the choices made under the previous one. The
 * button at the foot leads to the selected record, or to the relator when there is none.
 */
import { Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type FormObjectRecord, type FormRecord, formsPath } from '#domain/forms/form';
import { recordText } from '#domain/forms/records';
import {
  type RelatorImplementationRecord,
  type RelatorRecord,
  assigneesField,
  formsOf,
  implementationsPath,
  partOf,
} from '#domain/relators';
import { live } from '../../core/live';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { EmptyComponent } from '../../kit/empty.component';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';
import { RelatorHelpersService } from '../relator-helpers.service';

/** Undefined while this person hasn't chosen, null for none. */
type Chosen = string | null | undefined;

/** What somebody has to do, or others, in the records that they share. */
@Component({
  selector: 'app-relator-assignments',
  imports: [ChoiceFieldComponent, EmptyComponent, IonButton, IonFooter, IonIcon, MemberListComponent, MemberPageComponent, RouterLink],
  template: `
    <app-member-page [named]="{ name: 'Dashboard', icon: 'list' }">
      @if (!relators()) {
        <app-empty [of]="relators" />
      } @else {
        <div class="list">
          <app-choice-field
            stacked
            label="Select type"
            [choices]="types()"
            [value]="subjectRelator()?.id ?? null"
            (valueChange)="relatorId.set($any($event))"
          />
          @if (subjectRelator(); as relator) {
            @if (implementations()?.length) {
              <app-choice-field
                stacked
                [label]="'Select ' + relator.name"
                [placeholder]="relator.name ?? ''"
                [choices]="records()"
                [value]="selectedImplementation()?.id"
                (valueChange)="implementationId.set($any($event))"
              />
            }
            @if (relevantForms().length) {
              <app-choice-field
                stacked
                label="Select record"
                placeholder="Form"
                [choices]="formChoices()"
                [value]="selectedForm()?.id"
                (valueChange)="formId.set($any($event))"
              />
            }
            @if (relator.assignments.length) {
              <app-choice-field
                stacked
                label="Select assignment"
                placeholder="Assignments"
                [choices]="assignments()"
                [value]="selectedAssignment()?.id ?? null"
                (valueChange)="assignmentId.set($any($event))"
              />
            }
          }
        </div>
        @if (selectedForm()) {
          <app-member-list none="What there is to do appears here." [of]="objects" [row]="row" [shows]="every" />
        }
      }
      @if (subjectRelator(); as relator) {
        <ion-footer class="ion-no-border">
          <div class="foot">
            @if (selectedImplementation(); as shared) {
              <ion-button expand="block" fill="outline" [routerLink]="['/relators', relator.id, shared.id]">
                <ion-icon slot="start" [name]="relator.icon || 'list'" aria-hidden="true" />
                {{ returnImplementationName(shared) }}
              </ion-button>
            } @else if (!implementations.loading()) {
              <ion-button expand="block" fill="outline" [routerLink]="['/relators', relator.id]">
                <ion-icon slot="start" name="list" aria-hidden="true" />
                {{ relator.name }}
              </ion-button>
            }
          </div>
        </ion-footer>
      }
    </app-member-page>
  `,
})
export class RelatorAssignmentsPage {
  private readonly database = inject(DATABASE);
  private readonly helpers = inject(RelatorHelpersService);

  protected readonly relators = live(() => this.database.collection<RelatorRecord>('relators'));
  /**
   * Undefined selects the first relator. Null comes from the "None" entry, and then everything
   * that builds on subjectRelator is empty as well.
   */
  protected readonly relatorId = signal<Chosen>(undefined);
  protected readonly subjectRelator = computed(() => chosen(this.relators() ?? [], this.relatorId()));
  /**
   * The id alone, because a string compares by value: when the relator's record is merely updated,
   * the id stays equal and the choices linked to it aren't reset.
   */
  private readonly subject = computed(() => this.subjectRelator()?.id);

  /**
   * Without a relator there is nothing to ask for, hence null. The template also reads its loading
   * state, so that the foot doesn't offer the relator's page before the records are known.
   */
  protected readonly implementations = live(() => (this.subjectRelator() ? this.helpers.held(this.subjectRelator()!) : null));
  /**
   * Goes back to undefined when the relator's id changes. Somebody who picked record "b" and then
   * switches to another relator gets the first record there, not a stale "b".
   */
  protected readonly implementationId = linkedSignal<unknown, Chosen>({ source: this.subject, computation: () => undefined });
  protected readonly selectedImplementation = computed(() => chosen(this.implementations() ?? [], this.implementationId()));

  private readonly attached = live(() =>
    this.subject() ? this.database.collection<FormRecord>(formsPath).where('object_relevant_relator_id', '==', this.subject()) : null,
  );
  /**
   * Needed for the names of the records only: its heading property says which answer serves as the
   * title.
   */
  private readonly baseForm = live(() =>
    this.subjectRelator()?.baseFormId ? this.database.doc<FormRecord>(`${formsPath}/${this.subjectRelator()!.baseFormId}`) : null,
  );
  /**
   * The forms to choose from: those attached to the relator that this person may read in the
   * selected record.
   */
  protected readonly relevantForms = computed(() => {
    const [relator, shared] = [this.subjectRelator(), this.selectedImplementation()];
    if (!relator) return [];
    // Undefined when no record is selected. The filter then lets through each attached form, since
    // there is nothing to measure rights against.
    const rights = shared && this.helpers.rightsIn(relator, shared);
    const isOffered = (form: FormRecord) => partOf(relator, form) === 'attached' && (!rights || rights.isPermissionAvailable(form.id, 'r'));
    return formsOf(relator, this.attached() ?? []).filter(isOffered);
  });
  protected readonly formId = linkedSignal<unknown, Chosen>({ source: this.subject, computation: () => undefined });
  /**
   * When another record is selected and its rights don't include the chosen form, the lookup falls
   * back to the first form that is left.
   */
  protected readonly selectedForm = computed(() => chosen(this.relevantForms(), this.formId()));

  protected readonly assignmentId = linkedSignal<unknown, Chosen>({ source: this.subject, computation: () => undefined });
  /**
   * Doesn't fall back to the first one, unlike the other choices. Without a match there is no
   * assignment to filter by, which is what the entry "All" stands for.
   */
  protected readonly selectedAssignment = computed(() => this.subjectRelator()?.assignments.find(({ id }) => id === this.assignmentId()));

  /**
   * The objects of one form in one record, in their stored order. Until relator, record and form
   * are all there the path can't be built, so nothing is queried.
   */
  protected readonly objects = live(() => {
    const [relator, shared, form, type] = [this.subject(), this.selectedImplementation(), this.selectedForm(), this.selectedAssignment()];
    if (!relator || !shared || !form) return null;
    const all = this.database.collection<FormObjectRecord>(`${implementationsPath(relator)}/${shared.id}/${form.id}`).orderBy('index');
    // With an assignment, only objects whose assignee list for it contains this person's uid;
    // without one, all of them.
    return type ? all.where([assigneesField(type)], 'array-contains', this.helpers.viewer().uid) : all;
  });
  /**
   * The query has already picked the objects, so the list needn't hide any.
   */
  protected readonly every = () => true;
  protected readonly row = (object: FormObjectRecord): MemberRow => {
    // Present whenever a row is drawn, because the template shows the list only with a selected
    // form. The record is there too, as objects is null without it.
    const form = this.selectedForm()!;
    // Relator "r1", record "s1", form "f1" and object "o1" give the link /relators/r1/s1/f1/o1. An
    // object without heading text goes by the form's name.
    return {
      heading: recordText(form, object, form.object_heading_property) || (form.name ?? ''),
      link: `/relators/${this.subject()}/${this.selectedImplementation()!.id}/${form.id}/${object.id}`,
    };
  };

  /**
   * Turns anything with id and name into what the choice fields take. A missing name becomes an
   * empty label.
   */
  private readonly choices = (named: readonly { id: string | null; name: string | null }[]) =>
    named.map(({ id, name }) => ({ value: id, label: name ?? '' }));
  /**
   * The null here is the one that chosen() takes as a deliberate "none", so it must not become
   * undefined.
   */
  protected readonly types = computed(() => [...this.choices(this.relators() ?? []), { value: null, label: 'None' }]);
  /**
   * Depends on the base form through the names, so the labels fill in once that form has arrived.
   */
  protected readonly records = computed(() =>
    this.choices((this.implementations() ?? []).map((shared) => ({ id: shared.id, name: this.returnImplementationName(shared) }))),
  );
  protected readonly formChoices = computed(() => this.choices(this.relevantForms()));
  /**
   * Read in the template only where a relator is selected; elsewhere the assertion wouldn't hold.
   */
  protected readonly assignments = computed(() => [...this.choices(this.subjectRelator()!.assignments), { value: null, label: 'All' }]);

  /**
   * Empty as long as there is no base form, then the record's own heading, or the relator's name
   * if that heading is empty.
   */
  protected returnImplementationName(shared: RelatorImplementationRecord): string {
    const form = this.baseForm();
    return form ? recordText(form, shared, form.object_heading_property) || (this.subjectRelator()?.name ?? '') : '';
  }
}

/** The first one, until this person has chosen. What they chose may be gone by now. */
function chosen<T extends { id: string | null }>(all: readonly T[], id: Chosen): T | undefined {
  // With the ids "a" and "b": undefined gives "a", "b" gives "b", a deleted "c" gives "a" again,
  // and null gives nothing. An empty list gives undefined whatever was chosen.
  return id === null ? undefined : (all.find((one) => one.id === id) ?? all[0]);
}
