import type { PageModule } from '#domain/routes';

/** What members open in their first days. It is on their device soon after they have signed in, whatever the line is like by then. */
export const usualPages: readonly string[] = [
  ...(['SigninPageModule', 'UserVerificationModule', 'ProfileModule', 'BlankPageModule', 'PagePageModule', 'ThanksPageModule'] as const),
  ...(['BookableGroupsIndexModule', 'BookableGroupDetailModule', 'BookablesIndexModule', 'BookableSelectItemModule'] as const),
  ...(['BookableSelectTimeModule', 'BookingCrudModule', 'BookingsIndexModule', 'BookingDetailsPageModule'] as const),
  ...(['ProductCollectionsIndexModule', 'ProductsIndexModule', 'ProductDetailModule', 'CheckoutPageModule'] as const),
  ...(['OrdersIndexModule', 'OrderDetailPageModule', 'DetailsLocationPageModule', 'NotificationsIndexModule', 'SupportModule'] as const),
  ...(['SubscribableGroupsIndexModule', 'SubscribablesIndexModule', 'SubscribableDetailModule', 'SubscriptionsIndexModule'] as const),
  ...(['SubscriptionDetailModule', 'CounterGroupsIndexModule', 'CounterIndexModule', 'CounterDetailModule'] as const),
  ...(['ContentContainerIndexPageModule', 'ContentIndexPageModule'] as const),
] satisfies PageModule[];
