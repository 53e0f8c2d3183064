import { freeTimes } from './bookables.ts';
import type { DiscountCode } from './discounts.ts';
import type { Data } from './documents.ts';
import type { RouteLink } from './menu.ts';
import { isStaff } from './roles.ts';
import type { ListAddress, PageAddress } from './routes.ts';
import { type SegmentRule, segmentsOf } from './visibility.ts';

/** Records of one kind: where they are stored, where members see them, and what the library, segments and the link picker call them. */
export interface CollectionKind {
  path: string;
  /** The field that holds a record's name. */
  name: string;
  /** What no list of them shows, though it is most of a record. */
  unlisted?: readonly string[];
  /** The members' page with all of them. */
  route: PageAddress;
  /** What stands before the id in the address of one, where that is something else. */
  subroute?: ListAddress;
  /** Its type in the library of assets. Stored there. */
  asset: string;
  /** Its type if an editor offers it by itself, where that differs from the one in a package. Stored, too. */
  offeredAs?: string;
  /** Once installed, it shows at the installer's location only. Others show at all locations. */
  installedHere?: true;
  /** Its name in a segment's editor, where staff restrict it to that segment. Null: can't be restricted there. */
  restrictable: string | null;
  /** The field of a discount code that limits it to one of these, and what it can then be used for. */
  discount?: { only: 'onlyProduct' | 'onlyBookable'; use: DiscountCode['restrictedUse'] };
  /** Its groups in the link picker. Left out: one group with all of them. */
  links?: readonly LinkGroup[];
}

/** A group of the link picker, as far as it differs from the usual one. */
interface LinkGroup extends Omit<Partial<RouteLink>, 'title'> {
  title?: string;
  /** Which of the records are in it. */
  shows?: (record: Data) => boolean;
  /** Further pages that are offered once there are such records. */
  adds?: readonly { title: string; route: PageAddress; icon: string }[];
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
  /** Staff's page with all collections. */
  listRoute: PageAddress;
  /** Staff's page of one collection; with an id behind it, the editor of one item. */
  managerRoute: ListAddress;
}

const described = <Name extends string>(all: Record<Name, CollectionFeature>) => all;

const entities = {
  singular: 'Entity',
  plural: 'Entities',
  route: '/objects',
  icon: 'apps',
  groupFilterProperty: 'object',
  groupFilterPropertyRequiredValue: true,
};

/**
 * Each feature that keeps records in collections is described here, once. The library, the link picker, the restrictions of
 * segments and the staff pages are made from it. `domain/README.md` has the steps for a new one.
 */
export const features = described({
  products: {
    singular: 'Product',
    plural: 'Products',
    icon: 'basket',
    belongsTo: 'collection',
    listRoute: '/collection/manager',
    managerRoute: '/products/manager',
    collections: {
      path: 'collections/collections/collections',
      name: 'name',
      route: '/collections',
      asset: 'collection',
      offeredAs: 'product_collection',
      restrictable: 'Product collections',
    },
    items: {
      path: 'products',
      name: 'title',
      route: '/products',
      asset: 'product',
      restrictable: 'Product',
      discount: { only: 'onlyProduct', use: 'purchases' },
      links: [
        {
          adds: [
            { title: 'Orders', route: '/purchases', icon: 'basket' },
            { title: 'Addresses', route: '/users/myaddresses', icon: 'cube' },
          ],
        },
      ],
    },
  },
  bookables: {
    singular: 'Bookable',
    plural: 'Bookables',
    icon: 'calendar',
    belongsTo: 'group',
    listRoute: '/bookableGroupsManager',
    managerRoute: '/bookables/manager',
    collections: {
      path: 'bookableGroups/bookableGroups/bookableGroups',
      name: 'name',
      route: '/groups',
      asset: 'bookable_group',
      restrictable: 'Bookable collection',
    },
    items: {
      path: 'bookables/bookables/bookables',
      name: 'name',
      unlisted: [freeTimes],
      route: '/bookables',
      asset: 'bookable',
      installedHere: true,
      restrictable: 'Bookable',
      discount: { only: 'onlyBookable', use: 'bookings' },
      links: [{ adds: [{ title: 'Bookings', route: '/bookings', icon: 'calendar' }] }],
    },
  },
  subscribables: {
    singular: 'Subscribable',
    plural: 'Subscribables',
    icon: 'leaf',
    belongsTo: 'groupId',
    listRoute: '/subscribablegroups/manager',
    managerRoute: '/subscribables/manager',
    collections: {
      path: 'subscribableGroups',
      name: 'name',
      route: '/subscribablegroups',
      asset: 'subscribable_group',
      restrictable: 'Subscribable collection',
    },
    items: {
      path: 'subscribables/subscribables/subscribables',
      name: 'title',
      route: '/subscribables',
      subroute: '/subscriptions/subscribe',
      asset: 'subscribable',
      installedHere: true,
      restrictable: 'Subscribable',
      links: [{ adds: [{ title: 'Subscriptions', route: '/subscriptions', icon: 'repeat' }] }],
    },
  },
  forms: {
    singular: 'Form',
    plural: 'Forms',
    icon: 'checkbox',
    belongsTo: 'collection',
    listRoute: '/form-collection-manager',
    managerRoute: '/form-manager',
    collections: {
      path: 'formCollections',
      name: 'name',
      route: '/formcollections',
      asset: 'form_collection',
      restrictable: 'Form collection',
    },
    items: {
      path: 'forms/forms/forms',
      name: 'name',
      route: '/forms',
      asset: 'form',
      restrictable: 'Form',
      links: [
        {
          groupFilterProperty: 'object',
          groupFilterPropertyRequiredValue: false,
          adds: [{ title: 'Forms', route: '/myforms', icon: 'checkbox' }],
        },
        { ...entities, title: 'Entities (list)' },
        { ...entities, title: 'Entities (add)', nobase: true, appendAddToRoute: true },
      ],
    },
  },
  sequences: {
    singular: 'Sequence',
    plural: 'Sequences',
    icon: 'timer',
    belongsTo: 'groupId',
    listRoute: '/timer-group-manager',
    managerRoute: '/timer-manager',
    collections: {
      path: 'sequenceGroups',
      name: 'name',
      route: '/sequencegroups',
      asset: 'sequence_group',
      restrictable: 'Sequence collection',
    },
    items: {
      path: 'sequences',
      name: 'name',
      route: '/sequences',
      asset: 'sequence',
      restrictable: 'Sequence',
      links: [{ adds: [{ title: 'Completions', route: '/mysequencecompletions', icon: 'timer' }] }],
    },
  },
  pages: {
    singular: 'Page',
    plural: 'Pages',
    icon: 'document',
    belongsTo: 'topicId',
    listRoute: '/contentContainerManager',
    managerRoute: '/contentManager',
    collections: {
      path: 'contentContainers',
      name: 'title',
      route: '/contentcontainers',
      subroute: '/content',
      asset: 'content_container',
      restrictable: 'Content collections',
      links: [
        {
          title: 'Page collections (stacks) ',
          route: '/contentdetail/stack?home=',
          icon: 'documents',
          singular: 'Page',
          plural: 'Pages',
          nobase: true,
          queryModifier: true,
          shows: ({ displayProperty }) => displayProperty === 'stack',
        },
        {
          title: 'Page collections (indexes) ',
          route: '/content',
          icon: 'documents',
          nobase: true,
          shows: ({ displayProperty }) => displayProperty === 'index' || displayProperty == null,
        },
      ],
    },
    items: {
      path: 'content',
      name: 'heading',
      route: '/content',
      subroute: '/contentdetail',
      asset: 'content',
      restrictable: 'Content',
    },
  },
  counters: {
    singular: 'Counter',
    plural: 'Counters',
    icon: 'trophy',
    belongsTo: 'groupId',
    listRoute: '/reward-group-manager',
    managerRoute: '/rewardprogram/manager',
    collections: {
      path: 'rewardProgramGroups',
      name: 'name',
      route: '/reward-groups',
      asset: 'reward_program_group',
      restrictable: 'Counter collections',
    },
    items: {
      path: 'rewardPrograms/rewardPrograms/programs',
      name: 'name',
      route: '/rewards',
      asset: 'reward_program',
      restrictable: 'Counters',
    },
  },
  notebooks: {
    singular: 'Notebook',
    plural: 'Notebooks',
    icon: 'list',
    belongsTo: 'groupId',
    listRoute: '/note-collection-group-manager',
    managerRoute: '/note-collection-manager',
    collections: {
      path: 'noteCollectionGroups',
      name: 'name',
      route: '/note-collection-groups',
      subroute: '/mynotecollections',
      asset: 'note_collection_group',
      restrictable: 'Notebook collection',
      links: [{}, { title: 'Notebook collections (staff)', route: '/note-collection-groups-staff', subroute: '/notecollections' }],
    },
    items: {
      path: 'noteCollections/noteCollections/noteCollections',
      name: 'name',
      route: '/mynotecollections',
      subroute: '/mynotes',
      asset: 'note_collection',
      restrictable: 'Notebooks',
      links: [
        {
          groupFilterProperty: 'staff',
          groupFilterPropertyRequiredValue: false,
          adds: [{ title: 'Recurring notes', route: '/myrecurringnotes', icon: 'list' }],
        },
        {
          title: 'Notebooks (staff)',
          route: '/notecollections',
          subroute: '/notes',
          groupFilterProperty: 'staff',
          groupFilterPropertyRequiredValue: true,
        },
      ],
    },
  },
  segments: {
    singular: 'Segment',
    plural: 'Segments',
    icon: 'people',
    belongsTo: 'collection',
    listRoute: '/user-group-collection-manager',
    managerRoute: '/usergroups/manager',
    collections: {
      path: 'groups/groups/collections',
      name: 'name',
      route: '/mygroupcollections',
      subroute: '/mygroups',
      asset: 'user_group_collection',
      restrictable: null,
    },
    items: {
      path: 'groups/groups/groups',
      name: 'name',
      route: '/mygroups',
      subroute: '/group',
      asset: 'user_group',
      restrictable: null,
    },
  },
});

export const kindsOf = ({ collections, items }: CollectionFeature) => [collections, items];

/** Where members see one record. */
export const addressOf = ({ route, subroute }: CollectionKind, id: string) => `${subroute ?? route}/${id}`;

/**
 * A record with the rule that somebody in these groups meets: without an "Only show segment" of its own it is for those whom its collection
 * is for. Staff see what is in their collections. `find` gives a collection by its id.
 */
export function asInCollection<T extends SegmentRule>(
  { belongsTo }: CollectionFeature,
  record: T,
  groups: readonly string[],
  find: (id: string) => SegmentRule | null | undefined,
): T {
  if (record.requiredGroups?.length || isStaff(groups)) return record;
  // pages can be in a publication instead
  const { [belongsTo]: collection, publicationId } = record as Data;
  const id: unknown = collection || publicationId;
  const its = typeof id === 'string' && id ? find(id) : null;
  const { requiredGroups, restrictedMessage, restrictedRoute } = its ? segmentsOf(its) : {};
  if (!requiredGroups?.length) return record;
  const said = record.restrictedMessage || record.restrictedRoute ? {} : { restrictedMessage, restrictedRoute };
  return { ...record, requiredGroups, ...said };
}

/** For a new record, which comes last in its list. Those that staff have put in order have their places from 0 on. */
export const lastPlace = () => Date.now();

/** The order that staff gave them. What has no place yet comes last. */
export const byIndex = (a: Data, b: Data) => (a['index'] ?? Infinity) - (b['index'] ?? Infinity) || 0;
