/** Shipping methods, prices and addresses. */

import { sum } from './money.ts';
import { isInGroup } from './visibility.ts';

export const shippingMethodsPath = 'shipping/shipping/shippingMethods';

/** `shipping/shipping/shippingMethods/{id}`: a way in which orders reach people. An order keeps a copy of its own. */
export interface ShippingMethodRecord {
  id: string;
  index: number;
  name: string;
  description: string;
  gst: 'inclusive' | 'notApplicable';
  price: number | null;
  /** Uses the sum of the products' own shipping prices, within `min` and `max`. */
  overridePricingWithAdaptive: boolean;
  adaptivePriceMin: number | null;
  adaptivePriceMax: number | null;
  makeFreeIfOverPriceHurdle: boolean;
  freeShippingPriceHurdle: number | null;
  restrictToCountries: string[];
  /** One membership is enough. */
  requiredGroups: string[];
  availableAt: string[];
  /** Without it, people collect at their location. */
  requiresAddress: boolean;
  /** It is listed, but can't be chosen. */
  disabled: boolean;
  disabledMessage: string | null;
}

export const newShippingMethod = (availableAt: readonly string[]): ShippingMethodRecord => ({
  id: '',
  index: 100,
  name: '',
  description: '',
  gst: 'notApplicable',
  price: 0,
  overridePricingWithAdaptive: false,
  adaptivePriceMin: 0,
  adaptivePriceMax: 100,
  makeFreeIfOverPriceHurdle: false,
  freeShippingPriceHurdle: 0,
  restrictToCountries: [],
  requiredGroups: [],
  availableAt: [...availableAt],
  requiresAddress: true,
  disabled: false,
  disabledMessage: null,
});

/** What a product says about the price of a method: once for a line of the cart, whatever its quantity. */
export interface AdaptiveShippingRow {
  locationId: string;
  shippingMethodId: string;
  price: number | null;
}

/** `users/{uid}/shippingAddresses/{id}` */
export interface ShippingAddressRecord {
  id: string;
  index: number;
  recipientName: string;
  co: string;
  streetAddress: string;
  city: string;
  state: string;
  /** The number 0 until somebody types one. */
  postcode: string | number;
  country: string;
  default: boolean;
  /** "-33.86,151.2" */
  location?: string | null;
}

/** Which fields the form of an address shows and asks for, and what a new one begins with. */
export interface ShippingAddressConfig {
  name: boolean;
  co: boolean;
  address: boolean;
  city: boolean;
  cityDefault: string | null;
  postcode: boolean;
  postcodeDefault: string | null;
  country: boolean;
  countryDefault: string | null;
  locationLatLng: boolean;
  /** Where the map opens: "-33.86,151.2" */
  locationDefault: string | null;
}

export const newShippingAddressConfig = (): ShippingAddressConfig => ({
  name: false,
  co: false,
  address: true,
  city: true,
  cityDefault: null,
  postcode: true,
  postcodeDefault: null,
  country: true,
  countryDefault: 'Australia',
  locationLatLng: false,
  locationDefault: null,
});

export const newShippingAddress = (config?: ShippingAddressConfig | null): ShippingAddressRecord => ({
  id: '',
  index: 0,
  recipientName: '',
  co: '',
  streetAddress: '',
  city: config?.cityDefault ?? '',
  state: '',
  postcode: config ? (config.postcodeDefault ?? '') : 0,
  country: config?.countryDefault ?? '',
  default: false,
  location: null,
});

/** What somebody can fill in, in this order, and the switch of the settings that shows and asks for it. `known` is how devices call it. */
export const addressFields = [
  { flag: 'name', key: 'recipientName', label: 'Name', known: 'name' },
  { flag: 'co', key: 'co', label: 'C/O', known: 'organization' },
  { flag: 'address', key: 'streetAddress', label: 'Address', known: 'street-address' },
  { flag: 'city', key: 'city', label: 'City', known: 'address-level2' },
  { flag: 'postcode', key: 'postcode', label: 'Postcode', known: 'postal-code' },
  { flag: 'country', key: 'country', label: 'Country', known: 'country-name' },
  { flag: 'locationLatLng', key: 'location', label: 'Location', known: 'off' },
] as const;

export const defaultAddress = (addresses: readonly ShippingAddressRecord[]) => addresses.findLast((address) => address.default);

/** The address of the next purchase: what was chosen, as it is by now, until another one becomes the default. `before` is the list until now. */
export function addressNow(
  addresses: readonly ShippingAddressRecord[],
  chosen: ShippingAddressRecord | null,
  before: readonly ShippingAddressRecord[],
): ShippingAddressRecord | null {
  const usual = defaultAddress(addresses) ?? null;
  const isNew = !!usual && usual.id !== defaultAddress(before)?.id;
  return isNew ? usual : (addresses.find(({ id }) => id === chosen?.id) ?? usual);
}

/** "anna berg, 12 Long Road, Perth WA 6000, Australia" */
export const addressLine = ({ recipientName, co, streetAddress, city, state, postcode, country }: ShippingAddressRecord): string =>
  [recipientName, co, streetAddress, [city, state, postcode].filter(Boolean).join(' '), country].filter(Boolean).join(', ');

/** "Address is required. City is required.", or nothing. */
export const missingInAddress = (address: ShippingAddressRecord, config: ShippingAddressConfig | null | undefined): string =>
  addressFields
    .filter(({ flag, key }) => config?.[flag] && !address[key])
    .map(({ label }) => `${label} is required.`)
    .join(' ');

interface Shipped {
  product: { adaptiveShipping?: readonly AdaptiveShippingRow[] | null };
}

/** What sending these lines costs when what is in them costs `total`, and `location` sells them. */
export function shippingPrice(
  method: ShippingMethodRecord | null | undefined,
  lines: readonly Shipped[],
  { total, location }: { total: number; location: string | null | undefined },
): number {
  if (!method || (method.makeFreeIfOverPriceHurdle && total >= (method.freeShippingPriceHurdle ?? 0))) return 0;
  return adaptivePrice(method, lines, location) ?? method.price ?? 0;
}

function adaptivePrice(method: ShippingMethodRecord, lines: readonly Shipped[], location: string | null | undefined): number | null {
  const { overridePricingWithAdaptive, adaptivePriceMin: min, adaptivePriceMax: max } = method;
  if (!overridePricingWithAdaptive || typeof max !== 'number') return null;
  const rows = lines.map(({ product }) => {
    const own = product.adaptiveShipping?.filter(({ shippingMethodId }) => shippingMethodId === method.id);
    return own?.find(({ locationId }) => locationId === location) ?? own?.find(({ locationId }) => !locationId) ?? own?.[0];
  });
  if (!rows.every((row) => row !== undefined)) return null;
  const price = sum(rows.map((row) => row.price ?? 0));
  if (price <= (min ?? 0)) return null;
  return price < max ? price : Math.max(max, method.price ?? 0);
}

/** The country that an order would have to reach and can't, or null. What is collected stays in the shop's. */
export function unreached(
  { requiresAddress, restrictToCountries }: ShippingMethodRecord,
  address: Pick<ShippingAddressRecord, 'country'> | null | undefined,
  shopCountry: string,
): string | null {
  const country = (requiresAddress !== false && address?.country) || shopCountry;
  return !restrictToCountries?.length || restrictToCountries.includes(country) ? null : country;
}

/** The methods that somebody can choose from, wherever their parcel goes. `country` is the shop's. */
export const offeredShipping = (
  methods: readonly ShippingMethodRecord[],
  { groups, locationId, country }: { groups: readonly string[]; locationId: string | null; country: string },
): ShippingMethodRecord[] =>
  methods.filter(
    (method) =>
      (!method.requiredGroups?.length || method.requiredGroups.some((id) => isInGroup(id, groups))) &&
      method.availableAt?.some((id) => id === locationId) &&
      (method.requiresAddress !== false || unreached(method, null, country) === null),
  );
