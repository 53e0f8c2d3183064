/*
 * Describes the form editor as data: formTabs() returns tabs made of rows, and a row typically
 * names a key of the record, the control that edits it and, where needed, a condition for showing
 * it. The caller passes in what depends on its surroundings, such as segments, the collection row
 * and the kind of a field, and further rows come from scopeRows, propertyRows and entityRows.
 * Conditions get the record when they are called, so the arrays needn't be rebuilt as the form
 * changes.
 */
import type { FormRecord } from '#domain/forms/form';
import type { Help } from '../../../kit/editor-help.modal';
import { type Choice, type EditorTab, type FieldRow, elementProblem, unused } from '../../../kit/field-rows';
import { restrictLines } from '../../../kit/restrict-tab.component';
import { type EntityAround, entityRows, propertyRows, scopeRows } from './entity-rows';
import type { FieldKind } from './field-kind';
import { groupKind } from './group-kind';

type Row = FieldRow<FormRecord>;

interface FormTabsAround extends EntityAround {
  /** Segments that staff have made, or null until they are known. */
  segments(): readonly Choice[] | null;
  collectionRow: Row;
  /**
   * Handed to elementProblem() to judge the form's items for the Fields tab.
   */
  field: FieldKind;
}

/**
 * None sets a colour back to null. The other labels are the stored words themselves.
 */
const colours: readonly Choice[] = [
  { value: null, label: 'None', short: '' },
  ...['primary', 'dark', 'medium', 'light', 'danger', 'success'].map((value) => ({ value, label: value })),
];

/**
 * A type of submittable passes both this test and saves(), so such a form has the colours of both
 * buttons. This reads type, not the object and noReview flags that kindOf() goes by.
 */
const submits = ({ type }: FormRecord) => type === 'submit' || type === 'submittable';
const saves = ({ type }: FormRecord) => type === 'static' || type === 'submittable';
const hasSlides = ({ displaySlides }: FormRecord) => displaySlides;

/**
 * It takes accessors rather than values: segments() is asked anew each time choices or when runs,
 * so rows built before the segments are known still catch up.
 */
export function formTabs(around: FormTabsAround): readonly EditorTab<FormRecord>[] {
  const details: Row[] = [
    { label: 'Name', key: 'name', control: 'text', required: true },
    { label: 'Description', key: 'description', control: 'textarea' },
    { label: 'Image', key: 'coverImage', control: 'image' },
    { label: 'Icon', key: 'icon', control: 'icon' },
    { label: 'Video', key: 'coverVideo', control: 'video' },
    {
      label: 'Groups',
      heading: 'Field groups',
      control: 'sheet',
      rows: [
        { label: 'Group fields', key: 'displayGrouped', control: 'toggle' },
        { label: 'Groups', key: 'itemGroups', control: 'list', of: groupKind, when: ({ displayGrouped }) => displayGrouped },
      ],
    },
    {
      label: 'Display',
      key: 'displaySlides',
      control: 'choice',
      choices: [
        { value: false, label: 'List' },
        { value: true, label: 'Slides' },
      ],
    },
    { label: 'Type', key: 'object', control: 'own' },
    ...scopeRows(around),
  ];

  // Where unused is spread into a row, the control, choices and condition written after it win
  // over entries of the same name in it.
  const settings: Row[] = [
    ...propertyRows(around),
    {
      label: 'CTA location',
      key: 'ctaButtonLocation',
      control: 'choice',
      choices: [
        { value: null, label: 'None', short: '' },
        { value: 'footer', label: 'Footer' },
        { value: 'inline', label: 'Inline' },
        { value: 'utility-header', label: 'Utility header' },
        { value: 'fab', label: 'Floating action button' },
      ],
    },
    { label: 'Background color', key: 'backgroundColor', control: 'choice', choices: colours },
    { label: 'Card color', key: 'cardColor', control: 'choice', choices: colours },
    { label: 'Start color', key: 'startColor', ...unused, control: 'choice', choices: colours, when: hasSlides },
    { label: 'Next color', key: 'nextColor', ...unused, control: 'choice', choices: colours, when: hasSlides },
    { label: 'Save color', key: 'saveColor', control: 'choice', choices: colours, when: saves },
    { label: 'Submit color', key: 'submitColor', control: 'choice', choices: colours, when: submits },
    {
      label: 'Field descriptions',
      key: 'wrapFieldDescriptions',
      control: 'choice',
      choices: [
        { value: true, label: 'Wrap' },
        { value: false, label: 'Truncate' },
      ],
    },
    { label: 'Explanatory icon', key: 'explanatoryIcon', control: 'icon' },
    { label: 'Explanatory icon color', key: 'explanatoryIconColor', control: 'choice', choices: colours },
    {
      label: 'Add submitters to segment',
      key: 'addToGroupOnComplete',
      control: 'choice',
      // Gives null while the segments are unknown, which keeps that apart from an empty list. With
      // one segment A it gives A, then None.
      choices: () => around.segments() && [...around.segments()!, { value: null, label: 'None' }],
      // Holds for forms that are neither an entity form nor without review. Unknown segments give
      // a length of undefined, which isn't 0, so the row shows until they are known; an empty list
      // hides it.
      when: ({ object, noReview }) => !object && !noReview && around.segments()?.length !== 0,
    },
    { label: 'Submit CTA', key: 'submitCta', control: 'text', when: submits },
    { label: 'Submission link', key: 'submissionRoute', control: 'link', when: submits },
    { label: 'Subordinate', key: 'subordinate', control: 'toggle' },
    {
      label: 'Allow edit submission',
      key: 'showSubmissionEdit',
      control: 'toggle',
      help: 'Replaces what was sent. Off for what people sign.',
    },
    { label: 'Allow delete submission', key: 'showSubmissionDelete', control: 'toggle' },
    { label: 'Next steps title', key: 'nextStepsTitle', control: 'text' },
    { label: 'Next steps text', key: 'nextStepsText', control: 'textarea' },
    { label: 'Trigger sequence next on submit', key: 'triggerSequenceNextOnSubmit', ...unused, control: 'toggle' },
    { label: 'Analysis links', key: 'analysisUrls', control: 'own' },
    around.collectionRow,
    ...entityRows(around),
  ];

  // A tab's value isn't always its label in lower case: form stands behind Details and advanced
  // behind Settings. Fields is lacking while the form has no items or elementProblem() reports
  // something for one of them.
  return [
    { value: 'form', label: 'Details', rows: details },
    { value: 'fields', label: 'Fields', lacks: ({ items }) => !items.length || items.some((field) => elementProblem(around.field, field)) },
    { value: 'advanced', label: 'Settings', rows: settings },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ];
}

/**
 * Fixed text that names the tabs by their labels, so a label changed above must be changed here
 * too.
 */
export const help: Help = {
  heading: 'Form',
  paragraphs: [
    'Welcome to the form editor.',
    'This page allows you to create and customize the forms you want in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your form.',
    'The Details tab allows you to add in the basic info of your form to get it up and running.',
    'The Fields tab allows you to define what data you would like to collect from users. For example; text, number, select, signature, ' +
      'image etc. This allows you to gather specific information from your users.',
    'The Settings tab allows you to customize how the form looks and set how it behaves.',
    'The Restrict tab allows you to limit the access of the form for certain users.',
    'If you have any questions, click below to watch extensive video lessons on form editor.',
  ],
  lessons: 'forms',
};
