/*
 * Describes a group of fields to the editor: how a new one begins, what represents it and which
 * rows edit it.
 */
import { newId } from '#domain/documents';
import type { FormItemGroup } from '#domain/forms/form';
import type { ElementKind } from '../../../kit/field-rows';

/** A card of fields. */
export const groupKind: ElementKind<FormItemGroup> = {
  name: 'Group',
  fresh: () => ({ id: newId(), name: '', description: '', icon: '', image: '', video: '' }),
  note: ({ description }) => description,
  // An empty icon counts as none, since a fresh group begins with an empty string.
  icon: ({ icon }) => icon || 'apps-outline',
  image: ({ image }) => image,
  rows: [
    { label: 'Name', key: 'name', control: 'text', placeholder: 'name' },
    { label: 'Description', key: 'description', control: 'textarea', placeholder: 'description' },
    { label: 'Icon', key: 'icon', control: 'icon' },
    { label: 'Image', key: 'image', control: 'image' },
    { label: 'Video', key: 'video', control: 'video' },
  ],
};
