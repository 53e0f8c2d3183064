/** Forms, their fields, and what somebody filled in (submissions). */

import { type Data, newId } from '../documents.ts';
import type { StatusStep } from '../status-steps.ts';
import { openToAll, type VisibilityRule } from '../visibility.ts';

export const formsPath = 'forms/forms/forms';
export const formSettingsPath = 'forms/formSettings';

export type FieldType =
  | 'input_text'
  | 'input_number'
  | 'text_area'
  | 'image'
  | 'file'
  | 'range'
  | 'location'
  | 'radio_select'
  | 'checkbox_select'
  | 'date'
  | 'toggle'
  | 'signature'
  | 'map'
  | 'array'
  | 'picker';

export interface FormFieldConfiguration {
  key: string | null;
  value: string | readonly string[] | null;
}

export type ConditionalOperator =
  | 'equals'
  | 'does-not-equal'
  | 'is-greater-than'
  | 'is-less-than'
  | 'is-greater-than-or-equal-to'
  | 'is-less-than-or-equal-to'
  | 'includes'
  | 'does-not-include';

/** A question of a form and, in what somebody filled in, its answer. */
export interface FormField extends Pick<VisibilityRule, 'requiredGroups' | 'restrictedGroups'> {
  id: string;
  name: string | null;
  type: FieldType | null;
  groupId: string | null;
  description: string | null;
  required: boolean;
  configurations: FormFieldConfiguration[];
  explanation: string | null;
  explanationLink: string | null;
  icon: string | null;
  image: string | null;
  video: string | null;
  /** Null until it is answered. In the form itself, what it begins with. */
  value: unknown;
  conditionalItemId: string | null;
  conditionalOperator: ConditionalOperator | null;
  conditionalOperatorType: 'string' | 'number' | 'special';
  conditionalRequiredValue?: unknown;
  reviewToRespondMarkdown: string | null;
  reviewedSatisfied: boolean | null;
}

export const newField = (id: string): FormField => ({
  id,
  name: null,
  type: null,
  groupId: null,
  description: null,
  required: false,
  configurations: [],
  explanation: null,
  explanationLink: null,
  icon: null,
  image: null,
  video: null,
  value: null,
  conditionalItemId: null,
  conditionalOperator: null,
  conditionalOperatorType: 'string',
  conditionalRequiredValue: null,
  reviewToRespondMarkdown: null,
  reviewedSatisfied: null,
  restrictedGroups: null,
  requiredGroups: null,
});

/** A card of fields, where a form is shown in groups. */
export interface FormItemGroup {
  id: string;
  name: string;
  description: string;
  icon: string | null;
  image: string | null;
  video: string | null;
}

/** Offered above the list of an entity form's records. */
export interface FormObjectFilter {
  object_filter_name: string | null;
  object_filter_id: string;
  object_filter_byproperty: string | null;
  object_filter_operator: string | null;
  /** "user_input" asks the person for it. */
  object_filter_value: string | number | boolean | null;
}

export type ObjectType = 'staff' | 'staff_display' | 'staff_user' | 'user_display' | 'user' | 'relator';
/** How the answers of an entity form are called in its records. */
export type ObjectProperty = 'name' | 'replace_name' | 'id';

/** `forms/forms/forms/{id}`: one form of the business. With `object` on, what people fill in are records that they keep. */
export const newForm = () => ({
  id: null as string | null,
  index: 999,
  type: 'submit' as 'submit' | 'submittable' | 'static',
  name: null as string | null,
  description: null as string | null,
  icon: null as string | null,
  coverImage: null as string | null,
  coverVideo: null as string | null,
  collection: null as string | null,
  items: [] as FormField[],
  /** What was asked before under other names, by which dictionaries may still hold the answers. */
  formerItems: [] as FormField[],
  itemGroups: [] as FormItemGroup[],
  displaySlides: false,
  displayGrouped: false,
  wrapFieldDescriptions: true,
  explanatoryIcon: null as string | null,
  explanatoryIconColor: null as string | null,
  backgroundColor: null as string | null,
  cardColor: null as string | null,
  ctaButtonLocation: null as 'inline' | 'footer' | 'utility-header' | 'fab' | null,
  submitCta: null as string | null,
  submitColor: null as string | null,
  saveCta: null as string | null,
  saveColor: null as string | null,
  startColor: null as string | null,
  nextColor: null as string | null,
  nextStepsTitle: null as string | null,
  nextStepsText: null as string | null,
  analysisUrls: [] as string[],
  noReview: false,
  autoArchive: false,
  submissionRoute: null as string | null,
  saveRoute: null as string | null,
  addToGroupOnComplete: null as string | null,
  restrictSubmissionNo: null as number | null,
  restrictOnePerDays: null as number | null,
  rewardPrograms: [] as string[],
  rewardStamps: 0,
  rewardStampsSave: 0,
  rewardItemMultiplierId: null as string | null,
  showSubmissionEdit: true,
  showSubmissionDelete: true,
  triggerSequenceNextOnSubmit: false,
  submissionMessage: null as string | null,
  saveMessage: null as string | null,
  status: [] as unknown[],
  subordinate: false,
  ...visibility(),
  object: false,
  object_type: 'user_display' as ObjectType,
  object_relevant_relator_id: null as string | null,
  object_parent_relator_id: null as string | null,
  object_property: 'replace_name' as ObjectProperty,
  object_limit: 20 as number | null,
  object_heading_property: null as string | null,
  object_subheading_property: null as string | null,
  object_date_format_display: null as string | null,
  object_image_property: null as string | null,
  object_sort_byproperty: null as string | null,
  object_sort_direction: null as 'asc' | 'desc' | null,
  object_sort_frontend: true,
  object_filters: [] as FormObjectFilter[],
  object_use_route: null as string | null,
  object_use_allformobjects: null as string | null,
  object_name: null as string | null,
  object_nonemessage: null as string | null,
  object_noneicon: null as string | null,
  object_noneimage: null as string | null,
  object_path: null as string | null,
});

/** Forms have no message of their own for an empty list. */
function visibility() {
  const { noneMessage: _message, noneRoute: _route, ...rule } = openToAll();
  return rule;
}

export type FormRecord = ReturnType<typeof newForm>;

/** Forms of these types are saved by whoever fills them in, and go to nobody else. */
export const isSaved = ({ type }: Pick<FormRecord, 'type'>): boolean => type === 'static' || type === 'submittable';

/** Whether staff get what is sent with it. */
export const hasStaffCopy = (form: Pick<FormRecord, 'type' | 'noReview'>): boolean => !form.noReview && !isSaved(form);

/** `formCollections/{id}`: forms that staff keep together, and members find in one list. */
export const newFormCollection = () => ({
  id: newId(),
  index: 99,
  name: null as string | null,
  description: null as string | null,
  photo: null as string | null,
  icon: null as string | null,
  ...openToAll(),
});

export type FormCollectionRecord = ReturnType<typeof newFormCollection>;

/** `forms/formSettings` */
export interface FormSubmissionSettings {
  formStatus: StatusStep[];
}

/** One filled form, with the form as it was then. Staff work with `formSubmissions/{id}`, the member keeps `users/{uid}/forms/{id}`. */
export const newSubmission = () => ({
  id: null as string | null,
  status: null as string | null,
  uid: null as string | null,
  email: null as string | null,
  name: null as string | null,
  formGroupId: null as string | null,
  profileImage: null as string | null,
  location: null as string | null,
  /** When it was filled in, as the device says. */
  submissionTime: null as Date | null,
  /** When the backend got these answers. Those from before it noted that have none. */
  receivedAt: null as Date | null,
  form: null as FormRecord | null,
  formId: null as string | null,
  submitted: false,
  archived: false,
});

/** `mode` is `posMode` where staff have filled it in at the till. */
export type FormSubmissionRecord = ReturnType<typeof newSubmission> & { mode?: string };

const minute = 60_000;

/** A guest's form waits for their account, and a device can say any date. */
export const cameLater = ({ submissionTime, receivedAt }: Pick<FormSubmissionRecord, 'submissionTime' | 'receivedAt'>): boolean =>
  !!receivedAt && receivedAt.getTime() - (submissionTime?.getTime() ?? 0) > minute;

/** What a form may allow its members to do with what they have sent. */
export const laterRights = ['showSubmissionEdit', 'showSubmissionDelete'] as const;
export type LaterRight = (typeof laterRights)[number];

/** Whether they still may: the form has to allow it as it is `today`, if it is there, and what was sent keeps what it didn't allow until then. */
export const mayStill = (right: LaterRight, today: Partial<FormRecord> | null | undefined, sent: Partial<FormRecord> | null | undefined) =>
  [today, sent].every((form) => form?.[right] !== false);

/** What somebody kept with an entity form: an answer under the key of each field, and `index`, by which people order them. */
export type FormObjectRecord = Data & { id: string; index: number };
