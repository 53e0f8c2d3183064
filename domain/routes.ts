/** How a phone colours its status bar on a page. Without a type it keeps the look it had. */
export type StatusbarType = 'staff' | 'user' | 'sign' | '';

/** Who may enter: anybody, whoever has an account, staff, or managers and directors. */
export type RouteGuard = '' | 'member' | 'staff' | 'manager';

// The first row that matches the whole address wins, so a literal path stands above a parameter that would match it too.
// prettier-ignore
const rows = [
  // path                                          status   guard      page module
  // Start and account
  ['home',                                         'user',  '',        'BlankPageModule'],
  ['sign',                                         'sign',  '',        'SigninPageModule'],
  ['signin',                                       'sign',  '',        'SigninPageModule'],
  ['signup',                                       'sign',  '',        'SigninPageModule'],
  ['location',                                     'user',  '',        'DetailsLocationPageModule'],
  ['profile',                                      'user',  'member',  'ProfileModule'],
  ['profile/verify',                               'user',  '',        'UserVerificationModule'],
  ['mymedia',                                      'user',  'member',  'MediaIndexModule'],
  ['support',                                      'user',  'member',  'SupportModule'],

  // Shop
  ['collections',                                  'user',  '',        'ProductCollectionsIndexModule'],
  ['collections/:id',                              'user',  '',        'ProductsIndexModule'],
  ['products',                                     'user',  '',        'ProductsIndexModule'],
  ['products/manager',                             'staff', 'staff',   'ProductManagerModule'],
  ['products/:pid',                                'user',  '',        'ProductDetailModule'],
  ['collections/:id/:pid',                         'user',  '',        'ProductDetailModule'],
  ['products/manager/:pid',                        'staff', 'staff',   'ProductCrudModule'],
  ['collection/manager',                           'staff', 'staff',   'ProductCollectionManagerModule'],
  ['options/manager/:oid',                         'staff', 'staff',   'OptionCrudModule'],

  // Orders and checkout
  ['thanks',                                       'user',  '',        'ThanksPageModule'],
  ['checkout',                                     'user',  'member',  'CheckoutPageModule'],
  ['purchases',                                    'user',  'member',  'OrdersIndexModule'],
  ['order-detail',                                 'user',  '',        'OrderDetailPageModule'],
  ['users/myaddresses',                            'user',  '',        'ShippingAddressesIndexModule'],
  ['staffDetailOrder',                             'staff', 'staff',   'OrderDetailModule'],
  ['purchases/manager',                            'staff', 'staff',   'OrdersManagerModule'],
  ['checkout/manager/discount',                    'staff', 'staff',   'DiscountCodesIndexModule'],
  ['checkout/manager/discount/:dcid',              'staff', 'staff',   'DiscountCodesCrudModule'],
  ['checkout/manager/shipping-config',             'staff', 'staff',   'AddressConfigPageModule'],
  ['checkout/manager/shipping-methods',            'staff', 'staff',   'ShippingMethodIndexModule'],
  ['checkout/manager/shipping-methods/:smid',      'staff', 'staff',   'ShippingMethodCrudModule'],
  ['checkout/manager',                             'staff', 'staff',   'CheckoutSettingsPageModule'],
  ['checkout/manager/:cst',                        'staff', 'staff',   'CheckoutSettingsPageModule'],
  ['cartItemAnalysis',                             'staff', 'staff',   'SegmentMemberReportModule'],
  ['lastPurchaseAnalysis',                         'staff', 'staff',   'SegmentMemberReportModule'],
  ['purchases/report',                             'staff', 'manager', 'ReportPurchasesPageModule'],
  ['pos',                                          'staff', 'staff',   'PosPageModule'],

  // Bookables and bookings
  ['booking-details',                              'user',  '',        'BookingDetailsPageModule'],
  ['groups',                                       'user',  '',        'BookableGroupsIndexModule'],
  ['groups/:gid',                                  'user',  '',        'BookableGroupDetailModule'],
  ['groups/:gid/:bid',                             'user',  '',        'BookableSelectItemModule'],
  ['bookable/select-time',                         'user',  '',        'BookableSelectTimeModule'],
  ['bookables',                                    'user',  '',        'BookablesIndexModule'],
  ['bookables/manager',                            'staff', 'staff',   'BookablesManagerModule'],
  ['bookables/:bid',                               'user',  '',        'BookableSelectItemModule'],
  ['bookables/:bid/:biid/newbooking',              'user',  'member',  'BookingCrudModule'],
  ['bookings',                                     'user',  'member',  'BookingsIndexModule'],
  ['bookings/summary',                             'staff', 'staff',   'BookingsSummaryCalendarPageModule'],
  ['staffDetailBooking',                           'staff', 'staff',   'BookingDetailModule'],
  ['bookables/manager/:bid',                       'staff', 'staff',   'BookablesCrudModule'],
  ['bookings/manager',                             'staff', 'staff',   'BookingsManagerModule'],
  ['bookableGroupsManager',                        'staff', 'staff',   'BookableCollectionManagerModule'],
  ['bookings/report',                              'staff', 'manager', 'ReportBookingsPageModule'],

  // Subscriptions
  ['subscribablegroups',                           'user',  '',        'SubscribableGroupsIndexModule'],
  ['subscribablegroups/manager',                   'staff', 'staff',   'SubscribableGroupManagerPageModule'],
  ['subscribablegroups/:sgid',                     'user',  '',        'SubscribablesIndexModule'],
  ['subscribables',                                'user',  '',        'SubscribablesIndexModule'],
  ['subscriptions',                                'user',  'member',  'SubscriptionsIndexModule'],
  ['subscriptions/subscribe/:id',                  'user',  '',        'SubscribableDetailModule'],
  ['subscriptions/unsubscribe/:id',                'user',  'member',  'SubscriptionDetailModule'],
  ['staffDetailSubscription',                      'staff', 'staff',   'SubscriptionDetailModule'],
  ['subscribables/manager',                        'staff', 'staff',   'SubscribablesManagerPageModule'],
  ['subscribables/manager/settings',               'staff', 'staff',   'SubscribableSettingsModule'],
  ['subscribables/manager/:sid',                   'staff', 'staff',   'SubscribableCrudModule'],
  ['subscriptions/manager',                        'staff', 'staff',   'SubscriptionsManagerModule'],
  ['subscriptions/subscription-payment-manager',   'staff', 'staff',   'SubscriptionPaymentManagerPageModule'],
  ['staffDetailSubscriptionPayment',               'staff', 'staff',   'SubscriptionPaymentDetailModule'],
  ['subscriptions/report',                         'staff', 'manager', 'ReportSubscriptionsPageModule'],

  // Content and code pages
  ['contentcontainers',                            'user',  '',        'ContentContainerIndexPageModule'],
  ['content',                                      'user',  '',        'ContentIndexPageModule'],
  ['content/:ccid',                                'user',  '',        'ContentIndexPageModule'],
  ['content/publication/:pid/:cid',                'user',  '',        'ContentDetailPageModule'],
  ['content/:ccid/:cid',                           'user',  '',        'ContentDetailPageModule'],
  ['contentdetail/:cid',                           'user',  '',        'ContentDetailPageModule'],
  ['contentManager',                               'staff', 'staff',   'ContentManagerModule'],
  ['contentManager/:cid',                          'staff', 'staff',   'ContentCrudModule'],
  ['contentContainerManager',                      'staff', 'staff',   'ContentContainersManagerModule'],
  ['contentEngagement/:cid',                       'staff', 'staff',   'SegmentMemberReportModule'],

  // Forms and their records
  ['formcollections',                              'user',  '',        'FormCollectionsIndexModule'],
  ['formcollections/:fcid',                        'user',  '',        'FormsIndexModule'],
  ['forms',                                        'user',  '',        'FormsIndexModule'],
  ['objects',                                      'user',  '',        'FormsIndexModule'],
  ['forms/:fid',                                   'user',  '',        'FormDetailModule'],
  ['objects/:fid',                                 'user',  '',        'FormObjectsIndexPageModule'],
  ['objects/:fid/filter/:filid',                   'user',  '',        'FormObjectsIndexPageModule'],
  ['objects/:fid/:oid',                            'user',  '',        'FormDetailModule'],
  ['myforms',                                      'user',  'member',  'FormSubmissionsIndexModule'],
  ['myforms/group/:fsgid',                         'user',  'member',  'FormSubmissionsIndexModule'],
  ['myforms/form/:fsfid',                          'user',  'member',  'FormSubmissionsIndexModule'],
  ['myforms/form-submission-detail',               'user',  '',        'FormSubmissionDetailPageModule'],
  ['form-review/form-submission-detail',           'user',  '',        'FormSubmissionDetailPageModule'],
  ['form-manager',                                 'staff', 'staff',   'FormsManagerModule'],
  ['form-manager/settings',                        'staff', 'staff',   'FormSettingsModule'],
  ['form-manager/:fid',                            'staff', 'staff',   'FormCrudModule'],
  ['form-collection-manager',                      'staff', 'staff',   'FormCollectionsManagerModule'],
  ['form-review',                                  'staff', 'staff',   'FormSubmissionsManagerModule'],
  ['form-review/form-submission-detail-staff',     'staff', 'staff',   'FormSubmissionDetailPageModule'],

  // Rewards
  ['reward-groups',                                'user',  '',        'CounterGroupsIndexModule'],
  ['reward-groups/:gid',                           'user',  '',        'CounterIndexModule'],
  ['rewards',                                      'user',  '',        'CounterIndexModule'],
  ['rewards/:reward',                              'user',  '',        'CounterDetailModule'],
  ['reward-group-manager',                         'staff', 'staff',   'CounterCollectionManagerModule'],
  ['rewardprogram/manager',                        'staff', 'staff',   'CounterManagerModule'],
  ['rewardprogram/manager/:rpid',                  'staff', 'staff',   'CounterCrudModule'],
  ['rewardActivity/:rpid',                         'staff', 'staff',   'SegmentMemberReportModule'],

  // Notes and reminders
  ['myreminders',                                  'user',  'member',  'RemindersMyPageModule'],
  ['myrecurringnotes',                             'user',  'member',  'RemindersMyPageModule'],
  ['myrecurringnotes/:ncid',                       'user',  'member',  'RemindersMyPageModule'],
  ['reminder-display',                             'user',  '',        'ReminderDisplayPageModule'],
  ['controls/users/:uid/addreminder',              'user',  'staff',   'ReminderCrudPageModule'],
  ['addreminder/:uid',                             'user',  '',        'ReminderCrudPageModule'],
  ['addnoterecurring/:uid',                        'user',  '',        'ReminderCrudPageModule'],
  ['addnoterecurring/:uid/:notetemplate',          'user',  '',        'ReminderCrudPageModule'],
  ['addnoterecurring/:uid/:ncid/ncid',             'user',  '',        'ReminderCrudPageModule'],
  ['mynotecollections',                            'user',  '',        'NoteBookIndexModule'],
  ['notecollections',                              'user',  '',        'NoteBookIndexModule'],
  ['mynotecollections/:ncgid',                     'user',  '',        'NoteBookIndexModule'],
  ['notecollections/:ncgid',                       'user',  '',        'NoteBookIndexModule'],
  ['note-collection-groups',                       'user',  '',        'NoteBookCollectionIndexModule'],
  ['mynotes',                                      'user',  '',        'NotesIndexPageModule'],
  ['notes',                                        'user',  'member',  'NotesIndexPageModule'],
  ['mynotes/:cid',                                 'user',  '',        'NotesIndexPageModule'],
  ['mynotes/:cid/archived',                        'user',  '',        'NotesIndexPageModule'],
  ['notes/:cid',                                   'user',  '',        'NotesIndexPageModule'],
  ['notes/:cid/archived',                          'user',  '',        'NotesIndexPageModule'],
  ['note/:uid',                                    'user',  'member',  'NotesCrudPageModule'],
  ['note/:uid/add/:cid',                           'user',  'member',  'NotesCrudPageModule'],
  ['note/:uid/edit',                               'user',  'member',  'NotesCrudPageModule'],
  ['controls/users/:uid/add/note',                 'user',  'staff',   'NotesCrudPageModule'],
  ['controls/users/:uid/edit/note',                'user',  'staff',   'NotesCrudPageModule'],
  ['note-collection-groups-staff',                 'user',  '',        'NoteBookCollectionIndexModule'],
  ['note-collection-manager',                      'staff', 'staff',   'NoteBooksManagerModule'],
  ['note-collection-manager/:ncid',                'staff', 'staff',   'NoteBooksCrudModule'],
  ['note-collection-group-manager',                'staff', 'staff',   'NoteBookCollectionManagerModule'],

  // Messages
  ['notifications',                                'user',  '',        'NotificationsIndexModule'],
  ['notifications/manager',                        'staff', 'staff',   'NotificationsManagerModule'],
  ['notifications/:nid',                           'user',  '',        'NotificationDetailModule'],
  ['notifications/send/:nid',                      'staff', 'staff',   'NotificationCrudModule'],
  ['supportStaffResponder',                        'staff', 'staff',   'ChatResponderModule'],
  ['supportStaffIndex',                            'staff', 'staff',   'ChatManagerModule'],

  // Groups of people
  ['mygroupcollections',                           'user',  '',        'SegmentCollectionsIndexModule'],
  ['mygroups',                                     'user',  '',        'SegmentIndexModule'],
  ['mygroups/:cid',                                'user',  '',        'SegmentIndexModule'],
  ['group/:gid',                                   'user',  '',        'SegmentDetailModule'],
  ['userShowGroups',                               'user',  '',        'SegmentIndexModule'],
  ['usergroups/manager',                           'staff', 'staff',   'SegmentManagerModule'],
  ['usergroups/manager/:ugid',                     'staff', 'staff',   'SegmentCrudModule'],
  ['user-group-collection-manager',                'staff', 'staff',   'SegmentCollectionManagerPageModule'],
  ['usergroups/manager/members/:gid',              'staff', 'staff',   'SegmentMemberReportModule'],
  ['user-group-collection-manager/members/:ugcid', 'staff', 'staff',   'SegmentMemberReportModule'],
  ['timeInactiveAnalysis',                         'staff', 'staff',   'SegmentMemberReportModule'],
  ['segment-viewer',                               '',      'staff',   'SegmentViewerPageModule'],

  // Sequences
  ['sequences',                                    'user',  '',        'SequencesIndexModule'],
  ['sequences/:tid',                               'user',  '',        'SequenceDetailModule'],
  ['mysequencecompletions',                        'user',  'member',  'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/:scid',                  'user',  '',        'SequenceCompletionDetailModule'],
  ['mysequencecompletions/sequence/:scsid',        'user',  'member',  'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/group/:scsgid',          'user',  'member',  'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/notecollection/:ncid',   'user',  'member',  'SequenceCompletionsIndexModule'],
  ['mysequencecompletions/note/:nid',              'user',  'member',  'SequenceCompletionsIndexModule'],
  ['sequencegroups',                               'user',  '',        'SequenceGroupsIndexModule'],
  ['sequencegroups/:sgid',                         'user',  '',        'SequencesIndexModule'],
  ['timer-manager',                                'staff', 'staff',   'SequencesManagerModule'],
  ['timer-manager/:tid',                           'staff', 'staff',   'SequenceCrudModule'],
  ['timer-group-manager',                          'staff', 'staff',   'SequenceGroupManagerModule'],

  // Shared records
  ['relator/assignments',                          'user',  '',        'RelatorAssignmentsPageModule'],
  ['relators',                                     'user',  '',        'RelatorsIndexPageModule'],
  ['relators/manager',                             'staff', 'staff',   'RelatorManagerPageModule'],
  ['relators/:rid',                                'user',  '',        'RelatorsDetailPageModule'],
  ['relators/:rid/:riid',                          'user',  '',        'RelatorImplementationPageModule'],
  ['relators/:rid/:riid/:fid/:oid',                'user',  '',        'RelatorImplementationObjectPageModule'],
  ['relator/:rid',                                 'staff', 'staff',   'RelatorCrudPageModule'],

  // Rooms and engagement
  ['engagement-index',                             'user',  '',        'EngagementHistoryPageModule'],
  ['interaction-index',                            'user',  '',        'InteractionIndexPageModule'],
  ['interactor/manager',                           'staff', 'staff',   'InteractorManagerPageModule'],
  ['interactor/:itid',                             'user',  '',        'InteractorDetailPageModule'],
  ['interactor/manager/:iid',                      'staff', 'staff',   'InteractorCrudPageModule'],
  ['interactor/:itid/:itnid',                      'user',  '',        'SharedInteractorPageModule'],
  ['engager/manager',                              'staff', 'staff',   'EngagersManagerPageModule'],
  ['engager/manager/:eid',                         'staff', 'staff',   'EngagerCrudPageModule'],

  // Users
  ['controls/users',                               'staff', 'staff',   'UsersManagerModule'],
  ['controls/users/import',                        'staff', 'staff',   'UserImporterModule'],
  ['controls/users/:uid',                          'staff', 'staff',   'UserDetailModule'],
  ['controls/users/:uid/reward-logs/:rpid',        'staff', 'staff',   'UserStaffDetailRewardLogsPageModule'],
  ['controls/users/:uid/segment',                  '',      'staff',   'UserSegmentPageModule'],
  ['controls/users/:uid/detail',                   '',      'staff',   'UserDetailPageModule'],
  ['controls/users/:uid/orders',                   '',      'staff',   'UserOrdersPageModule'],
  ['controls/users/:uid/bookings',                 '',      'staff',   'UserBookingsPageModule'],
  ['controls/users/:uid/subscriptions',            '',      'staff',   'UserSubscriptionsPageModule'],
  ['controls/users/:uid/forms',                    '',      'staff',   'UserFormsPageModule'],
  ['controls/users/:uid/counters',                 '',      'staff',   'UserCountersPageModule'],
  ['controls/users/:uid/engagement',               '',      'staff',   'UserEngagementPageModule'],
  ['controls/users/:uid/notes',                    '',      'staff',   'UserNotesPageModule'],
  ['controls/users/:uid/completions',              '',      'staff',   'UserCompletionsPageModule'],
  ['controls/users/:uid/page',                     '',      'staff',   'UserPagesPageModule'],
  ['controls/users/:uid/automations',              '',      'staff',   'UserAutomationsPageModule'],
  ['controls/users/:uid/records',                  '',      'staff',   'UserRecordsPageModule'],
  ['controls/users/:uid/tasks',                    '',      'staff',   'UserTaskPageModule'],
  ['controls/crm',                                 'staff', 'staff',   'TasksManagerModule'],

  // Reports
  ['csv-data-exporter',                            'staff', 'staff',   'CsvDataExporterPageModule'],
  ['reports/forms',                                'staff', 'staff',   'ReportFormsPageModule'],
  ['reports/users',                                'staff', 'staff',   'ReportUsersPageModule'],

  // Theme and navigation
  ['pages/header-elements',                        'staff', 'staff',   'HeaderManagerModule'],
  ['pages/manager',                                'staff', 'staff',   'KalmoraPagesPageModule'],
  ['pages/:pid',                                   'user',  '',        'PagePageModule'],
  ['pages/manager/screenshots',                    'staff', 'staff',   'StaffNavigationManagerModule'],
  ['pages/manager/staff',                          '',      'staff',   'StaffNavigationManagerModule'],
  ['pages/:pid/:cs',                               'user',  '',        'PagePageModule'],
  ['profileSettingsManager',                       'staff', 'staff',   'ProfileManagerModule'],
  ['theme/manager',                                'staff', 'staff',   'ThemeVariablesManagerModule'],
  ['mediaUploader',                                'staff', 'staff',   'MediaManagerModule'],
  ['pages-manager',                                'staff', 'staff',   'PagesManagerPageModule'],

  // Business set-up
  ['controls/autoprocess-manager',                 'staff', 'staff',   'AutoprocessManagerModule'],
  ['controls/autoprocess-manager/add',             'staff', 'staff',   'AutoprocessCrudPageModule'],
  ['controls/autoprocess-manager/:apid',           'staff', 'staff',   'AutoprocessCrudPageModule'],
  ['controls/integrations/embedding',              'staff', 'staff',   'EmbeddingManagerModule'],
  ['controls/applink-manager',                     'staff', 'staff',   'ApplinkManagerModule'],
  ['location/manager',                             'staff', 'staff',   'LocationsManagerPageModule'],
  ['location/manager/:lid',                        'staff', 'staff',   'LocationCrudModule'],
  ['setupStripe',                                  'staff', 'staff',   'SetupStripePageModule'],
  ['setupAnalytics',                               'staff', 'staff',   'SetupAnalyticsPageModule'],
  ['setupEmail',                                   'staff', 'staff',   'SetupSendgridModule'],
  ['setupTwilio',                                  'staff', 'staff',   'SetupTwilioPageModule'],
  ['setupOpenai',                                  'staff', 'staff',   'SetupOpenaiPageModule'],
  ['controls/integrations/webhooks',               'staff', 'staff',   'WebhooksManagerModule'],
  ['controls/integrations/webhooks/:whid',         'staff', 'staff',   'WebhookCrudModule'],
  ['trackedChanges',                               'staff', 'staff',   'TrackedChangesIndexPageModule'],
  ['trackedChanges/:id',                           'staff', 'staff',   'TrackedChangesDetailPageModule'],
  ['buildcustomization/manager',                   'staff', 'staff',   'BuildCustomizationManagerPageModule'],
  ['buildcustomization/manager/:bcid',             'staff', 'staff',   'BuildCustomizationCrudPageModule'],

  // The maker's platform
  ['controls/import-assets',                       'staff', 'staff',   'AssetManagerModule'],
  ['controls/import-packages',                     'staff', 'staff',   'PackageManagerModule'],
  ['controls/import-assets/:id',                   'staff', 'staff',   'AssetCrudModule'],
  ['controls/import-packages/:id',                 'staff', 'staff',   'PackageCrudModule'],
  ['lessons/manager',                              'staff', 'staff',   'LessonsIndexModule'],
  ['lessons/manager/:tags',                        'staff', 'staff',   'LessonsIndexModule'],
  ['video',                                        'staff', 'staff',   'LessonDetailModule'],
  ['releases',                                     'staff', 'staff',   'ReleasesIndexModule'],
  ['releases/detail',                              'staff', 'staff',   'ReleaseDetailModule'],
  ['staffSupport',                                 'staff', 'staff',   'KalmoraSupportPageModule'],
  ['wizard',                                       'staff', 'staff',   'WizardPageModule'],
  ['announcements',                                'staff', 'staff',   'AnnouncementsPageModule'],
  ['announcements/detail',                         'staff', 'staff',   'AnnouncementsDetailPageModule'],
  ['invoices/manager',                             'staff', 'staff',   'InvoicesIndexPageModule'],
  ['controls/iframer',                             '',      'staff',   'IframerPageModule'],

  // Staff dashboard
  ['controls',                                     'staff', 'staff',   'ControlsModule'],
  ['controls/:control',                            'staff', 'staff',   'SubcontrolsModule'],
] as const satisfies readonly (readonly [path: string, statusbarType: StatusbarType, guard: RouteGuard, page: string])[];

export type PageModule = (typeof rows)[number][3];

export interface PageRoute {
  path: string;
  statusbarType: StatusbarType;
  guard: RouteGuard;
  page: PageModule;
}

/** Only whole addresses are redirected: a parameter stands for exactly one segment. */
export interface Redirect {
  path: string;
  redirectTo: string;
}

export const pageRoutes: readonly PageRoute[] = rows.map(([path, statusbarType, guard, page]) => ({ path, statusbarType, guard, page }));

/** Every address of the app, in the order in which they are tried. */
export const routeTable: readonly (PageRoute | Redirect)[] = [
  { path: '', redirectTo: '/home' },
  ...pageRoutes,
  ...[':a', ':a/:b', ':a/:b/:c'].map((path) => ({ path, redirectTo: '/home' })),
];
