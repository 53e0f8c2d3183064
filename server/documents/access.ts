import { newCheckoutSettings } from '#domain/checkout';
import { type CollectionKind, features, kindsOf } from '#domain/collections';
import { pageReader, sequenceReader } from './closed-records.ts';
import { objectSharer, sharer } from './shared-records.ts';
import {
  addressee,
  answers,
  everyone,
  hearsAnswer,
  hearsMessage,
  hearsSubject,
  inRoom,
  joins,
  leaves,
  member,
  ownRooms,
} from './rights.ts';
import {
  manager,
  nobody,
  offerer,
  only,
  otherApp,
  owner,
  posts,
  self,
  selfAsMember,
  selfUnlessStaffs,
  sender,
  staff,
  type Right,
  type Row,
  type Secret,
} from './rights.ts';

/**
 * The access table (permissions): who may read and write which document. The first row that fits a path counts; without a row, nobody may
 * do anything. "{any}" fits one part of a path. Of several rights in a list, one is enough. `rights.ts` says what each one means.
 */

/** Staff write it, everybody reads it. Its markup and scripts are trusted, so nobody else may write. */
const published = (...paths: string[]) => paths.map((path): Row => [path, everyone, staff, staff, staff]);

const staffOnly = (...paths: string[]) => paths.map((path): Row => [path, staff, staff, staff, staff]);

/** "groups/groups/collections" has the row "groups/{x}/collections/{id}". */
const rowOf = ({ path }: CollectionKind) => `${path.replace(/\/\w+\//g, '/{x}/')}/{id}`;

/** Everybody sees that a page or a sequence is there. What it holds may be for some only. */
const partly =
  (items: CollectionKind, reader: Right) =>
  (...paths: string[]) =>
    paths.map((path): Row => [path, path === rowOf(items) ? [staff, reader] : everyone, staff, staff, staff]);

/** Who may do what with the records that features keep in collections, and with the collections. */
const kept: Record<keyof typeof features, typeof published> = {
  products: published,
  bookables: published,
  subscribables: published,
  forms: published,
  sequences: partly(features.sequences.items, sequenceReader),
  pages: partly(features.pages.items, pageReader),
  counters: published,
  notebooks: published,
  segments: published,
};

const keptRows = Object.entries(kept).flatMap(([name, rows]) => rows(...kindsOf(features[name as keyof typeof features]).map(rowOf)));

const unlessStaffs = [selfUnlessStaffs, staff];

/** The checkout settings without the discount codes. */
const termsOfSale = ['id', ...Object.keys(newCheckoutSettings()).filter((field) => field !== 'discountCodes')];

/** Without the times at which people were there. Otherwise everybody in a room would get a message whenever one comes or goes. */
const ofRoom = ['id', 'name', 'participants', 'typing', 'interactorConfig'];

// prettier-ignore
export const businessRows: Row[] = [
  ...keptRows,
  ...published(
    'theme/{id}', 'pages/{id}', 'contentSettings/{id}', 'contentContainerSettings/{id}', 'profileSettings/{id}',
    'location/{id}', 'location/{x}/locations/{id}', 'forms/{id}', 'custom/display/{form}/{id}', 'bookables/{id}', 'bookableGroups/{id}',
    'productOptions/{id}', 'productOptions/{x}/productOptions/{id}', 'collections/{id}', 'shipping/{id}', 'shipping/{x}/shippingMethods/{id}',
    'subscribables/{id}', 'rewardPrograms/{id}', 'rewardPrograms/{x}/programs/{id}/leaderboard/{uid}', 'groups/{id}', 'noteCollections/{id}',
    'notificationSettings/{id}', 'notificationSettings/{x}/notificationTopics/{id}', 'engagers/{id}', 'interactorConfigs/{id}',
    'relators/{id}', 'config/stripe/publishable/publishable', 'config/analytics/trackingId/trackingId',
  ),
  ...staffOnly(
    'products/{id}/inventory/{id}', 'custom/staff/{form}/{id}', 'staffDisplay/{id}', 'media/{id}', 'buildConfigs/{id}', 'autoprocessors/{id}',
    'bookingPlaceholders/{id}', 'subscriptionPaymentsArchive/{id}', 'formSubmissionArchive/{id}',
    'users/{uid}/staffNotes/{id}', 'users/{uid}/staffTasks/{id}', 'users/{uid}/rewardlogs/{id}',
    'config/stripe/secret/secret', 'config/stripe/hooks/{id}',
  ),

  // path                                                 read                      create            change            delete
  ['features/{id}',                                       everyone,                 nobody,           nobody,           nobody],
  ['checkoutSettings/{id}',                               [staff, only(...termsOfSale)], staff,       staff,            staff],
  ['news/{id}',                                           [staff, addressee],       staff,            staff,            staff],
  ['formerBookables/{id}',                                staff,                    nobody,           nobody,           nobody],
  ['newsSent/{id}',                                       staff,                    nobody,           nobody,           nobody],
  ['outages/{id}',                                        staff,                    nobody,           nobody,           nobody],
  ['matters/{id}',                                        staff,                    nobody,           nobody,           nobody],
  ['trackedChanges/{id}',                                 staff,                    staff,            nobody,           nobody],
  ['osSupportRequests/{id}',                              staff,                    nobody,           nobody,           staff],

  // Staff see that a key is set. Members only learn which ways of being reminded there are.
  ['config/openai/apikey/apikey',                         staff,                    staff,            nobody,           nobody],
  ['config/email/sender/sender',                          [staff, only('apiKey')],  staff,            staff,            staff],
  ['config/twilio/config/config',                         [staff, only('accountSid')], staff,         staff,            staff],
  ['config/tuvo/webhooks/{id}',                           [staff, only('id', 'name', 'asset')], staff, staff,           staff],

  // Everybody may count a waiting list, but not see who is on it.
  ['bookings/{id}',                                       [owner, staff, only('id', 'bookableId', 'bookableItemId', 'status', 'sentAt')],
                                                                                    [owner, staff],   [owner, staff],   staff],
  ['orders/{id}',                                         [owner, staff],           [owner, staff],   [owner, staff],   staff],
  // Only managers read the archives (revenue). All staff may move records there.
  ['bookingsArchive/{id}',                                manager,                  staff,            staff,            manager],
  ['ordersArchive/{id}',                                  manager,                  staff,            staff,            manager],
  ['subscriptions/{id}',                                  [owner, staff],           [owner, staff],   [owner, staff],   staff],
  ['subscriptionPayments/{id}',                           [owner, staff],           staff,            staff,            staff],
  ['formSubmissions/{id}',                                [owner, staff],           [owner, staff],   [owner, staff],   staff],

  ['users/{uid}',                                         [self, staff],            staff,            [self, staff],    staff],
  ['users/{uid}/groups/{group}',                          [self, staff],            joins,            joins,            leaves],
  ['users/{uid}/support/{id}',                            [self, staff],            [selfAsMember, staff], [selfAsMember, staff], staff],
  ['users/{uid}/custom/display/{form}/{id}',              [self, staff],            [self, staff],    [self, staff],    [self, staff]],
  ['users/{uid}/custom/staff/{form}/{id}',                [self, staff],            staff,            staff,            staff],
  ['users/{uid}/custom/user/{form}/{id}',                 self,                     [self, staff],    self,             self],
  ['users/{uid}/pushTokens/{token}/messages/{id}',        self,                     nobody,           nobody,           self],
  ['users/{uid}/rewards/{id}',                            [self, staff],            staff,            staff,            staff],
  ['users/{uid}/received/{id}',                           self,                     nobody,           nobody,           nobody],
  ['users/{uid}/earned/{id}',                             nobody,                   nobody,           nobody,           nobody],
  ['users/{uid}/reminders/{id}',                          unlessStaffs,             [self, staff],    unlessStaffs,     unlessStaffs],
  ['users/{uid}/cards/{id}',                              nobody,                   nobody,           nobody,           nobody],
  ['users/{uid}/sent/{id}',                               nobody,                   nobody,           nobody,           nobody],
  ['users/{uid}/{collection}/{id}',                       [self, staff],            [self, staff],    [self, staff],    [self, staff]],

  // Staff may delete other people's messages, but not change them.
  ['interactions/{id}',                                   [sender, hearsMessage, staff], posts,       sender,           [sender, staff]],
  ['interactorStatus/{room}',                             [ownRooms(...ofRoom), { ...inRoom, fields: ofRoom }, staff], inRoom,           inRoom,           staff],
  ['engagements/{id}',                                    [owner, hearsAnswer, staff], answers,       owner,            [owner, staff]],
  ['engagementSummary/{subject}',                         [hearsSubject, staff],    nobody,           nobody,           nobody],

  // A guard checks the levels (`server/relators/`).
  ['relators/{rid}/implementations/{riid}',               [staff, sharer],          member,           member,           member],
  ['relators/{rid}/implementations/{riid}/{form}/{id}',   [staff, objectSharer],    member,           member,           member],
];

/** Rights of this business in the maker's database. */
// prettier-ignore
export const makerRows: Row[] = [
  // path                                                 read                      create            change            delete
  ['terms/{id}',                                          everyone,                 nobody,           nobody,           nobody],
  ['users/{id}',                                          everyone,                 nobody,           staff,            nobody],
  ['users/{id}/config/{display}',                         everyone,                 nobody,           nobody,           nobody],
  ['users/{id}/messages/{id}',                            staff,                    staff,            staff,            nobody],
  ['users/{id}/assets/{id}',                              [staff, otherApp],        [staff, otherApp], [staff, offerer], [staff, offerer]],
  ['users/{id}/packages/{id}',                            [staff, otherApp],        [staff, otherApp], [staff, offerer], [staff, offerer]],
  ['links/{id}',                                          staff,                    staff,            staff,            staff],
  ['lessons/{id}',                                        staff,                    nobody,           nobody,           nobody],
  ['lessonTypes/{id}',                                    staff,                    nobody,           nobody,           nobody],
  ['releases/{id}',                                       staff,                    nobody,           nobody,           nobody],
  ['announcements/{id}',                                  staff,                    nobody,           nobody,           nobody],
];

/** Secrets that never leave the backend. Readers only see that they are set. */
export const secretFields: Record<string, Secret> = {
  'config/stripe/secret/{id}': { field: 'secretKey' },
  'config/stripe/hooks/{id}': { field: 'secret' },
  'config/openai/apikey/{id}': { field: 'apiKey' },
  'config/email/sender/{id}': { field: 'apiKey' },
  'config/twilio/config/{id}': { field: 'authToken' },
  // The app sends a hook's along when staff test it. That of an endpoint lets in whoever knows it.
  'config/tuvo/webhooks/{id}': { field: 'password', of: ({ type }) => type === 'endpoint' },
};
