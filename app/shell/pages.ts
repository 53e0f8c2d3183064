/*
 * Maps the names of page modules to functions that deliver the component for each. Most of them
 * import their page when they are called, so it isn't loaded with the app, while the sign-in page
 * is imported at the top and is there from the start. Callers go through loadPage, which gives
 * back the loader without running it and falls back to a placeholder page for a name that has no
 * entry. Entries are found by name, so their order has no effect.
 */
import type { Type } from '@angular/core';
import type { PageModule } from '#domain/routes';
import { SigninPage } from '../accounts/sign/signin.page';
// What members' pages are made of comes with the app: fetched one by one, its parts take longer
import '../kit/page/member-list.component';
import '../kit/page/member-page.component';

/**
 * Each loader promises a component class, not an instance. The type says nothing about which page
 * it is, so an entry that points at the wrong component still compiles. A misspelt module name or
 * a class that its file doesn't export does not.
 */
type Loader = () => Promise<Type<unknown>>;

/**
 * The page modules: what each route of the table shows, loaded when it is first opened. The sign page comes with the app, since
 * everybody begins there.
 */
export const pages: Partial<Record<PageModule, Loader>> = {
  // Async only to fit the Loader type: the class is already here through the import above, and
  // nothing is fetched. Turning that import into a dynamic one would make everybody wait at the
  // first page.
  SigninPageModule: async () => SigninPage,
  // The pattern of the entries that follow: the path is written out as a plain string, so that the
  // build can split the page off, and then picks the class from the module. A page imported at the
  // top of this file as well would come with the app and lose that effect. A second call gets the
  // module that was already loaded.
  ProfileModule: () => import('../accounts/profile/profile.page').then((m) => m.Profile),
  UserVerificationModule: () => import('../accounts/user-verification.page').then((m) => m.UserVerification),
  // The same component also stands in for ReminderDisplayPageModule further down, so a change to
  // the blank page shows in both places.
  BlankPageModule: () => import('./blank.page').then((m) => m.BlankPage),
  ContentContainersManagerModule: () => import('../content/staff/content-containers-manager.page').then((m) => m.ContentContainersManager),
  ContentContainerIndexPageModule: () => import('../content/member/content-container-index.page').then((m) => m.ContentContainerIndexPage),
  ContentDetailPageModule: () => import('../content/member/content-detail.page').then((m) => m.ContentDetailPage),
  ContentIndexPageModule: () => import('../content/member/content-index.page').then((m) => m.ContentIndexPage),
  ContentCrudModule: () => import('../content/staff/content-crud.page').then((m) => m.ContentCrud),
  ContentManagerModule: () => import('../content/staff/content-manager.page').then((m) => m.ContentManager),
  AddressConfigPageModule: () => import('../checkout/staff/address-config.page').then((m) => m.AddressConfig),
  CheckoutSettingsPageModule: () => import('../checkout/staff/checkout-settings.page').then((m) => m.CheckoutSettingsPage),
  DiscountCodesCrudModule: () => import('../checkout/staff/discount-codes-crud.page').then((m) => m.DiscountCodesCrud),
  // An index page that lives among the staff pages, as the one for shipping methods does. Most
  // other index pages are under member, so the folder can't be told from the name.
  DiscountCodesIndexModule: () => import('../checkout/staff/discount-codes-index.page').then((m) => m.DiscountCodesIndex),
  ShippingAddressesIndexModule: () => import('../checkout/member/shipping-addresses-index.page').then((m) => m.ShippingAddressesIndex),
  // The file is named in the plural and the class in the singular. Both have to be kept as they
  // are exported, or the loader finds nothing.
  ShippingMethodIndexModule: () => import('../checkout/staff/shipping-methods-index.page').then((m) => m.ShippingMethodIndex),
  ShippingMethodCrudModule: () => import('../checkout/staff/shipping-method-crud.page').then((m) => m.ShippingMethodCrud),
  CounterCollectionManagerModule: () => import('../rewards/staff/counter-collection-manager.page').then((m) => m.CounterCollectionManager),
  CounterCrudModule: () => import('../rewards/staff/counter-crud.page').then((m) => m.CounterCrud),
  CounterDetailModule: () => import('../rewards/member/counter-detail.page').then((m) => m.CounterDetail),
  CounterGroupsIndexModule: () => import('../rewards/member/counter-groups-index.page').then((m) => m.CounterGroupsIndex),
  CounterIndexModule: () => import('../rewards/member/counter-index.page').then((m) => m.CounterIndex),
  CounterManagerModule: () => import('../rewards/staff/counter-manager.page').then((m) => m.CounterManager),
  ControlsModule: () => import('./dashboard/controls.page').then((m) => m.Controls),
  DetailsLocationPageModule: () => import('../locations/member/details-location.page').then((m) => m.DetailsLocationPage),
  // Pages made in the code area are shown by this one, while the two entries below belong to the
  // same folder but load components of their own.
  PagePageModule: () => import('../code/page.page').then((m) => m.PagePage),
  PagesManagerPageModule: () => import('../code/pages-manager.page').then((m) => m.PagesManagerPage),
  CodeEditorModule: () => import('../code/code-editor.page').then((m) => m.CodeEditorPage),
  FormCollectionsManagerModule: () => import('../forms/staff/form-collections-manager.page').then((m) => m.FormCollectionsManager),
  // Two files export a class called FormSubmissionDetailPage. This entry takes the one from the
  // staff folder, and FormSubmissionDetailPageModule takes the member one. Since the class names
  // are equal, only the path tells them apart, and a mixed-up path would compile.
  FormSubmissionDetailStaffPageModule: () => import('../forms/staff/form-submission-detail.page').then((m) => m.FormSubmissionDetailPage),
  FormSubmissionsManagerModule: () => import('../forms/staff/form-submissions-manager.page').then((m) => m.FormSubmissionsManager),
  FormsManagerModule: () => import('../forms/staff/forms-manager.page').then((m) => m.FormsManager),
  FormSettingsModule: () => import('../forms/staff/form-settings.page').then((m) => m.FormSettings),
  FormCrudModule: () => import('../forms/staff/editor/form-crud.page').then((m) => m.FormCrud),
  KalmoraPagesPageModule: () => import('../theme/menus/kalmora-pages.page').then((m) => m.KalmoraPagesPage),
  HeaderManagerModule: () => import('../theme/header-bars/header-manager.page').then((m) => m.HeaderManager),
  FormCollectionsIndexModule: () => import('../forms/member/form-collections-index.page').then((m) => m.FormCollectionsIndex),
  FormDetailModule: () => import('../forms/member/form-detail.page').then((m) => m.FormDetail),
  FormObjectsIndexPageModule: () => import('../forms/member/form-objects-index.page').then((m) => m.FormObjectsIndexPage),
  // The member counterpart of the staff entry above, with the same class name from a different
  // folder.
  FormSubmissionDetailPageModule: () => import('../forms/member/form-submission-detail.page').then((m) => m.FormSubmissionDetailPage),
  FormSubmissionsIndexModule: () => import('../forms/member/form-submissions-index.page').then((m) => m.FormSubmissionsIndex),
  FormsIndexModule: () => import('../forms/member/forms-index.page').then((m) => m.FormsIndex),
  LocationsManagerPageModule: () => import('../locations/staff/locations-manager.page').then((m) => m.LocationsManagerPage),
  LocationCrudModule: () => import('../locations/staff/location-crud.page').then((m) => m.LocationCrud),
  MediaIndexModule: () => import('../media/media-index.page').then((m) => m.MediaIndex),
  MediaManagerModule: () => import('../media/media-manager.page').then((m) => m.MediaManager),
  NoteBookCollectionIndexModule: () => import('../notes/member/note-book-collection-index.page').then((m) => m.NoteBookCollectionIndex),
  NoteBookCollectionManagerModule: () =>
    import('../notes/staff/note-book-collection-manager.page').then((m) => m.NoteBookCollectionManager),
  NoteBookIndexModule: () => import('../notes/member/note-book-index.page').then((m) => m.NoteBookIndex),
  // Here the module is named after note books, but file and class speak of a note collection, and
  // so do those of the manager in the next entry. Look for the page by its path and not by the
  // name of its module.
  NoteBooksCrudModule: () => import('../notes/staff/note-collection-crud.page').then((m) => m.NoteCollectionCrud),
  NoteBooksManagerModule: () => import('../notes/staff/note-collection-manager.page').then((m) => m.NoteCollectionManager),
  // An editing page under member, whereas the one for note books above is under staff.
  NotesCrudPageModule: () => import('../notes/member/notes-crud.page').then((m) => m.NotesCrudPage),
  NotesIndexPageModule: () => import('../notes/member/notes-index.page').then((m) => m.NotesIndexPage),
  NotificationCrudModule: () => import('../notifications/notification-crud.page').then((m) => m.NotificationCrud),
  NotificationDetailModule: () => import('../notifications/notification-detail.page').then((m) => m.NotificationDetail),
  NotificationsIndexModule: () => import('../notifications/notifications-index.page').then((m) => m.NotificationsIndex),
  NotificationsManagerModule: () => import('../notifications/notifications-manager.page').then((m) => m.NotificationsManager),
  OptionCrudModule: () => import('../shop/staff/option-crud.page').then((m) => m.OptionCrud),
  ProductCollectionManagerModule: () => import('../shop/staff/product-collection-manager.page').then((m) => m.ProductCollectionManager),
  ProductCrudModule: () => import('../shop/staff/product-crud.page').then((m) => m.ProductCrud),
  ProductManagerModule: () => import('../shop/staff/product-manager.page').then((m) => m.ProductManager),
  // Comes from the theme's menus and not from the accounts folder, where the profile page itself
  // is.
  ProfileManagerModule: () => import('../theme/menus/profile-manager.page').then((m) => m.ProfileManager),
  ReminderCrudPageModule: () => import('../reminders/reminder-crud.page').then((m) => m.ReminderCrudPage),
  // Only ever opened as a modal
  ReminderDisplayPageModule: () => import('./blank.page').then((m) => m.BlankPage),
  // A page in its own right, unlike the entry above it, which only fills the place of a route.
  RemindersMyPageModule: () => import('../reminders/reminders-my.page').then((m) => m.RemindersMyPage),
  SegmentCollectionManagerPageModule: () =>
    import('../segments/staff/segment-collection-manager.page').then((m) => m.SegmentCollectionManagerPage),
  SegmentCollectionsIndexModule: () => import('../segments/member/segment-collections-index.page').then((m) => m.SegmentCollectionsIndex),
  SegmentCrudModule: () => import('../segments/staff/segment-crud.page').then((m) => m.SegmentCrud),
  SegmentDetailModule: () => import('../segments/member/segment-detail.page').then((m) => m.SegmentDetail),
  SegmentIndexModule: () => import('../segments/member/segment-index.page').then((m) => m.SegmentIndex),
  SegmentManagerModule: () => import('../segments/staff/segment-manager.page').then((m) => m.SegmentManager),
  // Despite the word member in its name, this report is loaded from the staff folder.
  SegmentMemberReportModule: () => import('../segments/staff/segment-member-report.page').then((m) => m.SegmentMemberReport),
  SegmentViewerPageModule: () => import('../segments/staff/segment-viewer.page').then((m) => m.SegmentViewerPage),
  StaffNavigationManagerModule: () => import('../theme/menus/staff-navigation-manager.page').then((m) => m.StaffNavigationManager),
  ThemeVariablesManagerModule: () => import('../theme/variables/theme-variables-manager.page').then((m) => m.ThemeVariablesManager),
  SetupAnalyticsPageModule: () => import('../integrations/setup-analytics.page').then((m) => m.SetupAnalyticsPage),
  SetupOpenaiPageModule: () => import('../integrations/setup-openai.page').then((m) => m.SetupOpenaiPage),
  // The module and the class carry the name of the mail service, while the file is called
  // setup-email.
  SetupSendgridModule: () => import('../integrations/setup-email.page').then((m) => m.SetupSendgrid),
  SetupStripePageModule: () => import('../integrations/setup-stripe.page').then((m) => m.SetupStripePage),
  SetupTwilioPageModule: () => import('../integrations/setup-twilio.page').then((m) => m.SetupTwilioPage),
  // Opened from the same dashboard folder as ControlsModule but fetched separately, so the first
  // level of the back office doesn't bring the second with it.
  SubcontrolsModule: () => import('./dashboard/subcontrols.page').then((m) => m.Subcontrols),
  OrdersIndexModule: () => import('../orders/member/orders-index.page').then((m) => m.OrdersIndex),
  OrderDetailPageModule: () => import('../orders/member/order-detail.page').then((m) => m.OrderDetailPage),
  SupportModule: () => import('../support/support.page').then((m) => m.Support),
  ChatManagerModule: () => import('../support/staff/chat-manager.page').then((m) => m.ChatManager),
  ChatResponderModule: () => import('../support/staff/chat-responder.page').then((m) => m.ChatResponder),
  // Lies directly in the orders folder, beside the member pages and not among them.
  ThanksPageModule: () => import('../orders/thanks.page').then((m) => m.ThanksPage),
};

/** A page that has no loader yet shows that it is still to come. */
export const loadPage = (module: PageModule): Loader => pages[module] ?? (() => import('./coming.page').then((m) => m.ComingPage));
