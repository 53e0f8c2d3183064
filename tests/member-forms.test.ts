/*
 * Plays members and guests who fill in forms in a real browser, through reloads, lost answers,
 * full storage, signing up and second tabs, and checks what arrives at the business. Each journey
 * publishes its forms by writing them straight into the documents, then works through the page as
 * a person would. What was sent is read back from the collection "formSubmissions", and records
 * that members keep for themselves from below their user document. The page saves and sends in its
 * own time, so checks on the documents often have to wait for a visible sign or poll first.
 */
import assert from 'node:assert/strict';
import type { Data } from '#domain/documents';
import { type FieldType, type FormField, type FormRecord, newField, newForm } from '#domain/forms/form';
import { journey } from './browser.ts';
import { put } from './business.ts';
import { type OpenBusiness, Person, until } from './person.ts';

/**
 * Makes the field's key from its name by lowering it and dropping what isn't a letter, digit or
 * underscore: "Any injury?" becomes "anyinjury". Conditions and the "#field-…" selector below rely
 * on that key. What is given in `more` comes last and wins over the defaults.
 */
const field = (name: string, type: FieldType, more: Partial<FormField> = {}): FormField => ({
  ...newField(name.toLowerCase().replace(/\W/g, '')),
  name,
  type,
  ...more,
});

/** A form of the business, at "#/forms/{id}". */
async function publish({ business }: OpenBusiness, id: string, form: Partial<FormRecord>) {
  // Every call starts again from newForm(), so settings of an earlier call with the same id aren't
  // carried over and have to be repeated, as with restrictSubmissionNo for "health". The id is the
  // name, too, unless the form brings its own.
  await business.documents.write([{ type: 'set', path: `forms/forms/forms/${id}`, data: { ...newForm(), id, name: id, ...form } }]);
}

/**
 * Reads at the moment of the call and doesn't wait for anything. After an action in the page,
 * first wait for its effect, or the result may still be the old one.
 */
const all = ({ business }: OpenBusiness, collection: string): Data[] => business.documents.query({ collection, where: [], order: [] });

/**
 * The values come in the order of the form's items, since a submission carries the form with its
 * answers in it. Without a submission the result is undefined and nothing is thrown.
 */
const answersOf = (submission: Data | undefined) => submission?.['form'].items.map(({ value }: FormField) => value);

journey('a member fills a form in, is interrupted, and finds what was sent', async ({ business, person }) => {
  // "Which one" is required, but hangs on the toggle whose key is "anyinjury". The number field is
  // marked as a phone, which matters for the member's profile further down.
  const items = [
    field('Full name', 'input_text', { required: true }),
    field('Any injury?', 'toggle'),
    field('Which one', 'text_area', {
      required: true,
      conditionalItemId: 'anyinjury',
      conditionalOperator: 'equals',
      conditionalRequiredValue: true,
    }),
    field('Mobile', 'input_number', { configurations: [{ key: 'phone', value: 'true' }] }),
  ];
  await publish(business, 'waiver', { items, restrictSubmissionNo: 1 });
  const anna = await person('member', { at: '#/forms' });
  await anna.tap('waiver');
  await anna.fill('Full name', 'Anna Smith');
  await anna.tap('Any injury?');
  await anna.fill('Which one', 'Left knee');
  // The draft has to be stored before the page is reloaded; a reload straight after typing could
  // come first and lose the answer.
  await anna.keeps('answers', 'Left knee');
  await anna.page.reload();
  await anna.see('Your answers from before are still here.');
  const injury = await anna.field('Which one');
  // The notice can show before the field has its text, so the value is polled. The loop has no
  // limit of its own: if the draft never returned, it would go on until something outside stops
  // it.
  while (!(await injury.inputValue())) await anna.page.waitForTimeout(20);
  assert.equal(await injury.inputValue(), 'Left knee');

  // Emptying a required field after the draft has come back shows that Submit checks the present
  // answers, and names the field that is missing.
  await anna.fill('Full name', '');
  await anna.tap('Submit');
  await anna.see('Still to answer: "Full name"');
  await anna.fill('Full name', 'Anna Jones');
  await anna.fill('Mobile', '0400 111 222');
  await anna.tap('Submit');
  await anna.see('Thank you for your submission.');

  const [sent, ...others] = all(business, 'formSubmissions');
  assert.deepEqual(others, []);
  // Each value keeps its type: the toggle is a boolean, and the number field gives text, with the
  // spaces as typed.
  assert.deepEqual(answersOf(sent), ['Anna Jones', true, 'Left knee', '0400 111 222']);
  assert.partialDeepStrictEqual(sent, { status: 'received', submitted: true, formId: 'waiver' });
  // A submission is stored twice under one id, for the business and below the member, and both
  // copies have to be equal.
  assert.deepEqual(business.documents.read(`users/${sent!['uid']}/forms/${sent!['id']}`), sent);

  await anna.open('#/forms/waiver');
  await anna.see('You have reached the submission limit for this form of 1 times.');

  // She moves to another number, and staff merge the form into another
  const profile = `users/${sent!['uid']}`;
  const phone = () => business.documents.read(profile)?.['phone'];
  // The number from the field marked as a phone reaches the profile, possibly only after the
  // thank-you, hence the wait.
  await until(() => phone() === '0400 111 222');
  // The new form is there before the submission points to it. Both copies of the submission then
  // change their formId in the same write that deletes the old form, so they keep agreeing.
  await publish(business, 'health', { items, restrictSubmissionNo: 1 });
  await business.documents.write([
    { type: 'merge', path: profile, data: { phone: '0400 333 444' } },
    ...[profile + '/forms', 'formSubmissions'].map((path) => put(`${path}/${sent!['id']}`, { ...sent, formId: 'health' })),
    { type: 'delete', path: 'forms/forms/forms/waiver' },
  ]);
  await anna.open('#/myforms/form/health');
  await anna.tap('health');
  await anna.see('Left knee');
  await anna.tap('Manage');
  await anna.tap('Edit');
  await anna.fill('Which one', 'Right knee');
  await anna.tap('Submit');
  await anna.see('Thank you for your submission.');
  const corrected = all(business, 'formSubmissions');
  // Editing replaces the submission and adds none, so it goes through even with a limit of 1 that
  // is already reached.
  assert.deepEqual(corrected.map(answersOf), [['Anna Jones', true, 'Right knee', '0400 111 222']]);
  // The form still holds the old number, 0400 111 222. Sending the correction must not put it back
  // over the newer one in the profile.
  assert.deepEqual([corrected[0]!['formId'], phone()], ['health', '0400 333 444']);

  // With showSubmissionEdit off, the address with the submissionId still opens the form with its
  // answers. The refusal comes on sending, and the stored answers have to be the same as before.
  await publish(business, 'health', { items, restrictSubmissionNo: 1, showSubmissionEdit: false });
  await anna.open(`#/forms/health?submissionId=${sent!['id']}`);
  // The form from before is still there, until the other one comes
  const sick = await anna.field('Which one');
  while ((await sick.inputValue()) !== 'Right knee') await anna.page.waitForTimeout(20);
  await anna.fill('Which one', 'None at all');
  await anna.tap('Submit');
  await anna.see('This has been sent already, and can’t be changed. Please contact staff.');
  await anna.expectProblem(/sent already/);
  assert.deepEqual(all(business, 'formSubmissions').map(answersOf), corrected.map(answersOf));
  await anna.open(`#/myforms/form-submission-detail?id=${sent!['id']}`);
  await anna.tap('Manage');
  // "Delete" shows that the menu is drawn. Counting "Edit" before that would give 0 for a menu
  // that isn't there yet, and the loop would end too early.
  await anna.see('Delete');
  // The page shows at first what it has known before
  while (await anna.page.getByRole('button', { name: 'Edit' }).filter({ visible: true }).count()) {
    await anna.tap('Cancel');
    await anna.seeNoMore('Delete');
    await anna.tap('Manage');
    await anna.see('Delete');
  }
});

/** As the signing page asks for it. */
async function signUp(person: Person, email: string, brings?: RegExp) {
  await person.open('#/sign');
  await person.tap('Sign up');
  if (brings) await person.see(brings);
  for (const [label, text] of Object.entries({ Email: email, 'First name': 'Anna', 'Last name': 'Smith' })) await person.fill(label, text);
  await person.fill('Password *', 'secret');
  await person.fill('Confirm Password', 'secret');
  await person.tap('Sign up');
  await person.isAt('#/location');
}

const photo = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');

journey('where the device has no room left, a half-filled form is still there when its member comes back', async ({ business, person }) => {
  await publish(business, 'health', { items: [field('Injuries', 'text_area')] });
  const anna = await person('member', { at: '#/forms' });
  await anna.page.evaluate(() => {
    // From here on every put into IndexedDB throws in this page, as with a full disk. A reload
    // would bring the real method back, so the journey only moves between '#/…' addresses, and the
    // draft that returns at the end can't have come from such a write.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('No room', 'QuotaExceededError');
    };
  });
  await anna.tap('health');
  await anna.fill('Injuries', 'Left knee');
  await anna.open('#/profile');
  // Waits until the profile is really shown, so that the form is opened anew and not merely still
  // on the screen.
  await anna.see('Phone');
  await anna.open('#/forms/health');
  await anna.shows('Injuries', 'Left knee');
  await anna.see('Your answers from before are still here.');
});

journey("a guest's form waits for the account, with its picture, and reaches nobody else", async ({ business, person }) => {
  await publish(business, 'trial', { items: [field('Photo', 'image', { required: true }), field('Injuries', 'input_text')] });
  const anna = await person('guest', { at: '#/forms/trial' });
  // Looks the field up at each call, because leaving the form and coming back may put another
  // element in its place.
  const typed = async () => (await anna.field('Injuries')).inputValue();
  await anna.fill('Injuries', 'Left knee');
  // The way to the signing page and back asks nothing and keeps the draft, whereas leaving for the
  // products brings up the question.
  await anna.open('#/sign');
  await anna.see('Sign up');
  await anna.open('#/forms/trial');
  while ((await typed()) !== 'Left knee') await anna.page.waitForTimeout(20);
  // Holds on to the field of the form as it is now. After "Leave" it has to be hidden before the
  // form is opened again, or the check for an empty field could read the old page.
  const injuries = await anna.field('Injuries');
  await anna.open('#/products');
  await anna.see('Not saved yet');
  await anna.tap('Stay');
  await anna.seeNoMore('Not saved yet');
  assert.equal(await typed(), 'Left knee');
  await anna.open('#/products');
  await anna.see('Not saved yet');
  await anna.tap('Leave');
  await injuries.waitFor({ state: 'hidden' });
  await anna.open('#/forms/trial');
  assert.equal(await typed(), '', 'the next guest reads nothing of it');
  await anna.page.locator('app-form-cta').click();
  await anna.see('Still to answer: "Photo"');
  const chooser = anna.page.waitForEvent('filechooser');
  await anna.tap('Add picture');
  await (await chooser).setFiles({ name: 'anna.png', mimeType: 'image/png', buffer: photo });
  await anna.page.locator('app-picture').filter({ visible: true }).waitFor();
  await anna.see('We get your answers as soon as you have an account.');
  // Accepts the dialogs of the browser itself, such as a question before a page is left, so that
  // the reloads below go through.
  anna.page.on('dialog', (dialog) => void dialog.accept());
  await anna.page.reload();
  await anna.see('We get your answers as soon as you have an account.');
  await anna.tap('Submit');
  await anna.see('Your answers are sent as soon as you have an account.');
  // Submit doesn't send a guest's form. The answers stay on the device, and the reload on the
  // signing page below shows that they last until there is an account.
  assert.deepEqual(all(business, 'formSubmissions'), []);
  await anna.tap('Continue');
  await anna.isAt('#/sign');
  await anna.page.reload();

  await signUp(anna, 'anna@example.com', /trial, \d/);
  while (!all(business, 'formSubmissions').length) await anna.page.waitForTimeout(50);
  const [url] = answersOf(all(business, 'formSubmissions')[0]);
  // The answer is an address by now and not the picture's data, and what it serves is still a PNG.
  assert.match(url, /^http/);
  assert.equal((await fetch(url)).headers.get('content-type'), 'image/png');

  // Only localStorage is emptied, so whatever the browser keeps elsewhere is still there when Ben
  // signs up on the same device. Anna's form must not be sent a second time in his name.
  await anna.page.evaluate(() => localStorage.clear());
  await anna.page.reload();
  await signUp(anna, 'ben@example.com');
  // Nothing visible marks that a form was not sent, so the journey gives it time to happen before
  // it counts.
  await anna.page.waitForTimeout(1500);
  assert.equal(all(business, 'formSubmissions').length, 1);
});

journey('who logs in says which of the forms on this device are theirs', async ({ business, person }) => {
  const mobile = field('Mobile', 'input_number', { configurations: [{ key: 'phone', value: 'true' }] });
  await publish(business, 'health', { items: [mobile] });
  await publish(business, 'survey', { items: [field('Mood', 'input_text')] });
  const { uid, email, password } = await business.member();
  // The names are in lower case, while the question and the submission say "Anna Smith". The phone
  // differs from the numbers typed below, so an overwritten profile would be noticed.
  const own = { firstName: 'anna', lastName: 'smith', phone: '0400 111 222' };
  await business.documents.write([{ type: 'merge', path: `users/${uid}`, data: own }]);
  const anna = await person('guest');
  const send = async (form: string, label: string, text: string) => {
    await anna.open(`#/forms/${form}`);
    await anna.fill(label, text);
    await anna.tap('Submit');
    await anna.see('Your answers are sent as soon as you have an account.');
  };
  const logIn = async () => {
    await anna.tap('Continue');
    await anna.tap('Sign in');
    await anna.fill('Email', email);
    await anna.fill('Password', password);
    await anna.page.keyboard.press('Enter');
  };
  await send('health', 'Mobile', '0400 333 444');
  await logIn();
  await anna.see(/^Send “health, \d.+” as Anna Smith\?/);
  // Half a second in which a form sent without asking would arrive. The reload then shows that the
  // question comes again as long as it is unanswered.
  await anna.page.waitForTimeout(500);
  assert.deepEqual(all(business, 'formSubmissions'), [], 'nothing goes along unasked');
  anna.page.on('dialog', (dialog) => void dialog.accept());
  await anna.page.reload();
  await anna.see(/^Send “health/);
  await anna.tap('Send');
  await anna.see('Your answers are sent.');
  const sent = () => all(business, 'formSubmissions').map(({ uid, name, form }) => [uid, name, form.items[0].value]);
  assert.deepEqual(sent(), [[uid, 'Anna Smith', '0400 333 444']]);
  // The profile had a number already, and the one in the form, 0400 333 444, doesn't replace it.
  assert.equal(business.documents.read(`users/${uid}`)?.['phone'], own.phone);

  // Starts over as a guest on the same device, this time with two forms that wait.
  await anna.page.evaluate(() => localStorage.clear());
  await anna.page.reload();
  await send('health', 'Mobile', '0400 555 666');
  await send('survey', 'Mood', 'Good');
  await logIn();
  await anna.see('Send these as Anna Smith?');
  // The boxes are ticked from the start, so this click takes "health" out. Only "Good" joins the
  // number sent earlier, and 0400 555 666 never arrives.
  await anna.page.getByRole('checkbox', { name: /^health/ }).click();
  await anna.tap('Send');
  await anna.see('Your answers are sent.');
  assert.deepEqual(all(business, 'formSubmissions').flatMap(answersOf).sort(), ['0400 333 444', 'Good']);
});

journey('who signs up in the middle of a form finds it half-filled when they come back', async ({ business, person }) => {
  await publish(business, 'health', { items: [field('Injuries', 'text_area')] });
  const anna = await person('guest', { at: '#/forms/health' });
  await anna.fill('Injuries', 'Left knee');
  // The form was never submitted, so signing up must not send it but hand the draft on to the new
  // account.
  await signUp(anna, 'anna@example.com');
  await anna.open('#/forms/health');
  await anna.shows('Injuries', 'Left knee');
});

journey('in slides, the keyboard stays with the question, and nothing is answered that nobody has chosen', async ({ business, person }) => {
  const required = { required: true };
  const items = [field('Any injury?', 'toggle', required), field('Born', 'date', required), field('Mood', 'input_text')];
  await publish(business, 'health', { displaySlides: true, items });
  const anna = await person('member', { at: '#/forms/health', width: 1280 });
  const next = anna.page.locator('ion-footer').getByRole('button', { name: 'Next' });
  await next.click();
  await anna.tap('No');
  await anna.page.getByRole('button', { name: 'No', pressed: true }).waitFor();
  // While the slides still move, the position of a question changes by itself. It can only be
  // compared once swiper has come to rest.
  await anna.page.waitForFunction(() => {
    const slides = document.querySelector<HTMLElement & { swiper?: { animating: boolean } }>('swiper-container');
    return slides?.swiper?.animating === false;
  });
  const place = () => anna.page.locator('#field-anyinjury').boundingBox();
  const before = await place();
  // Browsers scroll to what gets the focus, which could push the slides aside. The question has to
  // be in the same place half a second after Tab.
  await anna.page.keyboard.press('Tab');
  await anna.page.waitForTimeout(500);
  assert.deepEqual(await place(), before);
  await next.press('Enter');
  // The button has this name only as long as no date is chosen, so its disappearance shows that
  // "Done" has set one.
  const born = anna.page.getByRole('button', { name: 'Born: Choose' });
  await born.click();
  await anna.tap('Done');
  await born.waitFor({ state: 'hidden' });
  await next.press('Enter');
  await anna.fill('Mood', 'Good');
  await next.press('Enter');
  await anna.page.locator('app-form-cta').filter({ visible: true }).first().click();
  await anna.see('Thank you for your submission.');
  const [injury, day, mood] = answersOf(all(business, 'formSubmissions')[0]);
  // "No" counts as an answer to a required toggle and is stored as false. No particular date was
  // picked, so the check asks only for a string.
  assert.deepEqual([injury, typeof day, mood], [false, 'string', 'Good']);
});

journey('a guest reads that a form is too large to last through a reload, which leaves the others alone', async ({ business, person }) => {
  await publish(business, 'waiver', { items: [field('Injuries', 'input_text')] });
  await publish(business, 'trial', { items: [field('Film', 'file')] });
  const anna = await person('guest', { at: '#/forms/waiver' });
  // The text begins like a data URL but is an ordinary answer, and has to arrive letter for
  // letter.
  await anna.fill('Injuries', 'data: none');
  await anna.tap('Submit');
  await anna.see('Your answers are sent as soon as you have an account.');
  await anna.open('#/forms/trial');
  const chooser = anna.page.waitForEvent('filechooser');
  await anna.tap('Add file');
  await (await chooser).setFiles({ name: 'film.mp4', mimeType: 'video/mp4', buffer: Buffer.alloc(9_000_000) });
  await anna.see('film.mp4');
  await anna.tap('Submit');
  // The warning comes on submitting and again on the signing page, in time to sign up without a
  // reload.
  await anna.see('"trial" is too large to last through a reload.');
  await anna.tap('Continue');
  await anna.isAt('#/sign');
  await anna.tap('Sign up');
  await anna.see('"trial" is too large to last through a reload.');
  anna.page.on('dialog', (dialog) => void dialog.accept());
  await anna.page.reload();
  await signUp(anna, 'anna@example.com', /waiver, \d/);
  await until(() => all(business, 'formSubmissions').length > 0);
  // After the reload only the small form is left to send. The film is gone, and that hasn't kept
  // the other one from arriving.
  assert.deepEqual(all(business, 'formSubmissions').map(answersOf), [['data: none']]);
});

journey('members keep records of their own, in the order that they like', async ({ business, person }) => {
  // With `object` set, the form describes records that are listed at '#/objects/goals'. They are
  // sorted by "index", so moving a record by hand has to change that value.
  await publish(business, 'goals', {
    object: true,
    object_type: 'user_display',
    object_heading_property: 'goal',
    object_sort_byproperty: 'index',
    object_sort_direction: 'asc',
    object_nonemessage: 'Set yourself one.',
    items: [field('Goal', 'input_text', { required: true }), field('Reached', 'toggle', { value: false })],
  });
  const anna = await person('member', { at: '#/objects/goals' });
  await anna.see('Set yourself one.');
  for (const goal of ['Run', 'Swim']) {
    await anna.tap('Add');
    await anna.fill('Goal', goal);
    await anna.page.locator('app-form-cta ion-button').filter({ visible: true }).click();
    await anna.see(goal);
    // The list must be back before the next turn, which begins with its "Add" button.
    await anna.isAt('#/objects/goals');
  }
  await anna.tap('Options');
  await anna.tap('Reorder');
  // Moves the second record up by keyboard: Run, Swim becomes Swim, Run.
  await anna.page.getByRole('button', { name: /^Move record 2/ }).press('ArrowUp');
  await anna.tap('Save');
  await anna.seeNoMore('Reorder');
  const rows = anna.page.locator('app-list-row h3').filter({ visible: true });
  // allInnerTexts reads at once and doesn't wait, so the first row has to show the new order
  // before all rows are compared.
  await rows.first().filter({ hasText: 'Swim' }).waitFor();
  assert.deepEqual(await rows.allInnerTexts(), ['Swim', 'Run']);
  await anna.tap('Swim');
  await anna.tap('Manage');
  await anna.tap('Delete');
  await anna.see('Delete “Swim”?');
  // The first "Delete" is in the menu and only asks; this one answers the question.
  await anna.tap('Delete');
  await anna.isAt('#/objects/goals');
  await anna.seeNoMore('Swim');

  // Where there is only one, its list is never seen, nor come back to
  const oneEach = { object: true, object_heading_property: 'motto', items: [field('Motto', 'input_text')] };
  await publish(business, 'motto', { ...oneEach, object_type: 'user', object_limit: 1 });
  await anna.open('#/objects');
  await anna.tap('motto');
  await anna.isAt('#/objects/motto/add');
  await anna.fill('Motto', 'Slowly');
  await anna.page.locator('app-form-cta ion-button').filter({ visible: true }).click();
  await anna.isAt('#/objects');
  await anna.tap('motto');
  const motto = await anna.field('Motto');
  while (!(await motto.inputValue())) await anna.page.waitForTimeout(20);
  assert.equal(await motto.inputValue(), 'Slowly');

  // A second one would hide it
  const kept = `users/${business.accounts.find('member1@example.com')!.uid}/custom/user/motto`;
  await anna.open('#/objects');
  await anna.page.locator('app-list-row').filter({ visible: true, hasText: 'motto' }).waitFor();
  // Opens the page for a new record by its address although one exists and the limit is 1. Saving
  // has to change that record, "Slowly" to "Slowly on", and leave the count at 1.
  await anna.open('#/objects/motto/add');
  await anna.fill('Motto', 'Slowly on');
  await anna.page.locator('app-form-cta ion-button').filter({ visible: true }).click();
  await until(() => all(business, kept)[0]?.['motto'] === 'Slowly on');
  assert.equal(all(business, kept).length, 1);
  await anna.isAt('#/location');
  // Puts a second record past the limit straight into the documents. The page then has to list
  // both instead of opening just one.
  await business.documents.write([put(`${kept}/older`, { motto: 'Calmly', index: 1 })]);
  await anna.open('#/objects/motto');
  await anna.see('Slowly on');
  await anna.see('Calmly');
});

/**
 * In both cases the first sending reaches the business, but the page never hears of it. If nothing
 * was changed, sending again must not add a second submission. If the answer was changed and
 * editing is off, the first stays and the change arrives beside it.
 */
const triedAgain = [
  { title: 'a form whose answer was lost is sent once, also after a reload', restrictSubmissionNo: 1, changed: null },
  {
    title: 'a form whose answer was lost stays as it arrived, and what was changed since is sent, too',
    showSubmissionEdit: false,
    changed: 'Better',
  },
];
// Whatever isn't the title or the change goes into the form as a setting, such as
// restrictSubmissionNo.
for (const { title, changed, ...limit } of triedAgain) {
  journey(title, async ({ business, person }) => {
    await publish(business, 'survey', { items: [field('Mood', 'input_text')], ...limit });
    const anna = await person('member', { at: '#/forms' });
    // Has to be in place before the form is sent. The function it gives back ends the loss, and is
    // called after the reload so that the second try gets its answer.
    const hearAgain = await anna.losesAnswersTo('Good');
    await anna.tap('survey');
    await anna.fill('Mood', 'Good');
    await anna.keeps('answers', 'Good');
    // Until it is known how often she has sent it, a press does nothing
    await anna.page.locator('app-form-cta:not([role])').filter({ visible: true }).first().waitFor();
    await anna.tap('Submit');
    // The page can't tell that the form has arrived, so the documents are asked. Reloading earlier
    // could cut off the sending itself.
    await until(() => all(business, 'formSubmissions').length > 0);
    anna.page.on('dialog', (dialog) => void dialog.accept());
    await anna.page.reload();
    hearAgain();
    await anna.see('Your answers from before are still here.');
    if (changed) await anna.fill('Mood', changed);
    await anna.tap('Submit');
    await anna.see('Thank you for your submission.');
    // Sorted, as the order of the submissions doesn't matter: "Better" and "Good" after a change,
    // a single "Good" without one.
    assert.deepEqual(all(business, 'formSubmissions').flatMap(answersOf).sort(), changed ? [changed, 'Good'] : ['Good']);
  });
}

journey('a form that is filled in twice at once, for two children, is sent twice', async ({ business, person }) => {
  await publish(business, 'health', { items: [field('Child', 'input_text')] });
  const mia = await person('member', { at: '#/forms/health' });
  await mia.fill('Child', 'Ana');
  await mia.keeps('answers', 'Ana');
  // A second tab in the same browser context shares its storage, and so starts from the draft of
  // the first. Each tab must still count as a form of its own, though the names differ by one
  // letter.
  const other = new Person(await mia.page.context().newPage());
  await other.page.goto(mia.page.url());
  await other.see('Your answers from before are still here.');
  await other.fill('Child', 'Anna');
  for (const tab of [mia, other]) {
    // Browsers may slow down tabs in the background, so each is brought to the front before it
    // sends.
    await tab.page.bringToFront();
    await tab.tap('Submit');
    await tab.see('Thank you for your submission.');
  }
  const sent = all(business, 'formSubmissions').flatMap(answersOf);
  assert.deepEqual(sent.sort(), ['Ana', 'Anna']);
});

journey('what was answered about a child stays when staff call the question otherwise', async ({ business, person }) => {
  const food = field('Food', 'input_text');
  const child = { subordinate: true, items: [field('Name', 'input_text'), food] };
  await publish(business, 'child', child);
  // The field holds a list of children, and its form_id names the form that each entry is filled
  // in with.
  await publish(business, 'family', { items: [field('Children', 'array', { configurations: [{ key: 'form_id', value: 'child' }] })] });
  const anna = await person('member', { at: '#/forms/family' });
  // The page below the modal has an "Add" of its own, so buttons are looked up in the modal only,
  // by their exact name.
  const press = (name: string) => anna.page.locator('ion-modal').getByRole('button', { name, exact: true }).click();
  await anna.tap('Add');
  await anna.fill('Name', 'Mia');
  await anna.fill('Food', 'PEANUTS');
  await press('Close');
  await anna.see('Not saved yet');
  await anna.tap('Stay');
  await anna.seeNoMore('Not saved yet');
  await press('Add');
  await anna.tap('Submit');
  await anna.see('Thank you for your submission.');

  // The question keeps its key "food" and is only called otherwise, while formerItems still lists
  // it under the old name.
  await publish(business, 'child', { ...child, items: [child.items[0]!, { ...food, name: 'Allergies' }], formerItems: [food] });
  await anna.open('#/myforms/form/family');
  await anna.tap('family');
  await anna.see('PEANUTS');
  await anna.tap('Manage');
  await anna.tap('Edit');
  await anna.tap('Children 1');
  await anna.see('PEANUTS');
  await anna.fill('Allergies', 'Nuts');
  await press('Save');
  await anna.tap('Submit');
  await anna.see('Thank you for your submission.');
  const [sent] = all(business, 'formSubmissions');
  const own = business.documents.read(`users/${sent!['uid']}/forms/${sent!['id']}`)!;
  // A child's answers are stored under the names of the questions. "Nuts" therefore goes to
  // "Allergies", and "PEANUTS" stays under "Food", where it was given.
  const mia = { Name: 'Mia', Allergies: 'Nuts', Food: 'PEANUTS' };
  // The nesting is one list per submission, in it the value of the only field, and in that one
  // child. The member's copy has to match the one of the business.
  assert.deepEqual([answersOf(sent), answersOf(own)], [[[mia]], [[mia]]]);
});
