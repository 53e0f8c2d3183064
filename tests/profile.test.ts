/*
 * Takes a member through their own account in a browser and compares the messages they see with
 * the stored user record. The long journey runs once for each layout, and its steps build on each
 * other: the address is verified, then changed, then used to sign in again, and the account is
 * deleted last. The second journey makes saving, uploading and deleting fail, and checks that the
 * typed name and the account survive. `record` queries afresh at each call, so it shows the state
 * at that moment.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { DocumentError } from '#domain/documents';
import { journey } from './browser.ts';
import { put } from './business.ts';
import type { OpenBusiness, Person } from './person.ts';

const picture = join(import.meta.dirname, '../app/assets/payment_cards/visa.png');

/** The record of the only member. */
const record = ({ documents }: OpenBusiness) =>
  documents.query({ collection: 'users', where: [], order: [] }).find(({ email }) => email !== 'owner@example.com');

/** A button, where a tab has the same name. */
const press = ({ page }: Person, name: string) => page.getByRole('button', { name, exact: true }).click();

/** The app starts afresh, so that nothing of one member reaches the next. */
const restarts = (person: Person, button: string) => Promise.all([person.page.waitForEvent('load'), person.tap(button)]);

for (const layout of ['default', 'one', 'two']) {
  journey(`a member looks after their account, layout ${layout}`, async ({ business, person }) => {
    // Written before the member's browser opens, so that the page starts in this layout.
    await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { theme: { profileTemplate: layout } } }]);
    const anna = await person('member', { at: '#/profile' });

    // In this layout the fields appear only after "Edit"; the others show them at once.
    if (layout === 'one') await anna.tap('Edit');
    await anna.fill('Phone', '+61 400 ');
    await anna.fill('First name', ' Anna ');
    await anna.fill('Last name', 'SMITH');
    await anna.page.keyboard.press('Enter');
    await anna.see('Your details are saved.');
    // Names are trimmed and put in lower case, " Anna " to "anna" and "SMITH" to "smith", while
    // the phone number stays as typed, with its last space.
    assert.partialDeepStrictEqual(record(business), { firstName: 'anna', lastName: 'smith', phone: '+61 400 ' });

    // The wait has to begin before the tap, or the event could pass unnoticed. `Promise.all` gets
    // both started in this order.
    const [chooser] = await Promise.all([anna.page.waitForEvent('filechooser'), anna.tap('Change picture')]);
    await chooser.setFiles(picture);
    await anna.see('Profile picture updated.');
    const photo = anna.page.locator(`img[src="${record(business)!['photo']}"]`);
    // `decode` rejects if the browser can't make a picture of the file, so this proves that the
    // stored address delivers a real image and not just that the element exists.
    assert.ok(await photo.evaluate((image: HTMLImageElement) => image.decode().then(() => image.naturalWidth > 0)));

    await anna.tap('member1@example.com');
    await anna.tap('Verify');
    await anna.see('Sent');
    await anna.tap('OK');
    // Pressed too early on purpose: until the link in the mail has been followed, "Done" must not
    // get the member any further.
    await anna.tap('Done');
    await anna.see('Please press the link in the email first.');
    const mail = await anna.followMail(business);
    // Opening the link isn't enough for this journey; the page behind it has a button to press,
    // and only then is "Done" tried again.
    await mail.getByRole('button').click();
    await mail.getByText('Thank you').waitFor();
    await mail.close();
    await anna.tap('Done');
    await anna.see('Your email address has been verified');
    await anna.isAt('#/profile');
    assert.equal(record(business)!['validatedEmail'], true);

    await anna.tap('member1@example.com');
    await anna.tap('Change');
    // An address whose domain has no dot is refused before a password is asked for.
    await anna.fill('New email address', 'anna@example');
    await press(anna, 'Change');
    await anna.see('Please enter a valid email address');
    await anna.fill('New email address', 'anna@example.com');
    await press(anna, 'Change');
    await anna.see('Your password');
    await anna.page.getByPlaceholder('Password').last().fill('wrong!');
    await anna.tap('Continue');
    await anna.see("That password isn't right");
    // The wrong password is answered with a 403, which this step brings about itself. The dialog
    // stays open for the right one.
    await anna.expectProblem(/403.*changeEmail/);
    await anna.page.getByPlaceholder('Password').last().fill('secret');
    await anna.tap('Continue');
    await anna.see('updated user email');
    await anna.tap('Verification');
    await anna.see('anna@example.com');
    await anna.see(/We will send a verification email/);
    // The old address was verified, but that doesn't carry over to the new one.
    assert.equal(record(business)!['validatedEmail'], false);
    await anna.tap('Back');

    await anna.tap('Cards');
    await anna.see('None');
    await anna.tap('Add');
    // Two test cards in turn: the first is declined with a 402 and leaves the form usable, the
    // second needs the member's confirmation before it is listed.
    await anna.tap('Refused');
    await press(anna, 'Add');
    await anna.see('Card not added');
    await anna.expectProblem(/402/);
    await anna.tap('OK');
    await anna.tap('Asks first');
    await press(anna, 'Add');
    await anna.tap("Yes, it's me");
    await anna.see('visa 3184');
    await anna.tap('Close');

    await anna.tap('Sign out');
    await anna.see('Sign out?');
    await restarts(anna, 'Sign out');
    await anna.isAt('#/sign');
    await anna.tap('Sign in');
    // Signing in with the new address shows that the change reached the account and not only the
    // profile.
    await anna.fill('Email', 'anna@example.com');
    await anna.fill('Password', 'secret');
    await anna.page.keyboard.press('Enter');
    await anna.isAt('#/location');

    const { uid } = record(business)!;
    // One day ahead, 24 × 60 × 60,000 ms, so that the booking is still to come when the account is
    // deleted.
    const startTime = new Date(Date.now() + 24 * 60 * 60_000);
    await business.documents.write([
      put(`users/${uid}/subscriptions/gold`, { id: 'gold', uid, status: 'active', subscribableTitle: 'Gold membership' }),
      put(`users/${uid}/bookings/yoga`, { id: 'yoga', uid, status: 'confirmed', number: 1, startTime, bookable: { name: 'Evening yoga' } }),
    ]);
    await anna.open('#/profile');
    await anna.tap('Delete');
    await anna.see('Delete account?');
    // The `s` flag lets `.*` run across line breaks, since the membership and the booking may
    // stand on lines of their own.
    await anna.see(/This ends with it:.*Gold membership.*Evening yoga/s);
    // The confirmation is compared exactly: "Delete" with a capital is refused, "delete" is
    // accepted.
    await anna.fill('Type delete', 'Delete');
    await anna.tap('Delete');
    await anna.see('Incorrect confirmation');
    await anna.tap('Delete');
    await anna.see('Delete account?');
    await anna.fill('Type delete', 'delete');
    await anna.tap('Delete');
    await anna.see('Your password');
    await anna.page.getByPlaceholder('Password').last().fill('secret');
    await restarts(anna, 'Continue');
    await anna.isAt('#/sign');
    // With the member's document gone, the query finds nobody except the owner, whom `record`
    // skips.
    assert.equal(record(business), undefined);
  });
}

journey('what could not be saved is still there to try again', async ({ business, person }) => {
  const anna = await person('member', { at: '#/profile' });
  await anna.fill('First name', 'Anna');
  const { documents } = business;
  // Kept for two uses: the replacement passes the payment writes on to it, with `documents` as
  // `this`, and it is put back once the failures have been seen.
  const { write } = documents;
  // The app may ask the payment service for its customer and their cards only now
  documents.write = (writes, ...more) =>
    /stripeCustomerId|\/cards\/saved/.test(JSON.stringify(writes))
      ? write.call(documents, writes, ...more)
      : Promise.reject(new DocumentError('failed', 'The disk is full.'));
  await anna.tap('Save');
  await anna.see('The disk is full.');
  const [chooser] = await Promise.all([anna.page.waitForEvent('filechooser'), anna.tap('Change picture')]);
  await chooser.setFiles(picture);
  await anna.see('An error occurred');
  // The upload fails on the server as well while writes are refused, and shows as a 500.
  await anna.expectProblem(/500.*files/);
  documents.write = write;
  // Nothing is typed again here. The save succeeds only if the form still holds "Anna" from before
  // the failure.
  await anna.tap('Save');
  await anna.see('Your details are saved.');
  assert.equal(record(business)!['firstName'], 'anna');

  // The browser answers this request itself, so it never reaches the server. What is checked is
  // how the app deals with the refusal: it says so, and the record is still there.
  await anna.page.route('**/user/delete', (route) => route.fulfill({ status: 500, json: { message: 'Please try again.' } }));
  await anna.tap('Delete');
  await anna.see('Delete account?');
  await anna.fill('Type delete', 'delete');
  await anna.tap('Delete');
  await anna.page.getByPlaceholder('Password').last().fill('secret');
  await anna.tap('Continue');
  await anna.see('Account not deleted');
  await anna.expectProblem(/500.*user.delete/);
  await anna.tap('OK');
  assert.ok(record(business));
});
