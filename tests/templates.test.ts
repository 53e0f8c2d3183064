/*
 * Runs whole businesses through the setup wizard and checks what members and staff have
 * afterwards. One journey installs a template and then subscribes, books and buys as a new member.
 * The other packages an app, deletes it and installs it again from its own package, comparing what
 * was built before and after. The template has to be installed first in both, as everything bought
 * or packaged comes from it.
 */
import assert from 'node:assert/strict';
import type { BookingRecord } from '#domain/bookings';
import type { Data } from '#domain/documents';
import { packagedRecords, packagedSettings } from '#domain/library/asset-types';
import type { OrderRecord } from '#domain/orders';
import { journey } from './browser.ts';
import { type OpenBusiness, until } from './person.ts';
import { takeOver, takeStudioOver } from './take-over.ts';

const all = ({ documents }: OpenBusiness, collection: string) => documents.query({ collection, where: [], order: [] });

journey('a new studio takes a template over, and somebody joins, books and buys on the same day', async ({ business, person }) => {
  const owner = await person('owner', { width: 1280, at: '#/wizard' });
  await takeStudioOver(owner);

  const anna = await person('member');
  await anna.see('Good to see you');
  await anna.tap('Memberships');
  await anna.tap('Studio membership');
  await anna.tap('Add card');
  await anna.tap('Works');
  await anna.tap('Save card');
  await anna.tap('Become a member');
  await anna.see('$89/month from today on, paid by Visa 4242.');
  await anna.tap('Pay $89');
  await anna.see('Thank you for your subscription.');

  // What the membership promises
  await anna.tap('Home');
  await anna.tap('Book a class');
  await anna.tap('Group classes');
  await anna.see('Strength');
  await anna.see(/Included/);
  // The name can be on the page more than once, and a click needs a single element, so the last
  // match is taken.
  await anna.page.getByText('Strength').last().click();
  await anna.tap('Continue');
  await anna.see('Included');
  await anna.see('Studio membership');
  await anna.see('$0');
  await anna.tap('Book');
  await anna.see(/has been confirmed/);

  await anna.tap('Shop');
  await anna.tap('Yoga mat');
  await anna.tap('Add to cart');
  await anna.tap('Checkout');
  await anna.tap('Pay $45');
  await anna.see('Pay with');
  await anna.tap('Pay $45');
  await anna.isAt('#/thanks?mode=product');
  const [[booking], [order]] = [all(business, 'bookings') as BookingRecord[], all(business, 'orders') as OrderRecord[]];
  // The booking costs 0 because the membership includes it, while the mat is paid in full at 45.
  assert.deepEqual([booking!.status, booking!.bookableItem.price, order!.price, order!.paid], ['confirmed', 0, 45, true]);

  // Who can't cancel any more finds the way to staff
  const late = { ...booking!.bookable, userCantCancelWithinXDaysPrior: 99 };
  // With 99 days of notice the booked class is too close to be cancelled. The rest of the bookable
  // is sent along unchanged.
  await business.documents.write([{ type: 'merge', path: `users/${booking!.uid}/bookings/${booking!.id}`, data: { bookable: late } }]);
  await anna.open(`#/booking-details?id=${booking!.id}`);
  await anna.tap('Cancel booking');
  await anna.see('Please contact staff');
  await anna.page.locator('ion-alert').getByRole('button', { name: 'Messages' }).click();
  await anna.isAt('#/support');
});

/** All that staff have built, by the types of the library. What a card provider and a calendar make of it differs each time. */
const builtIn = (business: OpenBusiness): Record<string, Data[]> =>
  Object.fromEntries([
    ...packagedRecords.map(({ type, path }) => [type, all(business, path).map(asBuilt)]),
    ...packagedSettings.map(({ type, path, field }) => [type, business.documents.read(path)![field!]]),
  ]);
/**
 * Leaves out the ids that the card provider gives and turns the recurring items into their
 * distinct names in order: Yoga, Strength, Yoga becomes Strength, Yoga. Records without such
 * options get undefined. Being a constant declared after its use above is fine, as that code first
 * runs inside a journey.
 */
const asBuilt = ({ stripeProductId: _product, stripePlanId: _plan, recurringOptions, ...record }: Data) => ({
  ...record,
  classes: recurringOptions && [...new Set(recurringOptions.bookableItems.map(({ name }: Data) => name))].sort(),
});

journey('a whole app that was packaged and deleted is back with one template, and members have lost nothing', async (start) => {
  const { business, person } = start;
  const owner = await person('owner', { width: 1280, at: '#/wizard' });
  const asksAbout = ['Workshops', 'Personal advice', 'Surprise box'];
  await takeOver(owner, 'Shop', 'Shop and workshops', asksAbout);
  // An order and a booking of a member are not part of what staff have built, so they have to
  // outlast the deletion.
  const bought = { 'orders/first': { uid: 'anna', price: 24 }, 'bookings/first': { uid: 'anna', bookableId: 'shopWorkshops' } };
  await business.documents.write(Object.entries(bought).map(([path, data]) => ({ type: 'set', path, data })));
  const built = builtIn(business);
  // Makes sure that there is something to compare. Two empty apps would be equal as well.
  assert.deepEqual([built['product']!.length, built['bookable']!.length, built['subscribable']!.length], [4, 2, 1]);

  await owner.open('#/controls/datamanagement');
  await owner.tap('PACKAGE APP');
  await owner.page.getByRole('alertdialog').getByRole('button', { name: 'Package' }).click();
  await owner.page.waitForURL(/import-packages\/\w+$/);
  await owner.fill('Name', 'All of ours');
  await owner.fill('Industry', 'Crafts brush');
  await owner.tap('Save');
  await owner.see('Saved package');

  await owner.open('#/controls/datamanagement');
  await owner.tap('DELETE ALL DATA');
  // The two warnings differ only in their case, so the patterns respect it and the first question
  // can't pass for the second.
  for (const question of [/DON'T DO IT!/, /Don't do it!/]) {
    await owner.see(question);
    await owner.page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  }
  await owner.fill('Password', 'owner-password');
  await owner.tap('Continue');
  // The deletion goes on after the tap. The wizard is opened once every list is empty, so that
  // nothing old can be taken for something installed.
  await until(() => Object.values(builtIn(business)).every((list) => !list.length));

  await owner.open('#/wizard');
  // The package asks by type: two bookables and one subscribable, as many as were counted before.
  await takeOver(owner, 'Crafts', 'All of ours', ['bookable', 'bookable', 'subscribable']);
  // Everything that was not left out for the comparison has to be the same again, down to the
  // order of the records.
  assert.deepEqual(builtIn(business), built);
  for (const [path, data] of Object.entries(bought)) assert.partialDeepStrictEqual(business.documents.read(path), data);
});
