import type { Data } from './documents.ts';

/** Records of one kind: where they are stored, and where members see them. */
export interface CollectionKind {
  path: string;
  /** The field that holds a record's name. */
  name: string;
  /** The members' page with all of them. */
  route: string;
  /** What stands before the id in the address of one, where that is something else. */
  subroute?: string;
}

/** A feature whose records staff keep in collections. */
export interface CollectionFeature {
  /** What one of them is called. Its collection is a "Product Collection". */
  singular: string;
  plural: string;
  icon: string;
  collections: CollectionKind;
  items: CollectionKind;
  /** The item's field that names its collection. */
  belongsTo: string;
}

export const features = {
  products: {
    ...{ singular: 'Product', plural: 'Products', icon: 'basket', belongsTo: 'collection' },
    collections: { path: 'collections/collections/collections', name: 'name', route: '/collections' },
    items: { path: 'products', name: 'title', route: '/products' },
  },
  bookables: {
    ...{ singular: 'Bookable', plural: 'Bookables', icon: 'calendar', belongsTo: 'group' },
    collections: { path: 'bookableGroups/bookableGroups/bookableGroups', name: 'name', route: '/groups' },
    items: { path: 'bookables/bookables/bookables', name: 'name', route: '/bookables' },
  },
  subscribables: {
    ...{ singular: 'Subscribable', plural: 'Subscribables', icon: 'leaf', belongsTo: 'groupId' },
    collections: { path: 'subscribableGroups', name: 'name', route: '/subscribablegroups' },
    items: {
      path: 'subscribables/subscribables/subscribables',
      name: 'title',
      route: '/subscribables',
      subroute: '/subscriptions/subscribe',
    },
  },
  forms: {
    ...{ singular: 'Form', plural: 'Forms', icon: 'checkbox', belongsTo: 'collection' },
    collections: { path: 'formCollections', name: 'name', route: '/formcollections' },
    items: { path: 'forms/forms/forms', name: 'name', route: '/forms' },
  },
  sequences: {
    ...{ singular: 'Sequence', plural: 'Sequences', icon: 'timer', belongsTo: 'groupId' },
    collections: { path: 'sequenceGroups', name: 'name', route: '/sequencegroups' },
    items: { path: 'sequences', name: 'name', route: '/sequences' },
  },
  pages: {
    ...{ singular: 'Page', plural: 'Pages', icon: 'document', belongsTo: 'topicId' },
    collections: { path: 'contentContainers', name: 'title', route: '/contentcontainers', subroute: '/content' },
    items: { path: 'content', name: 'heading', route: '/content', subroute: '/contentdetail' },
  },
  counters: {
    ...{ singular: 'Counter', plural: 'Counters', icon: 'trophy', belongsTo: 'groupId' },
    collections: { path: 'rewardProgramGroups', name: 'name', route: '/reward-groups' },
    items: { path: 'rewardPrograms/rewardPrograms/programs', name: 'name', route: '/rewards' },
  },
  notebooks: {
    ...{ singular: 'Notebook', plural: 'Notebooks', icon: 'list', belongsTo: 'groupId' },
    collections: { path: 'noteCollectionGroups', name: 'name', route: '/note-collection-groups', subroute: '/mynotecollections' },
    items: { path: 'noteCollections/noteCollections/noteCollections', name: 'name', route: '/mynotecollections', subroute: '/mynotes' },
  },
  segments: {
    ...{ singular: 'Segment', plural: 'Segments', icon: 'people', belongsTo: 'collection' },
    collections: { path: 'groups/groups/collections', name: 'name', route: '/mygroupcollections', subroute: '/mygroups' },
    items: { path: 'groups/groups/groups', name: 'name', route: '/mygroups', subroute: '/group' },
  },
} satisfies Record<string, CollectionFeature>;

/** Where members see one record. */
export const addressOf = ({ route, subroute = route }: CollectionKind, id: string) => `${subroute}/${id}`;

/** The order that staff gave them. What has no place yet comes last. */
export const byIndex = (a: Data, b: Data) => (a['index'] ?? Infinity) - (b['index'] ?? Infinity) || 0;
