import type { Business } from './business.ts';
import { addLocations } from './locations/locations.ts';
import { addCardPayments } from './payments/payments.ts';

/** What the backend does by itself for each feature. Every entry gets the business once, before it opens. */
export const features: ((business: Business) => void | Promise<void>)[] = [addLocations, addCardPayments];
