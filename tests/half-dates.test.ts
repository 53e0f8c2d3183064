/*
 * Checks that a date, time or number typed only in part is neither sent nor stored as if the field
 * were empty. The browser gives an empty value for such input, so the tests type key by key
 * through `begin` and then look at both the page and the stored record. Each journey tries one
 * place: a message, a discount code on two tabs, a percentage, and an entry in a sheet.
 */
import assert from 'node:assert/strict';
import { checkoutSettingsPath } from '#domain/checkout';
import { newDiscountCode } from '#domain/discounts';
import { newsPath } from '#domain/notifications';
import { journey } from './browser.ts';
import { put } from './business.ts';
import type { Person } from './person.ts';

/** Types as people do, part by part, and leaves the rest as it is. */
async function begin(person: Person, label: string, parts: string) {
  // Keystrokes change only the part that has the focus, so a date that is there already keeps its
  // other parts.
  await (await person.field(label)).focus();
  await person.page.keyboard.type(parts);
}

journey('a message whose time is half typed goes to nobody', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/controls/marketing' });
  await sam.tap('PUSH');
  await sam.fill('Title', 'Summer party');
  await sam.fill('Body', 'On Friday at eight');
  const send = sam.page.getByRole('button', { name: /^Send/ });
  // Send is enabled before the schedule is touched, so what stops the message later is the half
  // typed time.
  await send.and(sam.page.locator(':enabled')).waitFor();
  const year = new Date().getFullYear() + 1;
  // 0108 is a valid date whether the day or the month comes first, and next year keeps it in the
  // future. The tab ends the year, which could take more digits.
  await begin(sam, 'Schedule', `0108${year}\t0900`);
  // A press that doesn't leave the field first, as in some browsers
  await send.evaluate((button: HTMLElement) => button.click());
  await sam.see('Schedule isn’t complete');
  await sam.tap('Remove Schedule');
  await sam.seeNoMore('Schedule isn’t complete');
  // The value reads as empty with half a time too. Only `badInput` tells whether typed parts are
  // left behind.
  assert.equal(await (await sam.field('Schedule')).evaluate((input: HTMLInputElement) => input.validity.badInput), false);
  await send.and(sam.page.locator(':enabled')).waitFor();
  assert.deepEqual(business.documents.query({ collection: newsPath, where: [], order: [] }), []);
});

journey(
  'half a date keeps a code from being saved, also from another tab, and the date from before stays',
  async ({ business, person }) => {
    // Noon UTC still falls in 2999 in zones up to just under UTC+12, which the check on the year
    // below relies on.
    const expiryDate = new Date('2999-12-31T12:00Z');
    const code = newDiscountCode({ name: 'Welcome', code: 'HELLO', expiryDate });
    await business.documents.write([put(checkoutSettingsPath, { discountCodes: [code] })]);
    const stored = () => business.documents.read(checkoutSettingsPath)!['discountCodes'][0];
    const sam = await person('staff', { at: '#/checkout/manager/discount/0', width: 1280 });
    await sam.tap('Limit usage');
    // The tab moves on to the second part and Backspace empties that one, so the year 2999 stays
    // beside a gap.
    await begin(sam, 'Expiry date', '\t');
    await sam.page.keyboard.press('Backspace');
    await sam.tap('Code');
    await sam.fill('Name', 'Hello');
    // The incomplete field is on the other tab by now, and still holds back Save.
    await sam.seeDisabled('Save');
    await sam.tap('Limit usage');
    assert.match(await (await sam.field('Expiry date')).inputValue(), /^2999/);
    await sam.tap('Save');
    await sam.see('Saved discount');
    assert.deepEqual([stored().name, stored().expiryDate], ['Hello', expiryDate]);
  },
);

journey('half a number isn’t stored as none', async ({ business, person }) => {
  const code = newDiscountCode({ name: 'Welcome', code: 'HELLO', type: 'percentage', percentage: 10 });
  await business.documents.write([put(checkoutSettingsPath, { discountCodes: [code] })]);
  const stored = () => business.documents.read(checkoutSettingsPath)!['discountCodes'][0];
  const sam = await person('staff', { at: '#/checkout/manager/discount/0', width: 1280 });
  await sam.fill('Name', 'Hello');
  await (await sam.field('Percentage discount (%)')).fill('');
  // A number field takes "1e" as the start of an exponent and reports an empty value, which could
  // pass for no percentage at all.
  await begin(sam, 'Percentage discount (%)', '1e');
  await sam.page.keyboard.press('Tab');
  await sam.see('Percentage discount (%) isn’t complete');
  await sam.seeDisabled('Save');
  assert.equal(stored().percentage, 10);
  await sam.fill('Percentage discount (%)', '12.5');
  await sam.tap('Save');
  await sam.see('Saved discount');
  assert.equal(stored().percentage, 12.5);
});

journey('“Done” in a sheet doesn’t pass over a time that is half typed', async ({ person }) => {
  const sam = await person('staff', { at: '#/bookables/manager/add', width: 1280 });
  await sam.tap('Type');
  await sam.tap('Calendar');
  await sam.fill('Name', 'Hair');
  await sam.tap('Settings');
  await sam.tap('Unavailabilities');
  await sam.tap('Add Unavailability');
  await sam.fill('Name', 'Lunch');
  await sam.tap('Day');
  await sam.tap('monday');
  await sam.fill('Starts at', '12:00');
  await sam.tap('Add');
  await sam.tap('Lunch');
  // Typing nothing just sets the focus; Backspace then clears the first part of 12:00.
  await begin(sam, 'Starts at', '');
  await sam.page.keyboard.press('Backspace');
  await sam.tap('Done');
  await sam.see('Not saved yet');
  await sam.tap('Stay');
  await sam.see('Starts at isn’t complete');
  await sam.tap('Done');
  await sam.tap('Leave');
  await sam.seeNoMore('Starts at');
  // Leave drops the half typed time, so the entry still has the 12:00 it was added with.
  await sam.see('monday 12:00, 60 mins');
});
