import { addAutomations } from './automations/automations.ts';
import { addBookings } from './bookings/bookings.ts';
import type { Business } from './business.ts';
import { addCheckout } from './checkout/checkout.ts';
import { addPos } from './pos/pos.ts';
import { addForms } from './forms/forms.ts';
import { addIntegrations } from './integrations/integrations.ts';
import { addInteractors } from './interactors/interactors.ts';
import { addLists } from './lists/lists.ts';
import { addLocations } from './locations/locations.ts';
import { addCommonLibrary } from './maker/common-library.ts';
import { addMaker } from './maker/maker.ts';
import { addMedia } from './media/media.ts';
import { addMerging } from './merging/merging.ts';
import { addNotes } from './notes/notes.ts';
import { addNotifications } from './notifications/notifications.ts';
import { addCardPayments } from './payments/payments.ts';
import { addPeople } from './people/people.ts';
import { addRelators } from './relators/relators.ts';
import { addReminders } from './reminders/reminders.ts';
import { addRewards } from './rewards/rewards.ts';
import { addSales } from './sales/sales.ts';
import { addSegments } from './segments/segments.ts';
import { addSharing } from './sharing/sharing.ts';
import { addStatuses } from './statuses/statuses.ts';
import { addSubscriptions } from './subscriptions/subscriptions.ts';
import { addSupport } from './support/support.ts';

/**
 * All features. Each function is called once before the business opens, in any order: a guard that depends on others is registered by
 * `guardFirst` or `guardLast`.
 */
export const features: ((business: Business) => void | Promise<void>)[] = [
  addAutomations,
  addCheckout,
  addCommonLibrary,
  addForms,
  addLists,
  addLocations,
  addMaker,
  addMedia,
  addMerging,
  addNotes,
  addNotifications,
  addCardPayments,
  addIntegrations,
  addInteractors,
  addPeople,
  addRelators,
  addRewards,
  addReminders,
  addSales,
  addBookings,
  addPos,
  addSegments,
  addSharing,
  addStatuses,
  addSubscriptions,
  addSupport,
];
