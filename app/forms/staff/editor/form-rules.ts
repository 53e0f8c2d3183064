import { newId } from '#domain/documents';
import { answerKey, defaultValue } from '#domain/forms/answers';
import type { FormField, FormRecord } from '#domain/forms/form';
import { reservedKeys } from '#domain/relators';

/** The keys under which the records of an entity form hold its answers. */
export const answerKeys = ({ items, object_property }: FormRecord): string[] => items.map((field) => answerKey(field, object_property));

/** What every record of an entity form has already. */
const taken = ['id', 'index'];

/** The key under which stored records hold the field's answer, if there are any. */
export function storedKey({ id }: Pick<FormField, 'id'>, stored: FormRecord | null): string | null {
  const field = stored?.object ? stored.items?.find((one) => one.id === id) : null;
  return field ? answerKey(field, stored!.object_property) : null;
}

/** Why a form would lose the answers to this field. What is stored already stays as it is. */
export function keyProblem(field: FormField, form: FormRecord, stored: FormRecord | null): string | null {
  const key = answerKey(field, form.object_property);
  if (!key || key === storedKey(field, stored)) return null;
  // What such a form asks is kept in a record that members share
  const isBase = form.subordinate && !form.object;
  if ((form.object || isBase) && (form.subordinate ? reservedKeys : taken).includes(key))
    return `Every record has an “${key}” already. Give this field another name`;
  // Any other form may ask what is in a list or dictionary, which holds its answers by their names
  const keyOf = (one: FormField) => (form.object ? answerKey(one, form.object_property) : one.name?.trim());
  const isOld = !form.object && stored?.items.some((one) => one.id === field.id && keyOf(one) === keyOf(field));
  const isTaken = !isOld && form.items.some((other) => other.id !== field.id && keyOf(other) === keyOf(field));
  return isTaken ? `Another field is called “${field.name?.trim()}”. Give this one another name` : null;
}

/** The form as it is to be stored: with what its fields begin with as members' forms hold it, and a heading for its records. */
export function settled(form: FormRecord, stored: FormRecord | null): FormRecord {
  const items = form.items.map((field) => {
    const value = defaultValue(field);
    return value === field.value && field.id ? field : { ...field, value, id: field.id ?? newId() };
  });
  const follow = following(form, stored);
  const asked = [...(stored?.items ?? []), ...(form.formerItems ?? [])];
  return {
    ...form,
    items,
    formerItems: asked.filter(({ name }, at) => name && ![...items, ...asked.slice(0, at)].some((field) => field.name === name)),
    object_heading_property: follow(form.object_heading_property) || (answerKeys(form)[0] ?? null),
    object_subheading_property: follow(form.object_subheading_property),
    object_image_property: follow(form.object_image_property),
    object_sort_byproperty: follow(form.object_sort_byproperty),
    object_filters: form.object_filters?.map((filter) => ({
      ...filter,
      object_filter_byproperty: follow(filter.object_filter_byproperty),
    })),
  };
}

/** What names a field by its key goes on naming it when staff call the field otherwise. */
function following(form: FormRecord, stored: FormRecord | null) {
  const keys = answerKeys(form);
  return (key: string | null): string | null => {
    if (!key || keys.includes(key)) return key;
    const named = stored?.items?.find((field) => answerKey(field, stored.object_property) === key);
    const field = named && form.items.find(({ id }) => id === named.id);
    return field ? answerKey(field, form.object_property) : key;
  };
}

/** Nobody reviews what is filled in there: people see what they have in place of thanks. */
export function routesOf({ noReview, object, saveRoute, submissionRoute }: FormRecord, id: string): Partial<FormRecord> | null {
  const route = `/myforms/form/${id}`;
  return noReview && !object && !submissionRoute && !saveRoute ? { submissionRoute: route, saveRoute: route } : null;
}

type FormKind = 'submittable' | 'object' | 'tool';

export const kindOf = ({ object, noReview }: FormRecord): FormKind => (object ? 'object' : noReview ? 'tool' : 'submittable');

/** What changes in a form when staff choose its kind. */
export function ofKind(kind: string | null, developer: boolean): Partial<FormRecord> {
  if (kind === 'object') return { object: true, ...(!developer && { object_property: 'replace_name' }) };
  return kind === 'submittable' || kind === 'tool' ? { object: false, noReview: kind === 'tool' } : {};
}
