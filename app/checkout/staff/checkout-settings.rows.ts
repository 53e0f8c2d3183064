/*
 * Describes the checkout settings form as data: which values it edits, how they are grouped into
 * sections, and when a row is shown. The settings page calls sections with a source of group
 * choices and turns the result into rows and rules. Conditions in when receive the current values,
 * so a row comes and goes as others are edited. The two entry kinds at the end tell the list
 * inputs how to turn typed text into a stored value and back into text.
 */
import { needsAccount, newCheckoutSettings } from '#domain/checkout';
import type { EntryKind } from '../../kit/entry-list.component';
import { type Choice, type FieldRow, unused } from '../../kit/field-rows';
import { statusRows } from '../../statuses/status-steps';

/** What this page edits. The codes, their switches and the form of addresses have pages of their own. */
export function newSettings() {
  // Taking these four out by name leaves the rest in own, so a setting added to
  // newCheckoutSettings turns up here and in the Settings type by itself. One that is edited
  // elsewhere must be added to this list.
  const { discountCodes, allowDiscountCheckout, allowDiscountBookings, shippingAddressConfig, ...own } = newCheckoutSettings();
  // Counts as a use of the four names, which are needed only to keep them out of own.
  void [discountCodes, allowDiscountCheckout, allowDiscountBookings, shippingAddressConfig];
  return own;
}

/**
 * Derived from the function, so the row keys and the conditions below are checked against exactly
 * what it returns.
 */
export type Settings = ReturnType<typeof newSettings>;

interface Section {
  /** As the address names it. */
  key: string;
  heading: string;
  /**
   * Shown in this order, under the heading. The page also builds the form's rules from them.
   */
  rows: readonly FieldRow<Settings>[];
}

export const sections = (groups: () => Choice[] | null): readonly Section[] => {
  // Puts All in front of the groups. A null from groups is passed on as it is, so that All is not
  // offered alone as if it were the whole list. It is a function so that the groups are asked for
  // anew at each call.
  const everybodyAndGroups = () => {
    const choices = groups();
    return choices && [{ value: 'all', label: 'All' }, ...choices];
  };
  return [
    { key: 'notes', heading: 'Checkout customize', rows: [{ key: 'showCheckoutNote', label: 'Show note input', control: 'toggle' }] },
    {
      key: 'surchages',
      heading: 'Payment surcharges',
      rows: [
        { key: 'applyPaymentSurchage', label: 'Fixed surcharge', control: 'toggle' },
        { key: 'surchage', label: 'Amount (1.50)', control: 'number', when: ({ applyPaymentSurchage }) => applyPaymentSurchage },
        { key: 'applyPaymentPercentage', label: 'Percentage surcharge', control: 'toggle' },
        { key: 'percentage', label: 'Percentage', control: 'number', when: ({ applyPaymentPercentage }) => applyPaymentPercentage },
        { key: 'applyPaymentMinimum', ...unused, label: 'Minimum spend', control: 'toggle' },
        { key: 'minimum', ...unused, label: 'Amount', control: 'number', when: ({ applyPaymentMinimum }) => applyPaymentMinimum },
      ],
    },
    {
      key: 'ordering',
      heading: 'Ordering restrictions',
      rows: [
        {
          key: 'allowedPaidOrderingGroups',
          label: 'Allow paid orders by:',
          control: 'choice',
          several: true,
          choices: everybodyAndGroups,
        },
        {
          key: 'allowedUnpaidOrderingGroups',
          label: 'Allow unpaid orders by:',
          control: 'choice',
          several: true,
          choices: everybodyAndGroups,
        },
        {
          key: 'reqCardOnAccountForSend',
          label: 'Require card on account to send unpaid order',
          control: 'toggle',
          // Needs at least one entry in the list of those who may order unpaid; All counts as one,
          // since it is stored as the value all.
          when: ({ allowedUnpaidOrderingGroups }) => allowedUnpaidOrderingGroups.length > 0,
        },
        {
          key: 'reqCardOnAccountMessage',
          label: 'Require card on account message',
          control: 'textarea',
          // Tests the groups again and not just the switch. The switch may still be on after the
          // last group was removed, and the message would then show without the switch it belongs
          // to.
          when: ({ allowedUnpaidOrderingGroups, reqCardOnAccountForSend }) =>
            allowedUnpaidOrderingGroups.length > 0 && reqCardOnAccountForSend,
        },
      ],
    },
    {
      key: 'order-status',
      heading: 'Order statuses',
      rows: statusRows<Settings>('orderStatus', 'Steps', 'No statuses. This will cause failure in the order process. Rectify immediately.'),
    },
    {
      key: 'shipping-detail',
      heading: 'Shipping',
      rows: [
        { key: 'requireShippingSelection', label: 'Require shipping selection', control: 'toggle' },
        {
          key: 'shippingName',
          label: 'Shipping display name',
          control: 'text',
          when: ({ requireShippingSelection }) => requireShippingSelection,
        },
        {
          key: 'shippingNotify',
          label: 'Shipped notification',
          control: 'toggle',
          when: ({ requireShippingSelection }) => requireShippingSelection,
        },
        {
          key: 'shippingNotificationMessage',
          label: 'Notification message',
          control: 'textarea',
          // Both are needed: with shipping selection off the notification switch is hidden but may
          // still be true, and the message must not appear on its own.
          when: ({ requireShippingSelection, shippingNotify }) => requireShippingSelection && shippingNotify,
        },
      ],
    },
    {
      key: 'instore-payment',
      heading: 'In-store payment methods',
      rows: [{ key: 'instorePaymentMethods', label: 'In-store payment methods', control: 'own' }],
    },
    { key: 'tips', heading: 'Tip suggestions', rows: [{ key: 'tipSuggestions', ...unused, label: 'Tip suggestions', control: 'own' }] },
    {
      key: 'invoice',
      heading: 'Invoice information',
      rows: [
        { key: 'abn', label: 'Business number', control: 'text' },
        { key: 'businessName', label: 'Business name', control: 'text' },
        { key: 'tradingName', label: 'Trading name', control: 'text' },
        { key: 'invoiceTerms', label: 'Invoice notes', control: 'textarea' },
        { key: 'staffContactEmail', ...unused, label: 'Contact email', control: 'text' },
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
          label: 'Account number',
          control: 'text',
          when: needsAccount,
        },
      ],
    },
  ];
};

export const paymentMethod: EntryKind<string> = {
  name: 'Payment method',
  fields: [{ label: 'Add method' }],
  // Stored in lower case, so Cash and cash give the same value. The list shows the stored form,
  // not what was typed.
  make: ([name]) => name!.toLowerCase(),
  textOf: (name) => name,
  none: 'None',
};

export const tip: EntryKind<number> = {
  name: 'Tip',
  fields: [{ label: 'Add tip suggestion (%)', number: true }],
  // The typed text becomes a number, so 15 is stored as the number 15 and shown as 15%.
  make: ([percent]) => Number(percent),
  // Turns down zero, negative numbers and an empty input, which Number reads as 0. Text that is no
  // number gives NaN, and NaN > 0 is false as well.
  fits: ([percent]) => Number(percent) > 0,
  textOf: (percent) => `${percent}%`,
  none: 'None',
};
