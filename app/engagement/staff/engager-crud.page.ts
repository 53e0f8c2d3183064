/*
 * Describes the editor of one engager and leaves its display to `EditorPageComponent`. `draft`
 * holds the record, `tabs` lists its fields, and `form` works on the draft's record with rules
 * taken from those same tabs. The fields build on each other as they are set, so their order
 * matters: `newId` and `reaction` come before what uses them, and `form` comes last.
 */
import { Component, inject, input } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { type EngagerReaction, type EngagerRecord, engagersPath, newEngager } from '#domain/engagements';
import { draft } from '../../kit/draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type EditorTab, type ElementKind, rulesOf, unused } from '../../kit/field-rows';
import { DATABASE } from '../../platform/hosts';
import { editorHelp, engagersRoute } from './help';

/** Adds, edits and deletes one set of reactions. */
@Component({
  selector: 'app-engager-crud',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Engager"
      [listRoute]="listRoute"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [history]="false"
      [texts]="{ added: 'Added engager', saved: 'Saved engager' }"
      [tabs]="tabs"
    />
  `,
})
export class EngagerCrudPage {
  readonly eid = input<string>();
  /**
   * Taken off the database and called without it, so it has to work without the database as its
   * `this`.
   */
  private readonly newId = inject(DATABASE).newId;
  protected readonly help = editorHelp;
  protected readonly listRoute = engagersRoute;

  protected readonly draft = draft<EngagerRecord>({
    collection: engagersPath,
    // A function, because the input has no value yet while the fields are being set.
    id: () => this.eid(),
    fresh: () => newEngager(this.newId),
  });

  private readonly reaction: ElementKind<EngagerReaction & Record<string, unknown>> = {
    name: 'Reaction',
    // The id is made with the element, as engagements refer to a reaction by it; name and emoji
    // can change later without losing them.
    fresh: () => ({ id: this.newId(), name: null, emoji: null }),
    // Leaves out what is not filled in: with a null emoji and the name "Like" it is "Like", and
    // empty while both are null.
    title: ({ emoji, name }) => [emoji, name].filter(Boolean).join(' '),
    rows: [
      { label: 'Name', key: 'name', control: 'text' },
      { label: 'Emoji', key: 'emoji', control: 'text' },
    ],
  };

  protected readonly tabs: readonly EditorTab<EngagerRecord>[] = [
    {
      value: 'details',
      label: 'Detail',
      rows: [
        { label: 'Name', key: 'name', control: 'text', expected: true },
        { label: 'Comments', key: 'comments', control: 'toggle' },
        { label: 'Ratings', key: 'ratings', control: 'toggle' },
        {
          label: 'Ratings total number',
          key: 'ratingsTotalNumber',
          ...unused,
          control: 'number',
          // This row and the two below depend on the "Ratings" toggle.
          when: ({ ratings }) => ratings,
        },
        { label: 'Ratings icon', key: 'ratingsIcon', ...unused, control: 'icon', when: ({ ratings }) => ratings },
        { label: 'Ratings color', key: 'ratingsColor', ...unused, control: 'colour', when: ({ ratings }) => ratings },
        { label: 'Share', key: 'share', control: 'toggle' },
      ],
    },
    { value: 'reactions', label: 'Reactions', rows: [{ label: 'Reactions', key: 'reactions', control: 'list', of: this.reaction }] },
  ];
  protected readonly form = form(this.draft.record, (engager) => {
    rulesOf(this.tabs)(engager);
    // This rule asks for a name only while the draft has no id, so it doesn't keep an engager
    // stored without a name from being saved.
    validate(engager.name, ({ value }) => (this.draft.id() || value() ? null : { kind: 'name', message: 'Name is missing' }));
  });
}
