/*
 * Sets up an editor for an invented record that brings together the many kinds of row the editor
 * kit knows, with lists inside lists and an element that has its own modal. The element kinds
 * describe how a nested item is made, summed up and edited, and the tabs refer to them. The
 * component joins a draft, the form over its record and the rules taken from the tabs, and the
 * template supplies the one row that the kit leaves to its user.
 */
import { Component, input } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { newId } from '#domain/documents';
import { draft } from '../../app/kit/draft';
import { EditorPageComponent } from '../../app/kit/editor-page.component';
import type { ElementDraft } from '../../app/kit/element-draft';
import { ElementModalComponent } from '../../app/kit/element-modal.component';
import { type EditorTab, type ElementKind, rulesOf } from '../../app/kit/field-rows';
import { RowDirective } from '../../app/kit/field-rows.component';
import { restrictLines } from '../../app/kit/restrict-tab.component';
import { startEditor } from './start-editor';

/**
 * The innermost level: sounds belong to a step, and steps to a warm-up, so an edit here has to
 * travel up through two lists.
 */
interface Sound {
  at: number;
  name: string | null;
}

interface Step {
  id: string;
  name: string;
  minutes: number | null;
  sounds: Sound[];
}

interface Link {
  title: string;
  route: string | null;
}

/**
 * The five lists at the end have no rows of their own in the tabs below, where the last tab names
 * restrictLines instead. The place is an object, so that the row made by hand has something nested
 * to edit.
 */
interface WarmUp {
  id: string;
  title: string;
  level: string | null;
  levelName: string | null;
  steps: Step[];
  links: Link[];
  colour: string | null;
  volume: number;
  begins: Date | null;
  wakeUp: string | null;
  route: string | null;
  photos: string[];
  place: { name: string | null };
  authStates: string[];
  platforms: string[];
  availableAt: string[];
  requiredGroups: string[];
  restrictedGroups: string[];
}

/**
 * The name is required but starts as null, so a new sound isn't valid until it has been named.
 */
const sound: ElementKind<Sound> = {
  name: 'Sound',
  fresh: () => ({ at: 0, name: null }),
  rows: [
    { label: 'Seconds', key: 'at', control: 'number' },
    { label: 'Sound name', key: 'name', control: 'text', required: true },
  ],
};

/**
 * Its last row is a list of another kind, which is how an editor inside an editor comes about.
 */
const step: ElementKind<Step> = {
  name: 'Step',
  // A function makes the step, so two new steps never share an id or one array of sounds.
  fresh: () => ({ id: newId(), name: '', minutes: 5, sounds: [] }),
  // Five minutes and two sounds give "5 minutes, 2 sounds". A step without a list of sounds counts
  // as 0 rather than failing.
  note: ({ minutes, sounds }) => `${minutes} minutes, ${sounds?.length ?? 0} sounds`,
  rows: [
    { label: 'Step name', key: 'name', control: 'text', required: true },
    { label: 'Minutes', key: 'minutes', control: 'number' },
    { label: 'Sounds', key: 'sounds', control: 'list', of: sound },
  ],
};

@Component({
  selector: 'link-crud',
  imports: [ElementModalComponent],
  template: `
    <app-element-modal [element]="element()">
      <p>Members see "{{ element().record().title }}".</p>
    </app-element-modal>
  `,
})
class LinkCrudModal {
  /**
   * The input is a signal that holds a draft, and the draft's record is a signal too. The template
   * reads both, so its sentence follows the title as it changes.
   */
  readonly element = input.required<ElementDraft<Link>>();
}

/**
 * Unlike the other two kinds, this one names its own title and its own modal, so both ways of
 * showing an element are in use.
 */
const link: ElementKind<Link> = {
  name: 'Link',
  fresh: () => ({ title: '', route: null }),
  title: ({ title }) => title,
  // A promise is expected here, as a lazy import would give. The class is in reach already, so the
  // promise is resolved at once.
  modal: () => Promise.resolve(LinkCrudModal),
  rows: [
    { label: 'Title', key: 'title', control: 'text', required: true },
    { label: 'Route', key: 'route', control: 'link' },
  ],
};

const levels = ['easy', 'hard'].map((value) => ({ value, label: value }));

/**
 * The key of a row names the field of the record that it edits. Headings, readings and sheets have
 * no key: a reading works out its text, and a sheet holds further rows.
 */
const tabs: readonly EditorTab<WarmUp>[] = [
  {
    value: 'details',
    label: 'Details',
    rows: [
      { label: 'Heading', key: 'title', control: 'text', required: true },
      {
        label: 'Level',
        key: 'level',
        control: 'choice',
        choices: levels,
        required: true,
        // The name follows the level: choosing 'easy' gives 'easy!', which the reading row below
        // shows. Staff can't type it themselves.
        also: ({ level }) => ({ levelName: `${level}!` }),
      },
      { label: 'Level name', control: 'reading', text: ({ levelName }) => levelName },
      { label: 'Steps', key: 'steps', control: 'list', of: step },
      { label: 'Links', key: 'links', control: 'list', of: link },
    ],
  },
  {
    value: 'settings',
    label: 'Settings',
    rows: [
      { label: 'Begins', key: 'begins', control: 'datetime', zone: () => 'Asia/Tokyo' },
      { label: 'Wake up', key: 'wakeUp', control: 'time' },
      { label: 'Look', control: 'heading' },
      { label: 'Colour', key: 'colour', control: 'colour', help: 'Members see it in the calendar.' },
      { label: 'Volume', key: 'volume', control: 'slider', min: 0, max: 10 },
      { label: 'More', control: 'sheet', rows: [{ label: 'Next page', key: 'route', control: 'link', required: true }] },
      { label: 'Place', key: 'place', control: 'own' },
      { label: 'Photos', key: 'photos', control: 'images' },
    ],
  },
  { value: 'restrict', label: 'Restrict', restrict: restrictLines },
];

/**
 * Each call builds new arrays and a new place, so nothing typed into one record shows up in the
 * next. The level starts as null although it is required, so it has to be chosen before the form
 * is valid.
 */
const fresh = (): WarmUp => ({
  id: '',
  title: 'New',
  level: null,
  levelName: null,
  steps: [],
  links: [],
  colour: '#ffcc00',
  volume: 5,
  begins: null,
  wakeUp: null,
  route: null,
  photos: [],
  place: { name: null },
  authStates: [],
  platforms: [],
  availableAt: [],
  requiredGroups: [],
  restrictedGroups: [],
});

/** An editor with a row of every kind, for tests only. */
@Component({
  selector: 'warm-up-crud',
  host: { class: 'ion-page' },
  imports: [EditorPageComponent, IonInput, IonItem, RowDirective],
  template: `
    <app-editor-page
      heading="Warm up"
      listRoute="/"
      [draft]="draft"
      [form]="form"
      [texts]="{ added: 'Added warm up', saved: 'Saved warm up' }"
      [tabs]="tabs"
    >
      <ng-template appRow="place" let-field>
        <ion-item>
          <ion-input
            label="Place"
            labelPlacement="stacked"
            [value]="field.name().value()"
            (ionInput)="field.name().value.set($event.detail.value)"
          />
        </ion-item>
      </ng-template>
    </app-editor-page>
  `,
})
class WarmUpCrud {
  /**
   * The row with control 'own' is drawn by the template whose appRow is 'place', the same word as
   * its key. That template passes the value to the input and back by hand, through the field's
   * signals.
   */
  protected readonly tabs = tabs;
  /**
   * With a fixed id, each opening of this page edits the same record of the sequences collection.
   */
  protected readonly draft = draft<WarmUp>({ collection: 'sequences', id: () => 'warm-up', fresh, changeType: 'sequences' });
  /**
   * The rules come from the same tabs that are drawn, so a row marked as required is also required
   * by the form.
   */
  protected readonly form = form(this.draft.record, rulesOf(tabs));
}

startEditor(WarmUpCrud);
