import { needsAccount, newCheckoutSettings } from '#domain/checkout';
import type { EntryKind } from '../../kit/entry-list.component';
import { type Choice, type FieldRow, unused } from '../../kit/field-rows';
import { statusRows } from '../../statuses/status-steps';

/** What this page edits. The codes, their switches and the form of addresses have pages of their own. */
export function newSettings() {
  const { discountCodes, allowDiscountCheckout, allowDiscountBookings, shippingAddressConfig, ...own } = newCheckoutSettings();
  void [discountCodes, allowDiscountCheckout, allowDiscountBookings, shippingAddressConfig];
  return own;
}

export type Settings = ReturnType<typeof newSettings>;

interface Section {
  /** As the address names it. */
  key: string;
  heading: string;
  rows: readonly FieldRow<Settings>[];
}

export const sections = (groups: () => Choice[] | null): readonly Section[] => {
  const everybodyAndGroups = () => {
    const choices = groups();
    return choices && [{ value: 'all', label: 'All' }, ...choices];
  };
  return [
    { key: 'notes', heading: 'Checkout Customize', rows: [{ key: 'showCheckoutNote', label: 'Show Note Input', control: 'toggle' }] },
    {
      key: 'surchages',
      heading: 'Payment Surcharges',
      rows: [
        { key: 'applyPaymentSurchage', label: 'Fixed Surcharge', control: 'toggle' },
        { key: 'surchage', label: 'Amount (1.50)', control: 'number', when: ({ applyPaymentSurchage }) => applyPaymentSurchage },
        { key: 'applyPaymentPercentage', label: 'Percentage Surcharge', control: 'toggle' },
        { key: 'percentage', label: 'Percentage', control: 'number', when: ({ applyPaymentPercentage }) => applyPaymentPercentage },
        { key: 'applyPaymentMinimum', ...unused, label: 'Minimum Spend', control: 'toggle' },
        { key: 'minimum', ...unused, label: 'Amount', control: 'number', when: ({ applyPaymentMinimum }) => applyPaymentMinimum },
      ],
    },
    {
      key: 'ordering',
      heading: 'Ordering Restrictions',
      rows: [
        {
          key: 'allowedPaidOrderingGroups',
          label: 'Allow Paid Orders By:',
          control: 'choice',
          several: true,
          choices: everybodyAndGroups,
        },
        {
          key: 'allowedUnpaidOrderingGroups',
          label: 'Allow Unpaid Orders By:',
          control: 'choice',
          several: true,
          choices: everybodyAndGroups,
        },
        {
          key: 'reqCardOnAccountForSend',
          label: 'Require Card on Account to Send Unpaid Order',
          control: 'toggle',
          when: ({ allowedUnpaidOrderingGroups }) => allowedUnpaidOrderingGroups.length > 0,
        },
        {
          key: 'reqCardOnAccountMessage',
          label: 'Require Card on Account Message',
          control: 'textarea',
          when: ({ allowedUnpaidOrderingGroups, reqCardOnAccountForSend }) =>
            allowedUnpaidOrderingGroups.length > 0 && reqCardOnAccountForSend,
        },
      ],
    },
    {
      key: 'order-status',
      heading: 'Order Statuses',
      rows: statusRows<Settings>('orderStatus', 'Steps', 'No statuses. This will cause failure in the order process. Rectify immediately.'),
    },
    {
      key: 'shipping-detail',
      heading: 'Shipping',
      rows: [
        { key: 'requireShippingSelection', label: 'Require Shipping Selection', control: 'toggle' },
        {
          key: 'shippingName',
          label: 'Shipping Display Name',
          control: 'text',
          when: ({ requireShippingSelection }) => requireShippingSelection,
        },
        {
          key: 'shippingNotify',
          label: 'Shipped Notification',
          control: 'toggle',
          when: ({ requireShippingSelection }) => requireShippingSelection,
        },
        {
          key: 'shippingNotificationMessage',
          label: 'Notification Message',
          control: 'textarea',
          when: ({ requireShippingSelection, shippingNotify }) => requireShippingSelection && shippingNotify,
        },
      ],
    },
    {
      key: 'instore-payment',
      heading: 'In-store Payment Methods',
      rows: [{ key: 'instorePaymentMethods', label: 'In-store Payment Methods', control: 'own' }],
    },
    { key: 'tips', heading: 'Tip Suggestions', rows: [{ key: 'tipSuggestions', ...unused, label: 'Tip Suggestions', control: 'own' }] },
    {
      key: 'invoice',
      heading: 'Invoice Information',
      rows: [
        { key: 'abn', label: 'Business Number', control: 'text' },
        { key: 'businessName', label: 'Business Name', control: 'text' },
        { key: 'tradingName', label: 'Trading Name', control: 'text' },
        { key: 'invoiceTerms', label: 'Invoice Notes', control: 'textarea' },
        { key: 'staffContactEmail', ...unused, label: 'Contact Email', control: 'text' },
        {
          key: 'bsb',
          label: 'BSB',
          control: 'text',
          when: needsAccount,
          help:
            'bank transfer enabled as payment method. ' +
            'Account details entered below for transfer will be shown on all unpaid invoices.',
        },
        {
          key: 'accountNumber',
          label: 'Account Number',
          control: 'text',
          when: needsAccount,
        },
      ],
    },
  ];
};

export const paymentMethod: EntryKind<string> = {
  name: 'Payment Method',
  fields: [{ label: 'Add Method', placeholder: '..' }],
  make: ([name]) => name!.toLowerCase(),
  textOf: (name) => name,
  none: 'None',
};

export const tip: EntryKind<number> = {
  name: 'Tip',
  fields: [{ label: 'Add Tip Suggestion (%)', placeholder: '..', number: true }],
  make: ([percent]) => Number(percent),
  fits: ([percent]) => Number(percent) > 0,
  textOf: (percent) => `${percent}%`,
  none: 'None',
};
