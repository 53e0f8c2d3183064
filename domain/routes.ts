/** The route table: every address of the app, who may enter, and which page it opens. */

import { isOutside, outsideAddress } from './outside.ts';

/** How a phone colours its status bar on a page. Without a type it keeps the look it had. */
export type StatusbarType = 'staff' | 'user' | 'sign' | '';

/** Who may enter: anybody, whoever has an account, staff, or managers and directors. */
export type RouteGuard = '' | 'GuardGuard' | 'StaffGuard' | 'ManagerGuard';

// The first row that matches the whole address wins, so a literal path stands above a parameter that would match it too.
// prettier-ignore
const rows = [
  // path                                          status   guard           page module
  // Start and account
  ['home',                                         'user',  '',             'BlankPageModule'],
  ['sign',                                         'sign',  '',             'SigninPageModule'],
  ['signin',                                       'sign',  '',             'SigninPageModule'],
  ['signup',                                       'sign',  '',             'SigninPageModule'],
  ['location',                                     'user',  '',             'DetailsLocationPageModule'],
  ['profile',                                      'user',  'GuardGuard',   'ProfileModule'],
  ['profile/verify',                               'user',  '',             'UserVerificationModule'],
  ['mymedia',                                      'user',  'GuardGuard',   'MediaIndexModule'],
  ['support',                                      'user',  'GuardGuard',   'SupportModule'],

  // Shop
  ['collections',                                  'user',  '',             'ProductCollectionsIndexModule'],
  ['collections/:id',                              'user',  '',             'ProductsIndexModule'],
  ['products',                                     'user',  '',             'ProductsIndexModule'],
  ['products/manager',                             'staff', 'StaffGuard',   'ProductManagerModule'],
  ['products/:pid',                                'user',  '',             'ProductDetailModule'],
  ['collections/:id/:pid',                         'user',  '',             'ProductDetailModule'],
  ['products/manager/:pid',                        'staff', 'StaffGuard',   'ProductCrudModule'],
  ['collection/manager',                           'staff', 'StaffGuard',   'ProductCollectionManagerModule'],
  ['options/manager/:oid',                         'staff', 'StaffGuard',   'OptionCrudModule'],

  // Orders and checkout
  ['thanks',                                       'user',  '',             'ThanksPageModule'],
  ['checkout',                                     'user',  'GuardGuard',   'CheckoutPageModule'],
  ['purchases',                                    'user',  'GuardGuard',   'OrdersIndexModule'],
  ['order-detail',                                 'user',  '',             'OrderDetailPageModule'],
  ['users/myaddresses',                            'user',  '',             'ShippingAddressesIndexModule'],
  ['staffDetailOrder',                             'staff', 'StaffGuard',   'OrderDetailModule'],
  ['purchases/manager',                            'staff', 'StaffGuard',   'OrdersManagerModule'],
  ['checkout/manager/discount',                    'staff', 'StaffGuard',   'DiscountCodesIndexModule'],
  ['checkout/manager/discount/:dcid',              'staff', 'StaffGuard',   'DiscountCodesCrudModule'],
  ['checkout/manager/shipping-config',             'staff', 'StaffGuard',   'AddressConfigPageModule'],
  ['checkout/manager/shipping-methods',            'staff', 'StaffGuard',   'ShippingMethodIndexModule'],
  ['checkout/manager/shipping-methods/:smid',      'staff', 'StaffGuard',   'ShippingMethodCrudModule'],
  ['checkout/manager',                             'staff', 'StaffGuard',   'CheckoutSettingsPageModule'],
  ['checkout/manager/:cst',                        'staff', 'StaffGuard',   'CheckoutSettingsPageModule'],
  ['cartItemAnalysis',                             'staff', 'StaffGuard',   'SegmentMemberReportModule'],
  ['lastPurchaseAnalysis',                         'staff', 'StaffGuard',   'SegmentMemberReportModule'],
  ['purchases/report',                             'staff', 'ManagerGuard', 'ReportPurchasesPageModule'],
  ['pos',                                          'staff', 'StaffGuard',   'PosPageModule'],

  // Bookables and bookings
  ['booking-details',                              'user',  '',             'BookingDetailsPageModule'],
  ['groups',                                       'user',  '',             'BookableGroupsIndexModule'],
  ['groups/:gid',                                  'user',  '',             'BookableGroupDetailModule'],
  ['groups/:gid/:bid',                             'user',  '',             'BookableSelectItemModule'],
  ['bookable/select-time',                         'user',  '',             'BookableSelectTimeModule'],
  ['bookables',                                    'user',  '',             'BookablesIndexModule'],
  ['bookables/manager',                            'staff', 'StaffGuard',   'BookablesManagerModule'],
  ['bookables/:bid',                               'user',  '',             'BookableSelectItemModule'],
  ['bookables/:bid/:biid/newbooking',              'user',  'GuardGuard',   'BookingCrudModule'],
  ['bookings',                                     'user',  'GuardGuard',   'BookingsIndexModule'],
  ['bookings/summary',                             'staff', 'StaffGuard',   'BookingsSummaryCalendarPageModule'],
  ['staffDetailBooking',                           'staff', 'StaffGuard',   'BookingDetailModule'],
  ['bookables/manager/:bid',                       'staff', 'StaffGuard',   'BookablesCrudModule'],
  ['bookings/manager',                             'staff', 'StaffGuard',   'BookingsManagerModule'],
  ['bookableGroupsManager',                        'staff', 'StaffGuard',   'BookableCollectionManagerModule'],
  ['bookings/report',                              'staff', 'ManagerGuard', 'ReportBookingsPageModule'],

  // Subscriptions
  ['subscribablegroups',                           'user',  '',             'SubscribableGroupsIndexModule'],
  ['subscribablegroups/manager',                   'staff', 'StaffGuard',   'SubscribableGroupManagerPageModule'],
  ['subscribablegroups/:sgid',                     'user',  '',             'SubscribablesIndexModule'],
  ['subscribables',                                'user',  '',             'SubscribablesIndexModule'],
  ['subscriptions',                                'user',  'GuardGuard',   'SubscriptionsIndexModule'],
  ['subscriptions/subscribe/:id',                  'user',  '',             'SubscribableDetailModule'],
  ['subscriptions/unsubscribe/:id',                'user',  'GuardGuard',   'SubscriptionDetailModule'],
  ['staffDetailSubscription',                      'staff', 'StaffGuard',   'StaffSubscriptionDetailModule'],
  ['subscribables/manager',                        'staff', 'StaffGuard',   'SubscribablesManagerPageModule'],
  ['subscribables/manager/settings',               'staff', 'StaffGuard',   'SubscribableSettingsModule'],
  ['subscribables/manager/:sid',                   'staff', 'StaffGuard',   'SubscribableCrudModule'],
  ['subscriptions/manager',                        'staff', 'StaffGuard',   'SubscriptionsManagerModule'],
  ['subscriptions/subscription-payment-manager',   'staff', 'StaffGuard',   'SubscriptionPaymentManagerPageModule'],
  ['staffDetailSubscriptionPayment',               'staff', 'StaffGuard',   'SubscriptionPaymentDetailModule'],
  ['subscriptions/report',                         'staff', 'ManagerGuard', 'ReportSubscriptionsPageModule'],

  // Content and code pages
  ['contentcontainers',                            'user',  '',             'ContentContainerIndexPageModule'],
  ['content',                                      'user',  '',             'ContentIndexPageModule'],
  ['content/:ccid',                                'user',  '',             'ContentIndexPageModule'],
  ['content/publication/:pid',                     'user',  '',             'ContentIndexPageModule'],
  ['content/publication/:pid/:cid',                'user',  '',             'ContentDetailPageModule'],
  ['content/:ccid/:cid',                           'user',  '',             'ContentDetailPageModule'],
  ['contentdetail/:cid',                           'user',  '',             'ContentDetailPageModule'],
  ['contentManager',                               'staff', 'StaffGuard',   'ContentManagerModule'],
  ['contentManager/:cid',                          'staff', 'StaffGuard',   'ContentCrudModule'],
  ['contentContainerManager',                      'staff', 'StaffGuard',   'ContentContainersManagerModule'],
  ['contentEngagement/:cid',                       'staff', 'StaffGuard',   'SegmentMemberReportModule'],

  // Forms and their records
  ['formcollections',                              'user',  '',             'FormCollectionsIndexModule'],
  ['formcollections/:fcid',                        'user',  '',             'FormsIndexModule'],
  ['forms',                                        'user',  '',             'FormsIndexModule'],
  ['objects',                                      'user',  '',             'FormsIndexModule'],
  ['forms/:fid',                                   'user',  '',             'FormDetailModule'],
  ['objects/:fid',                                 'user',  '',             'FormObjectsIndexPageModule'],
  ['objects/:fid/filter/:filid',                   'user',  '',             'FormObjectsIndexPageModule'],
  ['objects/:fid/:oid',                            'user',  '',             'FormDetailModule'],
  ['myforms',                                      'user',  'GuardGuard',   'FormSubmissionsIndexModule'],
  ['myforms/group/:fsgid',                         'user',  'GuardGuard',   'FormSubmissionsIndexModule'],
  ['myforms/form/:fsfid',                          'user',  'GuardGuard',   'FormSubmissionsIndexModule'],
  ['myforms/form-submission-detail',               'user',  '',             'FormSubmissionDetailPageModule'],
  ['form-review/form-submission-detail',           'user',  '',             'FormSubmissionDetailPageModule'],
  ['form-manager',                                 'staff', 'StaffGuard',   'FormsManagerModule'],
  ['form-manager/settings',                        'staff', 'StaffGuard',   'FormSettingsModule'],
  ['form-manager/:fid',                            'staff', 'StaffGuard',   'FormCrudModule'],
  ['form-collection-manager',                      'staff', 'StaffGuard',   'FormCollectionsManagerModule'],
  ['form-review',                                  'staff', 'StaffGuard',   'FormSubmissionsManagerModule'],
  ['form-review/form-submission-detail-staff',     'staff', 'StaffGuard',   'FormSubmissionDetailStaffPageModule'],

  // Rewards
  ['reward-groups',                                'user',  '',             'CounterGroupsIndexModule'],
  ['reward-groups/:gid',                           'user',  '',             'CounterIndexModule'],
  ['rewards',                                      'user',  '',             'CounterIndexModule'],
  ['rewards/:reward',                              'user',  '',             'CounterDetailModule'],
  ['reward-group-manager',                         'staff', 'StaffGuard',   'CounterCollectionManagerModule'],
  ['rewardprogram/manager',                        'staff', 'StaffGuard',   'CounterManagerModule'],
  ['rewardprogram/manager/:rpid',                  'staff', 'StaffGuard',   'CounterCrudModule'],
  ['rewardActivity/:rpid',                         'staff', 'StaffGuard',   'SegmentMemberReportModule'],

  // Notes and reminders
  ['myreminders',                                  'user',  'GuardGuard',   'RemindersMyPageModule'],
  ['myrecurringnotes',                             'user',  'GuardGuard',   'RemindersMyPageModule'],
  ['myrecurringnotes/:ncid',                       'user',  'GuardGuard',   'RemindersMyPageModule'],
  ['reminder-display',                             'user',  '',             'ReminderDisplayPageModule'],
  ['controls/users/:uid/addreminder',              'user',  'StaffGuard',   'ReminderCrudPageModule'],
  ['addreminder/:uid',                             'user',  'GuardGuard',   'ReminderCrudPageModule'],
  ['addnoterecurring/:uid',                        'user',  'GuardGuard',   'ReminderCrudPageModule'],
  ['addnoterecurring/:uid/:notetemplate',          'user',  'GuardGuard',   'ReminderCrudPageModule'],
  ['addnoterecurring/:uid/:ncid/ncid',             'user',  'GuardGuard',   'ReminderCrudPageModule'],
  ['mynotecollections',                            'user',  '',             'NoteBookIndexModule'],
  ['notecollections',                              'user',  '',             'NoteBookIndexModule'],
  ['mynotecollections/:ncgid',                     'user',  '',             'NoteBookIndexModule'],
  ['notecollections/:ncgid',                       'user',  '',             'NoteBookIndexModule'],
  ['note-collection-groups',                       'user',  '',             'NoteBookCollectionIndexModule'],
  ['mynotes',                                      'user',  'GuardGuard',   'NotesIndexPageModule'],
  ['notes',                                        'user',  'GuardGuard',   'NotesIndexPageModule'],
  ['mynotes/:cid',                                 'user',  'GuardGuard',   'NotesIndexPageModule'],
  ['mynotes/:cid/archived',                        'user',  'GuardGuard',   'NotesIndexPageModule'],
  ['notes/:cid',                                   'user',  'GuardGuard',   'NotesIndexPageModule'],
  ['notes/:cid/archived',                          'user',  'GuardGuard',   'NotesIndexPageModule'],
  ['note/:uid',                                    'user',  'GuardGuard',   'NotesCrudPageModule'],
  ['note/:uid/add',                                'user',  'GuardGuard',   'NotesCrudPageModule'],
  ['note/:uid/add/:cid',                           'user',  'GuardGuard',   'NotesCrudPageModule'],
  ['note/:uid/edit',                               'user',  'GuardGuard',   'NotesCrudPageModule'],
  ['controls/users/:uid/add/note',                 'user',  'StaffGuard',   'NotesCrudPageModule'],
  ['controls/users/:uid/edit/note',                'user',  'StaffGuard',   'NotesCrudPageModule'],
  ['note-collection-groups-staff',                 'user',  '',             'NoteBookCollectionIndexModule'],
  ['note-collection-manager',                      'staff', 'StaffGuard',   'NoteBooksManagerModule'],
  ['note-collection-manager/:ncid',                'staff', 'StaffGuard',   'NoteBooksCrudModule'],
  ['note-collection-group-manager',                'staff', 'StaffGuard',   'NoteBookCollectionManagerModule'],

  // Messages
  ['notifications',                                'user',  '',             'NotificationsIndexModule'],
  ['notifications/manager',                        'staff', 'StaffGuard',   'NotificationsManagerModule'],
  ['notifications/:nid',                           'user',  '',             'NotificationDetailModule'],
  ['notifications/send/:nid',                      'staff', 'StaffGuard',   'NotificationCrudModule'],
  ['supportStaffResponder',                        'staff', 'StaffGuard',   'ChatResponderModule'],
  ['supportStaffIndex',                            'staff', 'StaffGuard',   'ChatManagerModule'],

  // Groups of people
  ['mygroupcollections',                           'user',  '',             'SegmentCollectionsIndexModule'],
  ['mygroups',                                     'user',  '',             'SegmentIndexModule'],
  ['mygroups/:cid',                                'user',  '',             'SegmentIndexModule'],
  ['group/:gid',                                   'user',  '',             'SegmentDetailModule'],
  ['userShowGroups',                               'user',  '',             'SegmentIndexModule'],
  ['usergroups/manager',                           'staff', 'StaffGuard',   'SegmentManagerModule'],
  ['usergroups/manager/:ugid',                     'staff', 'StaffGuard',   'SegmentCrudModule'],
  ['user-group-collection-manager',                'staff', 'StaffGuard',   'SegmentCollectionManagerPageModule'],
  ['usergroups/manager/members/:gid',              'staff', 'StaffGuard',   'SegmentMemberReportModule'],
  ['user-group-collection-manager/members/:ugcid', 'staff', 'StaffGuard',   'SegmentMemberReportModule'],
  ['timeInactiveAnalysis',                         'staff', 'StaffGuard',   'SegmentMemberReportModule'],
  ['segment-viewer',                               '',      'StaffGuard',   'SegmentViewerPageModule'],

  // Sequences
  ['sequences',                                    'user',  '',             'SequencesIndexModule'],
  ['sequences/:tid',                               'user',  '',             'SequenceDetailModule'],
  ['mysequencecompletions',                        'user',  'GuardGuard',   'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/:scid',                  'user',  '',             'SequenceCompletionDetailModule'],
  ['mysequencecompletions/sequence/:scsid',        'user',  'GuardGuard',   'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/group/:scsgid',          'user',  'GuardGuard',   'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/notecollection/:ncid',   'user',  'GuardGuard',   'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/note/:nid',              'user',  'GuardGuard',   'SequenceCompletionsIndexModule'],
  ['sequencegroups',                               'user',  '',             'SequenceGroupsIndexModule'],
  ['sequencegroups/:sgid',                         'user',  '',             'SequencesIndexModule'],
  ['timer-manager',                                'staff', 'StaffGuard',   'SequencesManagerModule'],
  ['timer-manager/:tid',                           'staff', 'StaffGuard',   'SequenceCrudModule'],
  ['timer-group-manager',                          'staff', 'StaffGuard',   'SequenceGroupManagerModule'],

  // Shared records
  ['relator/assignments',                          'user',  '',             'RelatorAssignmentsPageModule'],
  ['relators',                                     'user',  '',             'RelatorsIndexPageModule'],
  ['relators/manager',                             'staff', 'StaffGuard',   'RelatorManagerPageModule'],
  ['relators/:rid',                                'user',  '',             'RelatorsDetailPageModule'],
  ['relators/:rid/:riid',                          'user',  '',             'RelatorImplementationPageModule'],
  ['relators/:rid/:riid/:fid/:oid',                'user',  '',             'RelatorImplementationObjectPageModule'],
  ['relator/:rid',                                 'staff', 'StaffGuard',   'RelatorCrudPageModule'],

  // Rooms and engagement
  ['engagement-index',                             'user',  '',             'EngagementHistoryPageModule'],
  ['interaction-index',                            'user',  '',             'InteractionIndexPageModule'],
  ['interactor/manager',                           'staff', 'StaffGuard',   'InteractorManagerPageModule'],
  ['interactor/:itid',                             'user',  '',             'InteractorDetailPageModule'],
  ['interactor/manager/:iid',                      'staff', 'StaffGuard',   'InteractorCrudPageModule'],
  ['interactor/:itid/:itnid',                      'user',  '',             'SharedInteractorPageModule'],
  ['engager/manager',                              'staff', 'StaffGuard',   'EngagersManagerPageModule'],
  ['engager/manager/:eid',                         'staff', 'StaffGuard',   'EngagerCrudPageModule'],

  // Users
  ['controls/users',                               'staff', 'StaffGuard',   'UsersManagerModule'],
  ['controls/users/import',                        'staff', 'StaffGuard',   'UserImporterModule'],
  ['controls/users/:uid',                          'staff', 'StaffGuard',   'UserDetailModule'],
  ['controls/users/:uid/reward-logs/:rpid',        'staff', 'StaffGuard',   'UserStaffDetailRewardLogsPageModule'],
  ['controls/users/:uid/segment',                  '',      'StaffGuard',   'UserSegmentPageModule'],
  ['controls/users/:uid/detail',                   '',      'StaffGuard',   'UserDetailPageModule'],
  ['controls/users/:uid/orders',                   '',      'StaffGuard',   'UserOrdersPageModule'],
  ['controls/users/:uid/bookings',                 '',      'StaffGuard',   'UserBookingsPageModule'],
  ['controls/users/:uid/subscriptions',            '',      'StaffGuard',   'UserSubscriptionsPageModule'],
  ['controls/users/:uid/forms',                    '',      'StaffGuard',   'UserFormsPageModule'],
  ['controls/users/:uid/counters',                 '',      'StaffGuard',   'UserCountersPageModule'],
  ['controls/users/:uid/engagement',               '',      'StaffGuard',   'UserEngagementPageModule'],
  ['controls/users/:uid/notes',                    '',      'StaffGuard',   'UserNotesPageModule'],
  ['controls/users/:uid/completions',              '',      'StaffGuard',   'UserCompletionsPageModule'],
  ['controls/users/:uid/page',                     '',      'StaffGuard',   'UserPagesPageModule'],
  ['controls/users/:uid/automations',              '',      'StaffGuard',   'UserAutomationsPageModule'],
  ['controls/users/:uid/records',                  '',      'StaffGuard',   'UserRecordsPageModule'],
  ['controls/users/:uid/tasks',                    '',      'StaffGuard',   'UserTaskPageModule'],
  ['controls/crm',                                 'staff', 'StaffGuard',   'TasksManagerModule'],

  // Reports
  ['csv-data-exporter',                            'staff', '',             'CsvDataExporterPageModule'],
  ['reports/forms',                                'staff', 'StaffGuard',   'ReportFormsPageModule'],
  ['reports/users',                                'staff', 'StaffGuard',   'ReportUsersPageModule'],

  // Theme and navigation
  ['pages/header-elements',                        'staff', 'StaffGuard',   'HeaderManagerModule'],
  ['pages/manager',                                'staff', 'StaffGuard',   'KalmoraPagesPageModule'],
  ['pages/:pid',                                   'user',  '',             'PagePageModule'],
  ['pages/manager/screenshots',                    'staff', 'StaffGuard',   'StaffNavigationManagerModule'],
  ['pages/manager/staff',                          '',      'StaffGuard',   'StaffNavigationManagerModule'],
  ['pages/:pid/:cs',                               'user',  '',             'PagePageModule'],
  ['profileSettingsManager',                       'staff', 'StaffGuard',   'ProfileManagerModule'],
  ['theme/manager',                                'staff', 'StaffGuard',   'ThemeVariablesManagerModule'],
  ['mediaUploader',                                'staff', 'StaffGuard',   'MediaManagerModule'],
  ['pages-manager',                                'staff', 'StaffGuard',   'PagesManagerPageModule'],
  ['pages-manager/:pid',                           'staff', 'StaffGuard',   'CodeEditorModule'],

  // Business set-up
  ['controls/autoprocess-manager',                 'staff', 'StaffGuard',   'AutoprocessManagerModule'],
  ['controls/autoprocess-manager/add',             'staff', 'StaffGuard',   'AutoprocessCrudPageModule'],
  ['controls/autoprocess-manager/:apid',           'staff', 'StaffGuard',   'AutoprocessCrudPageModule'],
  ['controls/integrations/embedding',              'staff', 'StaffGuard',   'EmbeddingManagerModule'],
  ['controls/applink-manager',                     'staff', 'StaffGuard',   'ApplinkManagerModule'],
  ['location/manager',                             'staff', 'StaffGuard',   'LocationsManagerPageModule'],
  ['location/manager/:lid',                        'staff', 'StaffGuard',   'LocationCrudModule'],
  ['setupStripe',                                  'staff', 'StaffGuard',   'SetupStripePageModule'],
  ['setupAnalytics',                               'staff', 'StaffGuard',   'SetupAnalyticsPageModule'],
  ['setupEmail',                                   'staff', 'StaffGuard',   'SetupSendgridModule'],
  ['setupTwilio',                                  'staff', 'StaffGuard',   'SetupTwilioPageModule'],
  ['setupOpenai',                                  'staff', 'StaffGuard',   'SetupOpenaiPageModule'],
  ['controls/integrations/webhooks',               'staff', 'StaffGuard',   'WebhooksManagerModule'],
  ['controls/integrations/webhooks/:whid',         'staff', 'StaffGuard',   'WebhookCrudModule'],
  ['trackedChanges',                               'staff', 'StaffGuard',   'TrackedChangesIndexPageModule'],
  ['trackedChanges/:id',                           'staff', 'StaffGuard',   'TrackedChangesDetailPageModule'],
  ['buildcustomization/manager',                   'staff', 'StaffGuard',   'BuildCustomizationManagerPageModule'],
  ['buildcustomization/manager/:bcid',             'staff', 'StaffGuard',   'BuildCustomizationCrudPageModule'],

  // The maker's platform
  ['controls/import-assets',                       'staff', 'StaffGuard',   'AssetManagerModule'],
  ['controls/import-packages',                     'staff', 'StaffGuard',   'PackageManagerModule'],
  ['controls/import-assets/:id',                   'staff', 'StaffGuard',   'AssetCrudModule'],
  ['controls/import-packages/:id',                 'staff', 'StaffGuard',   'PackageCrudModule'],
  ['lessons/manager',                              'staff', 'StaffGuard',   'LessonsIndexModule'],
  ['lessons/manager/:tags',                        'staff', 'StaffGuard',   'LessonsIndexModule'],
  ['video',                                        'staff', 'StaffGuard',   'LessonDetailModule'],
  ['releases',                                     'staff', 'StaffGuard',   'ReleasesIndexModule'],
  ['releases/detail',                              'staff', 'StaffGuard',   'ReleaseDetailModule'],
  ['staffSupport',                                 'staff', 'StaffGuard',   'KalmoraSupportPageModule'],
  ['wizard',                                       'staff', 'StaffGuard',   'WizardPageModule'],
  ['announcements',                                'staff', 'StaffGuard',   'AnnouncementsPageModule'],
  ['announcements/detail',                         'staff', 'StaffGuard',   'AnnouncementsDetailPageModule'],
  ['invoices/manager',                             'staff', 'StaffGuard',   'InvoicesIndexPageModule'],
  ['controls/iframer',                             '',      'StaffGuard',   'IframerPageModule'],

  // Staff dashboard
  ['controls',                                     'staff', 'StaffGuard',   'ControlsModule'],
  ['controls/:control',                            'staff', 'StaffGuard',   'SubcontrolsModule'],
] as const satisfies readonly (readonly [path: string, statusbarType: StatusbarType, guard: RouteGuard, page: string])[];

/**
 * The union of the module names in the fourth column, read from the rows themselves so that the
 * table stays the one place to add a page. The satisfies clause checks that column only as a
 * string. A misspelt name there therefore raises no error in the table but becomes a new member of
 * this union, and shows only where other code has to match it. A name used by several rows, such
 * as SegmentMemberReportModule, counts once.
 */
export type PageModule = (typeof rows)[number][3];

/**
 * The literal paths of the first column, with parameters as they are written: 'products/:pid' is a
 * member, 'products/42' is not. This works because the rows are declared as const. Without that
 * the column would widen to string, and the two address types built on it could no longer tell one
 * address from another. The redirects are added later in routeTable, so the empty path and the
 * patterns of bare parameters do not belong to it.
 */
type Path = (typeof rows)[number][0];
/**
 * A path with the slash that links carry in front, worked out for each member of the union: 'home'
 * gives '/home' and 'products/:pid' gives '/products/:pid'. Code that needs a real address must
 * still replace the parameters, and the result is then an ordinary string that this type no longer
 * covers. The bare '/' is not a member, since only a redirect answers it.
 */
export type PageAddress = `/${Path}`;
/** With an id behind it, it is the address of another page, as "/products" is. */
export type ListAddress = {
  /**
   * Keeps the paths whose single parameter is their last segment, and drops the parameter. List
   * takes what stands before the first '/:' and Gap all that follows. 'products/:pid' splits into
   * 'products' and 'pid' and gives '/products'. 'collections/:id/:pid' leaves the Gap 'id/:pid',
   * and 'controls/users/:uid/orders' leaves 'uid/orders'; both hold a slash and become never. A
   * path without a parameter, such as 'home', does not match at all. Reading the mapped type at
   * every Path makes one union, from which never vanishes. The result need not be a page:
   * 'addreminder/:uid' gives '/addreminder', which has no row.
   */
  [P in Path]: P extends `${infer List}/:${infer Gap}` ? (Gap extends `${string}/${string}` ? never : `/${List}`) : never;
}[Path];

/**
 * A row of the table with names in place of positions. An entry of this kind must not get a
 * redirectTo key, not even an undefined one, because leadsSomewhere tells pages from redirects by
 * the mere presence of that key.
 */
interface PageRoute {
  /**
   * Written without a leading slash, unlike PageAddress and redirectTo, because entryAt takes that
   * slash off the address before it compares. Slashes part the segments, and a segment that begins
   * with a colon is a parameter. 'collections/:id' therefore takes 'collections/5', but neither
   * 'collections' nor 'collections/5/9', which have rows of their own.
   */
  path: string;
  /**
   * Chosen apart from the guard, so neither can be derived from the other:
   * 'controls/users/:uid/addreminder' asks for StaffGuard and yet has the type 'user'. The empty
   * string is a value with a meaning here, not a gap to be filled with a default.
   * 'controls/users/:uid/orders' has it, while 'controls/users/:uid' is 'staff'.
   */
  statusbarType: StatusbarType;
  /**
   * The table is flat, so a longer address takes nothing over from a shorter one:
   * 'products/manager' and 'products/manager/:pid' each name StaffGuard for themselves. A new row
   * below a guarded address needs its own guard, because the empty string lets anybody in.
   * Matching does not look at this field. entryAt finds a guarded page for every caller, and
   * leaves it to the caller to act on the guard.
   */
  guard: RouteGuard;
  /**
   * Not a key to the route, since several addresses may open the same module: 'products' and
   * 'collections/:id' both name ProductsIndexModule. Looking up a row by its page can therefore
   * find more than one. The type admits only names that occur in the table.
   */
  page: PageModule;
}

/** Only whole addresses are redirected: a parameter stands for exactly one segment. */
interface Redirect {
  /**
   * Either empty, for the start address, or made of parameters alone, for addresses that no page
   * claimed. leadsSomewhere relies on this difference: it accepts a redirect with an empty path
   * and refuses all others. A new redirect from an old address to a living page would have a path
   * of its own, so links to it would count as leading nowhere until that check is changed too.
   */
  path: string;
  /**
   * The target with its leading slash, ready to be used as an address, whereas path has none.
   * entryAt does not follow it: for an unknown address the caller gets the redirect itself and not
   * the entry of '/home'. The key also serves as the mark of a redirect, so renaming it means
   * changing the test in leadsSomewhere as well.
   */
  redirectTo: string;
}

/**
 * Turns the tuples into objects, one for one and in the same order. The order must survive, since
 * routeTable spreads this list and entryAt takes the first match. The declared type also widens
 * each literal path to string, so whoever needs the exact addresses has to use PageAddress. The
 * redirects are left out, which lets code that goes through the pages read guard and page on each
 * element without a check.
 */
export const pageRoutes: readonly PageRoute[] = rows.map(([path, statusbarType, guard, page]) => ({ path, statusbarType, guard, page }));

/**
 * The two kinds share only path. Before reading page, guard or statusbarType, test for the
 * redirectTo key, which narrows the union to one side.
 */
export type RouteEntry = PageRoute | Redirect;

/** Every address of the app, in the order in which they are tried. */
export const routeTable: readonly RouteEntry[] = [
  { path: '', redirectTo: '/home' },
  ...pageRoutes,
  ...[':a', ':a/:b', ':a/:b/:c'].map((path) => ({ path, redirectTo: '/home' })),
];

/** The first entry that matches the whole address, as the router takes it. */
export function entryAt(address: string): RouteEntry | undefined {
  // Reduces an address to the segments that are compared. The query and the fragment go first,
  // then at most one slash at each end, so '/products/42/?tab=1#top' becomes 'products/42' and
  // then the two segments 'products' and '42'. The query has to go before the slashes, or the
  // slash in front of the question mark would not be at the end and would leave an empty third
  // segment. Slashes inside are kept, so 'a//b' has an empty segment in the middle. Both '' and
  // '/' give one empty segment, never an empty list.
  const segments = address
    .split(/[?#]/)[0]
    .replace(/^\/|\/$/g, '')
    .split('/');
  // Goes through the table from the top, so the order of the rows decides between patterns that
  // both fit. '/products/manager' fits 'products/manager' and also 'products/:pid'; the first
  // stands higher and opens ProductManagerModule. With the two rows swapped it would open
  // ProductDetailModule with 'manager' as its id. '/products/42' passes over the literal row and
  // reaches the parameter. The redirects made of parameters come last, as they would otherwise
  // swallow pages of one to three segments. An unknown address of four or more segments fits none
  // of them, and the result is undefined.
  return routeTable.find(({ path }) => {
    // The empty path of the first entry splits into one empty part, not into none. That is what
    // lets it meet the single empty segment of '/', so the start address needs no special case.
    const parts = path.split('/');
    // The lengths are compared first because every looks only at the parts of the pattern. Without
    // that, 'products' would also accept '/products/42/more' as a mere beginning. A literal part
    // must be equal to the letter, capitals included. A parameter takes any segment that is not
    // empty: 'collections/:id/:pid' fits '/collections/5/9' but not '/collections//9', whose
    // middle segment is an empty string and counts as false. Such an address fits ':a/:b/:c' no
    // better, for the same reason, and ends as undefined.
    return parts.length === segments.length && parts.every((part, i) => part === segments[i] || (part.startsWith(':') && segments[i]));
  });
}

/** Words that some links know besides: those of tabs, and of what follows a purchase or a form. */
const words = ['toggle-lh-menu', 'toggle-rh-menu', 'cart', 'none'];

/** Whether a link that staff typed can lead anywhere, in the app or outside. What a template makes of it shows only later. */
export function leadsSomewhere(link: string): boolean {
  // The words must be the whole link: 'cart' passes here, while '/cart' goes on to the table,
  // where only the redirect for one segment fits it, and is refused. An opening '{{' or '${'
  // anywhere in the link is enough to accept it. This has to come before the lookup, because a
  // link such as '/{{page}}' is a single unknown segment to entryAt and would be refused, although
  // it may become a good address once it is filled in.
  if (words.includes(link) || /\{\{|\$\{/.test(link)) return true;
  // The answer for an outside link is settled here, by whether outsideAddress gives anything for
  // it. It returns in both cases, so an outside link that yields nothing is refused and does not
  // go on to be compared with the paths of the app.
  if (isOutside(link)) return !!outsideAddress(link);
  // A link that is only a fragment is kept from the lookup. entryAt cuts everything from the '#'
  // on, so '#top' would shrink to the empty address, meet the first entry and be accepted as a
  // link to the start. A fragment behind a path does no harm: '/products#top' is looked up as
  // 'products'. The leading slash makes no difference either, so 'products' and '/products' find
  // the same row. After this line entry is an entry, undefined, or false for the fragment.
  const entry = !link.startsWith('#') && entryAt(link);
  // The first test removes false and undefined, so that the in operator gets an object. A page
  // always counts: '/home' is true. Of the redirects only the one with the empty path counts,
  // since '/' is a proper way to the start. '/nowhere' finds the entry ':a', whose path is not
  // empty, and is false, although the router would still show the home page for it. The guard is
  // not considered: '/purchases/report' leads somewhere even for a visitor who may not enter.
  return !!entry && (!('redirectTo' in entry) || !entry.path);
}
