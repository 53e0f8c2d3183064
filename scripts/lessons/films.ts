/*
 * Holds the script of each lesson as a function that drives a Guide, and fills the business in
 * which it is filmed. Every lesson gets a business of its own, furnished before its function is
 * looked up by id and run, so what one adds can't turn up in another. Steps are awaited one by one
 * because their pictures go into the film in that order. A spoken line stays above the pictures
 * that follow until the next line replaces it. Names that are tapped have to match what the app
 * shows of the data in that business.
 */
import { newBookable } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { newProduct } from '#domain/products';
import type { Business } from '../../server/business.ts';
import type { LessonId } from '../../server/maker/lessons.ts';
import type { Guide } from './guide.ts';

/** What each lesson shows. */
export const films: Record<LessonId, (guide: Guide) => Promise<void>> = {
  async 'first-steps'(guide) {
    // Going to a page adds no picture, so the film begins with the line after it. With a tap in
    // between, its pictures would have no text above them, as a Guide starts with an empty one.
    await guide.open('#/controls');
    // Reading time is 1.5 seconds and 0.055 more for each character: these 56 make 4.58 seconds,
    // or 46 frames at ten a second. Longer words make a longer film by themselves.
    await guide.say('Here you run your business: members, sales and messages.');
    // A tap whose press was noted takes 17 frames: six of the screen before it, five in which the
    // spot spreads, and six of what came of it. They still carry the line before, so words about
    // the new page come after the tap.
    await guide.tap('Editor');
    await guide.say('And here you build the app that your members see.');
    await guide.tap('Bookables');
    await guide.say('Each tile opens a list. The plus at the top adds something new.');
    await guide.tap('Help');
    await guide.say('The question mark tells what a page is for.');
    await guide.tap('Lessons');
    await guide.say('And it leads to the lessons about it. Tick them off as you go.');
  },

  async look(guide) {
    await guide.open('#/theme/manager?mode=detail');
    await guide.say('Your app wears your colours. Choose the main one first.');
    await guide.tap('Primary');
    await guide.tap('Suggested');
    await guide.say('Take one of these, or type your own.');
    // Found by its text, so the suggestions have to show the colour in just this spelling.
    await guide.tap('#b3364a');
    await guide.say('You see at once how it looks. Your members see it when you save.');
    await guide.tap('Save');
    // Guide waits here until the screen differs from the one before and two looks in a row are
    // equal. A page that looked the same would cost all 40 looks, at least 16 seconds, though none
    // of that waiting gets onto the film.
    await guide.open('#/location');
    await guide.say('Buttons, links and icons follow by themselves.');
  },

  async menus(guide) {
    await guide.open('#/controls/navigation');
    await guide.say('Decide how your members get around.');
    await guide.tap('Tabbar');
    await guide.say('These stand at the foot of every page. Keep them to what people need most.');
    await guide.tap('Shop');
    await guide.say('Each has a name, an icon, and the page that it opens.');
    await guide.tap('Close');
    await guide.open('#/profileSettingsManager');
    await guide.say('What members find in their profile is a list of the same kind.');
  },

  async places(guide) {
    await guide.open('#/location/manager');
    await guide.say('Every place where you work has its own page, hours and staff.');
    // Furnish writes no place, so this has to be the name of the one that a new business comes
    // with.
    await guide.tap('Studio aud -- Australia/Sydney');
    await guide.say('Give it the name that your members know.');
    await guide.tap('Hours');
    await guide.say('Set when you are open. Members see it, and can only book then.');
    await guide.tap('Location');
    await guide.say('With the address, people find you on the map.');
  },

  async pages(guide) {
    await guide.open('#/contentManager/add');
    await guide.say('A page can tell anything: a welcome, a price list, a course.');
    await guide.fill('Heading', 'Welcome to the studio');
    await guide.say('Give it a heading and a few words.');
    await guide.tap('Add');
    await guide.say('Then fill it with texts, pictures and buttons, and put it into a menu.');
  },

  async classes(guide) {
    await guide.open('#/bookables/manager/add');
    await guide.say('Whatever people can book is a bookable. Let us add a class.');
    await guide.tap('Type');
    await guide.tap('Class');
    // Text with letters is typed in three pieces of 0.3 seconds each: "Morn", "Morning " and
    // "Morning yoga".
    await guide.fill('Name', 'Morning yoga');
    await guide.tap('Recurrings');
    await guide.say('Say once when it takes place, and the dates come by themselves.');
    await guide.tap('Add Recurring');
    await guide.tap('Monday');
    await guide.tap('Thursday');
    // Without a letter in it, a value goes in as a whole, so the field never holds half a time.
    await guide.fill('Time', '07:30');
    await guide.fill('Capacity', '12');
    await guide.say('Twice a week, for twelve people.');
    // The recurring goes into the bookable first, and the bookable is added after it. The list
    // that is opened next is to show the class, so both taps have to stay before it.
    await guide.tap('Add');
    await guide.tap('Add bookable');
    await guide.open('#/bookables');
    await guide.say('Your members find it here, and book by themselves.');
    await guide.open('#/bookings/manager');
    await guide.say('Who has booked stands under Bookings.');
  },

  async products(guide) {
    await guide.open('#/products/manager/add');
    await guide.say('Anything that you sell is a product.');
    await guide.fill('Name', 'Water bottle');
    await guide.fill('Description', 'Keeps your drink cold.');
    await guide.fill('Price', '18');
    await guide.say('A name and a price are enough. Pictures sell better.');
    await guide.tap('Inventory');
    await guide.say('Count your stock, and the app stops selling when there is none left.');
    await guide.tap('Add');
    await guide.open('#/products');
    await guide.say('Once it is added, your members find it in the shop.');
  },

  async subscriptions(guide) {
    await guide.open('#/subscribables/manager/add');
    await guide.say('Members who come often like to pay once a month.');
    await guide.fill('Title', 'Unlimited classes');
    await guide.fill('Amount', '89');
    await guide.say('Name what they get, and what it costs.');
    await guide.tap('Plans');
    await guide.say('Further plans can cost something else, by the week or the year.');
    // The form is left without a tap that adds it, so nothing after this may count on "Unlimited
    // classes" being there.
    await guide.open('#/subscriptions/manager');
    await guide.say('Who has subscribed, and who has paid, is under Subscriptions.');
  },

  async people(guide) {
    await guide.open('#/controls/users');
    await guide.say('Everybody with an account is here. Type a few letters to find somebody.');
    // The record has "anna" and "bell" in small letters. The tap counts on the app showing them
    // with capitals.
    await guide.tap('Anna Bell');
    await guide.say('See what they have booked and bought, and keep notes about them.');
    await guide.open('#/controls/crm');
    await guide.say('What you still have to do for a member is a task.');
    await guide.open('#/usergroups/manager/add');
    await guide.fill('Name', 'Beginners');
    await guide.say('And a segment brings people together, to write to all of them or to show them more.');
  },

  async messages(guide) {
    await guide.open('#/supportStaffIndex');
    await guide.say('When members ask something, it waits for you under Chats.');
    // She is in this list because furnish has put a message of hers into her support collection.
    // Without it there would be no chat to open.
    await guide.tap('Anna Bell');
    await guide.fill('Message', 'Yes, from nine to five.');
    await guide.tap('Send');
    await guide.say('Your answer reaches their phone at once.');
    await guide.open('#/notifications/send/add?mode=push');
    await guide.fill('Title', 'New classes');
    // The message is only written. No tap sends it, and the lesson ends on the filled form.
    await guide.fill('Body', 'Morning yoga starts on Monday. Book your place!');
    await guide.say('To tell everybody, write a push message, now or for later.');
  },

  async forms(guide) {
    await guide.open('#/form-manager/add');
    await guide.say('A form asks your members what you need to know.');
    await guide.fill('Name', 'Health check');
    await guide.tap('Fields');
    await guide.tap('Add a field');
    await guide.say('Choose how they answer.');
    await guide.tap('Text');
    // This is the name of the new field, while the one above was that of the form. It has to wait
    // until "Text" is chosen.
    await guide.fill('Name', 'Any injuries?');
    await guide.tap('Add');
    await guide.say('Add as many fields as you like, then the form itself.');
    // The same word as two steps before, but now for the form: the first tap added the field.
    await guide.tap('Add');
    await guide.say('What people send you is under Submissions.');
  },

  async counter(guide) {
    await guide.open('#/pos');
    await guide.say('Somebody stands in front of you and wants to pay? Use the point of sale.');
    await guide.tap('Products');
    await guide.say('Choose what they take.');
    // The product that furnish stores as "yoga mat". Whoever renames it there has to change this
    // step too.
    await guide.tap('Yoga mat');
    await guide.tap('Add to transaction');
    await guide.tap('Step 2');
    await guide.say('Say who they are, so that it counts for their rewards.');
    await guide.tap('Step 3');
    await guide.say('Then take the money, in cash or by card.');
  },

  async checkout(guide) {
    await guide.open('#/controls/checkout');
    await guide.say('Here you decide how your members pay and get their things.');
    await guide.open('#/checkout/manager/shipping-methods/add');
    await guide.fill('Name', 'By post');
    await guide.fill('Price', '8');
    await guide.say('Offer to send it, or to pick it up. Each way has its price.');
    await guide.open('#/checkout/manager/discount/add?mode=store');
    await guide.fill('Name', 'Spring');
    // Cut by length and rounded up, these eight characters appear as "SPR", "SPRING" and
    // "SPRING20".
    await guide.fill('Code', 'SPRING20');
    await guide.say('Who types this code at the checkout pays 20 % less.');
    await guide.open('#/checkout/manager/ordering');
    await guide.say('And you can say who may order at all.');
  },

  async automations(guide) {
    await guide.open('#/controls/autoprocess-manager/add');
    await guide.say('What you do again and again, the app can do for you.');
    await guide.fill('Name', 'Thank new members');
    // This tab and the next are only looked at: no trigger or process is chosen, and the
    // automation isn't added.
    await guide.tap('Triggers');
    await guide.say('A trigger says when: after a sign-up, a booking or an order.');
    await guide.tap('Processes');
    await guide.say('A process says what happens then, at once or some days later.');
    await guide.open('#/controls/integrations');
    await guide.say('Connect your card, mail and SMS services here. Webhooks tell other systems.');
  },

  async tools(guide) {
    await guide.open('#/controls/tools');
    await guide.say('These tools bring people back.');
    await guide.open('#/rewardprogram/manager/add');
    await guide.say('A counter collects stamps or points, and gives something for them.');
    await guide.open('#/note-collection-manager/add');
    await guide.say('In a note book, members or staff write down how it goes.');
    await guide.open('#/timer-manager/add');
    await guide.say('And a sequence leads through a workout, one interval after the other.');
  },

  async together(guide) {
    await guide.open('#/interactor/manager/add');
    await guide.say('An interactor is a room in which your members talk to each other.');
    await guide.fill('Name', 'Running group');
    await guide.open('#/engager/manager/add');
    await guide.say('An engager lets them react, comment and rate.');
    await guide.open('#/relator/add');
    await guide.say('And with a relator, several members share one record, as a team or a family does.');
  },

  async code(guide) {
    await guide.open('#/pages-manager/add');
    await guide.say('If you or somebody you know writes code, a page can do anything.');
    await guide.fill('Title', 'Our story');
    await guide.tap('Body');
    await guide.say('The body is HTML. Styles and scripts have tabs of their own.');
    await guide.open('#/pages-manager');
    await guide.say('Only use code that you trust: it runs for every member.');
  },
};

/**
 * Whoever calls this passes Anna's uid, since the names are fixed to hers. What is in `more` comes
 * last and would win over the fields before it.
 */
const said = (uid: string, more: Data): Data => ({ uid, customerUid: uid, firstName: 'anna', lastName: 'bell', ...more });

/** A business in which something has happened already. */
export async function furnish({ accounts, documents }: Business) {
  // Anna has to stay first, because the first account is the one that gets the message below.
  const people = [
    ['anna', 'bell'],
    ['tom', 'reed'],
    ['mia', 'chen'],
  ];
  // Promise.all gives the results in the order of `people`, whichever account is done first, so
  // the first one is Anna's. It is her uid, which the path and the data of her message need.
  const [anna] = await Promise.all(
    people.map(([firstName, lastName]) => accounts.create({ email: `${firstName}@example.com`, record: { firstName, lastName } })),
  );
  // The id is the last part of the path, as "mat" for "products/mat". An id within `data` would
  // replace it, as that is spread after it.
  const set = (path: string, data: Data) => ({ type: 'set' as const, path, data: { id: path.split('/').at(-1), ...data } });
  // Comes after the accounts, as one of the paths contains a uid that exists only then. The
  // defaults of a new product or bookable are spread first, so that the values given here win.
  await documents.write([
    set('products/mat', { ...newProduct(), title: 'yoga mat', price: 45, basePrice: 45 }),
    set('bookables/bookables/bookables/yoga', { ...newBookable(), name: 'yoga', type: 'recurring' }),
    set(`users/${anna}/support/hello`, said(anna!, { staff: false, messageType: 'text', messageContent: 'Are you open on Monday?' })),
  ]);
}
