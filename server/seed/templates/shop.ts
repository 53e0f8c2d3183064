/*
 * Builds the records of a template for a shop with workshops. The constants are worked out once,
 * from top to bottom, when the module loads, so a collection has to stand above the items that
 * take its id, and the items above the links and rewards that use them. The exported template then
 * sorts them by kind under built. Later changes find stored records by these ids and compare pages
 * and menus with what is built here, so an edit to either also decides which earlier copies still
 * count as unchanged.
 */
import { firstNotifications, newAppointmentItem, newBookable, newBookableCollection } from '#domain/bookables';
import { features } from '#domain/collections';
import { newContentContainer } from '#domain/content';
import { newForm, newFormCollection } from '#domain/forms/form';
import { newProduct, newProductCollection } from '#domain/products';
import { newRewardProgram, newRewardProgramGroup } from '#domain/rewards';
import { newSubscribable, newSubscribableCollection } from '#domain/subscriptions';
import { entry, myBookings } from '../theme.ts';
import {
  type Template,
  booked,
  choices,
  claims,
  doors,
  earns,
  listing,
  picture,
  question,
  sections,
  stackAddress,
  tile,
  ways,
  weekly,
  welcome,
} from './template.ts';

/**
 * Its id serves twice: for the address at which the menu starts and, through sections, for the
 * pages inside it.
 */
const home = newContentContainer({ id: 'shopHome', title: 'Home', icon: 'home', displayProperty: 'stack', backgroundColorOne: null });
const start = stackAddress(home.id);

/**
 * The defaults come first in the spread, so the fields named here win. The photo is given as a
 * short name, which picture turns into the stored value.
 */
const collection = (id: string, index: number, name: string, icon: string, photo: string, description: string) => ({
  ...newProductCollection(),
  id,
  index,
  name,
  icon,
  photo: picture(photo),
  description,
});

/**
 * Passed whole to product below, which takes both the id and the name from it.
 */
const cosy = collection('shopCosy', 1, 'For cosy evenings', 'cafe', 'mug', 'Candles, mugs and all that makes a home warm.');
const everyDay = collection('shopEveryDay', 2, 'For every day', 'bag-handle', 'bag', 'Things to write in, carry and use for years.');

/**
 * A product stores the name of its collection next to the id. Taking both from the same object
 * keeps them from drifting apart. The price goes into basePrice as well, so a candle has 24 in
 * both.
 */
const product = (
  id: string,
  { id: shelf, name }: typeof cosy,
  index: number,
  title: string,
  price: number,
  image: string,
  text: string,
) => ({
  ...newProduct(),
  id,
  index,
  title,
  price,
  basePrice: price,
  collection: shelf,
  collectionName: name,
  imageUrls: [picture(image)],
  description: text,
});

/**
 * The index counts on across both collections, from 1 to 4, instead of starting again in the
 * second. The stamp card below goes through this list, so a product added here earns stamps
 * without further changes.
 */
const products = [
  product('shopCandle', cosy, 1, 'Candle', 24, 'candle', 'Poured by hand, burns for forty hours.'),
  product('shopMug', cosy, 2, 'Mug', 18, 'mug', 'Holds a big coffee, and no two are quite the same.'),
  product('shopNotebook', everyDay, 3, 'Notebook', 16, 'notebook', 'Plain pages that lie flat. With a pencil.'),
  product('shopBag', everyDay, 4, 'Cotton bag', 12, 'bag', 'Strong enough for a week’s shopping.'),
];

/**
 * The group for both workshops and advice. The links to booking lead here, not to one of the two.
 */
const visits = { ...newBookableCollection(), id: 'shopVisits', index: 1, name: 'Workshops & advice', icon: 'calendar' };
/**
 * Shared by both, and spread after the defaults of newBookable so that it replaces them. Placed
 * before them, the group would be at the mercy of the defaults.
 */
const inVisits = { group: visits.id, allowUserCancel: true, userCantCancelWithinXDaysPrior: 1 };

/**
 * Each call of weekly makes one series with its own price and number of places. The type and the
 * argument of firstNotifications have to name the same kind, as the notifications are made for it.
 * The craft hour gives no duration and leaves that to weekly.
 */
const workshops = {
  ...newBookable(),
  ...inVisits,
  id: 'shopWorkshops',
  index: 1,
  name: 'Workshops',
  type: 'recurring',
  image: picture('workshop'),
  statusNotifications: firstNotifications('recurring'),
  description: 'Make something with your own hands. Everything you need is here, and you take home what you made.',
  recurranceConfigs: [
    weekly('shopCandles', ['tuesday'], '18:30', {
      name: 'Pour your own candle',
      price: 35,
      capacity: 8,
      duration: 90,
      description: 'Choose a scent and a jar, and leave with two candles.',
    }),
    weekly('shopPainting', ['thursday'], '18:30', {
      name: 'Paint a mug',
      price: 30,
      capacity: 8,
      duration: 90,
      description: 'We fire it for you, and it’s ready a week later.',
    }),
    weekly('shopChildren', ['saturday'], '10:30', {
      name: 'Craft hour for children',
      price: 12,
      capacity: 10,
      description: 'From five years on. There’s coffee for the parents.',
    }),
  ],
};

/**
 * Appointments instead of fixed dates. The default ongoingOptions are spread again inside, because
 * the outer spread isn't deep: a plain object here would replace them whole and lose the options
 * that aren't named. Both kinds of advice state a price of 0 instead of relying on the default.
 */
const advice = {
  ...newBookable(),
  ...inVisits,
  id: 'shopAdvice',
  index: 2,
  name: 'Personal advice',
  type: 'ongoing',
  image: picture('advice'),
  statusNotifications: firstNotifications('ongoing'),
  description: 'Half an hour just for you, with a cup of something warm.',
  ongoingOptions: {
    ...newBookable().ongoingOptions,
    limitWeeks: 4,
    bookableItems: [
      {
        ...newAppointmentItem('shopGift'),
        name: 'Help with a gift',
        description: 'Tell us about them, we find the right thing.',
        price: 0,
      },
      { ...newAppointmentItem('shopRoom'), name: 'Help with a room', description: 'Bring a few photos.', price: 0 },
    ],
  },
};

/**
 * A group with a single box in it. The links use the group's id, so a second box would need no new
 * link.
 */
const boxes = { ...newSubscribableCollection(), id: 'shopBoxes', index: 1, name: 'Surprise box', icon: 'gift' };

/**
 * The interval is marked as const because it would otherwise widen to string and no longer fit a
 * type that allows certain intervals.
 */
const box = {
  ...newSubscribable(),
  id: 'shopBox',
  title: 'Surprise box',
  image: picture('box'),
  groupId: boxes.id,
  cta: 'Surprise me',
  showUnsubscribe: true,
  // A start, which whoever installs it is asked about
  amount: 35,
  interval: 'month' as const,
  description: 'A box of small things we love, different every time. Pick it up whenever you come by.',
};

const forms = { ...newFormCollection(), id: 'shopForms', index: 1, name: 'Forms', icon: 'checkbox' };

/**
 * The collection is what makes the form findable for staff, and what collectTemplates gives to
 * copies that came without one. The question ids have to differ from each other, as answers and
 * conditions can refer to them. Only the first question is explicitly required here.
 */
const wish = {
  ...newForm(),
  id: 'shopWish',
  collection: forms.id,
  index: 1,
  name: 'Looking for something?',
  icon: 'search',
  description: 'Tell us what you have in mind. We look for it, and write to you.',
  submitCta: 'Send',
  submissionMessage: 'Thank you! We’ll write to you soon.',
  items: [
    question('shopWhat', 'text_area', 'What are you looking for?', { required: true }),
    question('shopFor', 'radio_select', 'Who is it for?', { configurations: choices('radio', ['For me', 'A gift']) }),
    question('shopBy', 'input_text', 'By when do you need it?'),
  ],
};

/**
 * Stands before the card, which takes its id as groupId.
 */
const cards = { ...newRewardProgramGroup(), id: 'shopCards', index: 1, name: 'Loyalty cards', icon: 'gift' };

/**
 * All four products earn a stamp, and two of them can be had for ten, which makes six
 * configurations. The ten appears in requiredStamps, in claims and in the description, so a change
 * has to reach all three. The two gifts are picked by id: renaming shopMug without changing the
 * filter would drop it from the gifts without an error.
 */
const stamps = {
  ...newRewardProgram({ name: 'Stamp card' }),
  id: 'shopStamps',
  groupId: cards.id,
  index: 1,
  icon: 'gift',
  rewardUnit: 'stamp',
  rewardUnitPlural: 'stamps',
  requiredStamps: 10,
  displayRequiredStamps: true,
  description: 'A stamp for everything you buy. Ten of them get you a mug or a cotton bag.',
  rewardProgramAssetConfigs: [
    ...products.map((one) => earns('product', one)),
    ...products.filter(({ id }) => id === 'shopMug' || id === 'shopBag').map((one) => claims(10, 'product', one)),
  ],
};

/**
 * Built from the ids, here “/groups/shopVisits”, so that tiles and menu entries follow when an id
 * changes.
 */
const book = `/groups/${visits.id}`;
/**
 * Leads to the group “/subscribablegroups/shopBoxes”, not to the box itself.
 */
const toBoxes = `/subscribablegroups/${boxes.id}`;
/**
 * Used by a tile on the first page and by the menu, so both open the same form.
 */
const toWish = `/forms/${wish.id}`;

/** Things to buy, and reasons to come by. */
export const shop: Template = {
  id: 'shop',
  about: {
    name: 'Shop and workshops',
    industry: 'Shop bag-handle',
    icon: 'bag-handle',
    index: 2,
    description:
      'A home page, two collections of products, weekly workshops, personal advice, a surprise box to subscribe to, a form for wishes ' +
      'and a stamp card. Change whatever you like later.',
  },
  built: {
    content_container: [home],
    content: sections(home, [
      {
        heading: 'Welcome',
        ctas: [
          booked,
          welcome(
            'Come on in',
            'Good things from people we know, for your home and for those you like.',
            'shop',
            'Look around',
            '/products',
          ),
          tile('Looking for something?', 'Tell us what you have in mind. We look for it, and write to you.', toWish, {
            image: picture('search'),
            imageWidth: 400,
            imageHeight: 300,
            gridWidthMd: 6,
            gridWidthLg: 5,
          }),
        ],
      },
      { heading: 'In the shop', ...listing(features.products.collections, 'photo', 'In the shop', 'The shelves are being filled.') },
      { heading: 'What’s on', ...listing(features.bookables.items, 'image', 'What’s on', 'New dates are on their way.') },
      {
        heading: 'More',
        ...doors([
          tile('Surprise box', 'Packed for you', toBoxes, { icon: 'cube' }),
          tile('Stamp card', 'Ten stamps, one gift', '/rewards', { icon: 'gift' }),
          tile('Messages', 'Ask us anything', '/support', { icon: 'chatbubbles' }),
          tile('Find us', 'Map and hours', '/location', { icon: 'location' }),
        ]),
      },
    ]),
    collection: [cosy, everyDay],
    product: products,
    bookable_group: [visits],
    bookable: [workshops, advice],
    subscribable_group: [boxes],
    subscribable: [box],
    form_collection: [forms],
    form: [wish],
    reward_program_group: [cards],
    reward_program: [stamps],
    ...ways(
      start,
      [
        entry('Shop', 'bag-handle', '/products'),
        entry('Workshops & advice', 'calendar', book),
        myBookings,
        entry('Surprise box', 'cube', toBoxes),
        entry('Stamp card', 'gift', '/rewards'),
        entry('Looking for something?', 'search', toWish),
      ],
      [entry('Shop', 'bag-handle', '/products'), entry('Workshops', 'calendar', book)],
    ),
  },
};
