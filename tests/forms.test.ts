/*
 * Answers a form with many kinds of field in a real page, then turns the page over and checks how
 * each answer reads back. The form itself is built by a small page of its own; the nested form
 * "person" comes from the documents written first. The steps depend on each other: Injury can be
 * filled once its toggle is on, and the reading at the end compares the values given along the
 * way.
 */
import assert from 'node:assert/strict';
import { join } from 'node:path';
import { newField, newForm } from '#domain/forms/form';
import { journey } from './browser.ts';
import { buildPage } from './page-of-ours.ts';

const picture = join(import.meta.dirname, '../app/assets/payment_cards/visa.png');

/** A form that asks for itself again, and has an answer to that from the start. */
const person = {
  ...newForm(),
  name: 'person',
  items: [
    { ...newField('called'), name: 'Called', type: 'input_text', required: true },
    { ...newField('visits'), name: 'Visits', type: 'input_number', value: 5 },
    {
      ...newField('friend'),
      name: 'Friend',
      type: 'map',
      configurations: [{ key: 'form_id', value: 'person' }],
      value: { Called: 'nobody yet' },
    },
  ],
};

journey(
  'every kind of field is answered on a phone, and read again',
  async ({ business, person: open }) => {
    await business.documents.write([{ type: 'set', path: 'forms/forms/forms/person', data: person }]);
    const anna = await open('member', { at: '?mode=card_label_left' });
    // Matches the heading from start to end, allowing for a "required" mark, so that "Injury" does
    // not also find "Any injury". The same lookup serves both answering and reading, as it accepts
    // either component.
    const field = (name: string) =>
      anna.page
        .locator('app-form-item, app-form-data')
        .filter({ has: anna.page.getByRole('heading', { name: new RegExp(`^${name}( required)?$`) }), visible: true });
    const press = (name: string, button: string | RegExp) => field(name).getByRole('button', { name: button }).click();
    const give = async (name: string, button: string, source?: string) => {
      // The wait for the file chooser begins before the press that may open it. Where a menu comes
      // first, `source` names the entry that leads on to the chooser.
      const chooser = anna.page.waitForEvent('filechooser');
      await press(name, button);
      if (source) await anna.tap(source);
      await (await chooser).setFiles(picture);
    };

    await anna.fill('Full name', 'anna smith');
    // Each press adds one, so two presses give the 2 expected below.
    await press('Guests', 'More');
    await press('Guests', 'More');
    await anna.fill('Age', '34');
    await anna.fill('Story', 'I like\nto run.');
    await field('Energy').getByRole('slider').press('ArrowRight');
    await press('Colour', 'red');
    await field('Any injury').getByRole('switch').click();
    await anna.fill('Injury', 'knee');

    await press('Size', /Size/);
    await anna.tap('large');
    await press('Sports', /Sports/);
    await anna.page.getByRole('searchbox').fill('ing');
    // Tapped in the order rowing, boxing, but read back as "boxing, rowing", which is the order of
    // the options.
    await anna.tap('rowing');
    await anna.tap('boxing');
    await anna.tap('Save');
    await press('Birthday', /Birthday/);
    await anna.tap('Done');
    await press('Seat', /Seat/);
    // End moves the seat to its last option, Right. The row is left at Front, so the answer reads
    // "f r".
    await anna.page.getByRole('slider', { name: 'seat' }).press('End');
    await anna.tap('Confirm');

    await press('Home', 'Choose');
    await anna.page.getByRole('application').focus();
    await anna.page.keyboard.press('Enter');
    await anna.tap('Set');
    await anna.see('lat,lng: 0,0');

    await press('Signature', 'Review');
    await anna.see('I train at my own risk.');
    await anna.tap('Reviewed');
    await press('Signature', 'Sign');
    // Save has to stay disabled until something is drawn or typed.
    await anna.seeDisabled('Save'); // an untouched pad is no signature
    await anna.fill('Or type your name', 'Anna');
    await anna.page.getByRole('button', { name: 'Save' }).click();

    await give('Photo', 'Add picture', 'Device');
    const photo = field('Photo').locator('img');
    const first = await photo.getAttribute('src');
    assert.match(first!, /^http.*\/files\//);
    // Makes the next upload fail, to prove that a failed change leaves the earlier picture in
    // place. The route is removed again before the certificate is uploaded.
    await anna.page.route('**/files?*', (route) => route.fulfill({ status: 500, json: { message: 'Please try again.' } }));
    await give('Photo', 'Change', 'Device');
    await anna.see('Media failed to upload. Please try again.');
    await anna.expectProblem(/500/);
    assert.equal(await photo.getAttribute('src'), first);
    await anna.page.unroute('**/files?*');
    await give('Certificate', 'Add file');
    await anna.see('visa.png');

    await press('Children', 'Add');
    await anna.fill('Called', 'ben');
    // Zero must survive as an answer: it replaces the default of 5 and reads back as "visits 0".
    await anna.fill('Visits', '0');
    await anna.tap('Add');
    await anna.see('ben');

    await anna.tap('Turn over');
    // The nested default appears once under Doctor and once under Children, so the second match
    // shows that both have been drawn.
    await anna.page.getByText('nobody yet').nth(1).waitFor();
    const read = async (name: string) => (await field(name).first().innerText()).replace(/\s+/g, ' ').toLowerCase();
    const expected = {
      'Full name': 'anna smith',
      Guests: '2',
      Age: '34',
      Story: 'i like to run.',
      Energy: '1',
      Colour: 'red',
      Injury: 'knee',
      Size: 'large',
      Sports: 'boxing, rowing',
      Seat: 'f r',
      Certificate: 'download',
      Doctor: 'called .. visits 5 friend called nobody yet visits ... friend ..',
      Children: '1 called ben visits 0 friend called nobody yet visits ... friend ..',
    };
    for (const [name, text] of Object.entries(expected)) assert.equal(await read(name), `${name.toLowerCase()} ${text}`);
    for (const name of ['Photo', 'Signature']) assert.ok(await field(name).getByRole('img').isVisible());
    await field('Home').scrollIntoViewIfNeeded();
    await field('Home').locator('.leaflet-marker-icon').waitFor();
  },
  { appDir: await buildPage('tests/forms/answering.page.ts') },
);
