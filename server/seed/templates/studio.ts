/*
 * Builds the records of a template for classes and personal training. Group classes are at its
 * centre: the membership names them, a discount code makes them free for members, and the loyalty
 * card both counts them and gives them away. Those parts take id or name from the same constant,
 * so it has to be defined before them. As with other templates, later changes look up stored
 * records by the ids given here and compare pages and menus with what is built.
 */
import { firstNotifications, newAppointmentItem, newBookable, newBookableCollection } from '#domain/bookables';
import { features } from '#domain/collections';
import { newContentContainer } from '#domain/content';
import { newDiscountCode } from '#domain/discounts';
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
 * The prefix in this and the other ids keeps the records of this template apart from those of
 * others in the same business.
 */
const home = newContentContainer({ id: 'studioHome', title: 'Home', icon: 'home', displayProperty: 'stack', backgroundColorOne: null });
/**
 * Taken from the container's id, and handed to ways as the place where the menu begins.
 */
const start = stackAddress(home.id);

/**
 * Holds classes and training alike, so one link to book shows both.
 */
const timetable = { ...newBookableCollection(), id: 'studioTimetable', index: 1, name: 'Classes & training', icon: 'calendar' };
/**
 * Spread into both after the defaults of newBookable. The group ties them to the timetable, and
 * the rest lets customers cancel, with a limit of one day before.
 */
const inTimetable = { group: timetable.id, allowUserCancel: true, userCantCancelWithinXDaysPrior: 1 };

/**
 * One call of weekly can cover several days: strength is a single series on Monday and Wednesday,
 * not two. Times are written without padding, so five o'clock in the afternoon is “17:0”. The name
 * goes into the texts of the membership and of the template, and the id into the discount code, so
 * a new name changes those texts with it.
 */
const classes = {
  ...newBookable(),
  ...inTimetable,
  id: 'studioClasses',
  index: 1,
  name: 'Group classes',
  type: 'recurring',
  image: picture('classes'),
  statusNotifications: firstNotifications('recurring'),
  description: 'An hour in good company. Every class has an easier and a harder way, so come as you are.',
  recurranceConfigs: [
    weekly('studioStrength', ['monday', 'wednesday'], '17:0', {
      name: 'Strength',
      price: 20,
      capacity: 12,
      description: 'Weights, bands and your own body. We show you how to lift well before we lift more.',
    }),
    weekly('studioYoga', ['tuesday', 'thursday'], '9:0', {
      name: 'Morning yoga',
      price: 20,
      capacity: 14,
      description: 'A calm start into the day. Mats are here.',
    }),
    weekly('studioStretch', ['friday'], '16:0', {
      name: 'Stretch & breathe',
      price: 15,
      capacity: 14,
      description: 'Slow and kind, just right after a long week.',
    }),
  ],
};

/**
 * Has the same group as the classes, but neither the membership's discount code nor the loyalty
 * card names it, so members pay for training. The inner spread keeps the default options that
 * aren't named here. The booking length of 4 belongs to the “hour” in the description, and the two
 * have to change together.
 */
const training = {
  ...newBookable(),
  ...inTimetable,
  id: 'studioTraining',
  index: 2,
  name: 'Personal training',
  type: 'ongoing',
  image: picture('training'),
  statusNotifications: firstNotifications('ongoing'),
  description: 'One trainer, one plan, all yours. Pick a time that suits you.',
  ongoingOptions: {
    ...newBookable().ongoingOptions,
    limitWeeks: 4,
    bookableItems: [
      { ...newAppointmentItem('studioHello'), name: 'First talk', description: 'We get to know each other and make a plan.', price: 0 },
      { ...newAppointmentItem('studioSession'), name: 'Training', description: 'An hour with your trainer.', price: 70, bookingLength: 4 },
    ],
  },
};

/**
 * The group to which the links lead. The membership itself is the single record below, whose name
 * differs by one letter.
 */
const memberships = { ...newSubscribableCollection(), id: 'studioMemberships', index: 1, name: 'Memberships', icon: 'ribbon' };

/**
 * The promise that members don't pay is kept by the discount code further down, not by this
 * record. That code takes 100 percent off bookings by itself, and is tied to this membership's id
 * and to that of the classes. Its onlyGroup gets the id of this record, not that of the group
 * memberships. Removing the code would leave the description untrue.
 */
const membership = {
  ...newSubscribable(),
  id: 'studioMembership',
  title: 'Studio membership',
  image: picture('membership'),
  groupId: memberships.id,
  description: `Everything under “${classes.name}”, as often as you like. Just book: members don’t pay for it.`,
  // A start, which whoever installs it is asked about
  amount: 89,
  interval: 'month' as const,
  cta: 'Become a member',
  showUnsubscribe: true,
};

/**
 * A collection of products within this template, not the template of the same name in the
 * neighbouring module.
 */
const shop = { ...newProductCollection(), id: 'studioShop', index: 1, name: 'Shop', icon: 'bag-handle' };

/**
 * There is one collection, so its id and name are filled in here instead of being passed. Pictures
 * aren't set either: each product below is spread into a new object that adds its imageUrls, and
 * without that it would keep the default.
 */
const product = (id: string, index: number, title: string, price: number, description: string) => ({
  ...newProduct(),
  id,
  index,
  title,
  price,
  basePrice: price,
  description,
  collection: shop.id,
  collectionName: shop.name,
});

/**
 * The form below takes its id. Stored forms that came without a collection get this one later, and
 * the record is written along with them if it's missing.
 */
const forms = { ...newFormCollection(), id: 'studioForms', index: 1, name: 'Forms', icon: 'checkbox' };

/**
 * The question about details depends on the toggle before it: its condition is met when
 * studioInjury equals true. The condition refers to the toggle by id, so renaming one without the
 * other would break the link. The value is the boolean true, as a toggle gives, not a text.
 */
const health = {
  ...newForm(),
  id: 'studioHealth',
  collection: forms.id,
  index: 1,
  name: 'Before your first class',
  icon: 'heart',
  coverImage: picture('health'),
  description: 'Two minutes now, so we can look after you from your very first class.',
  submitCta: 'Send',
  submissionMessage: 'Thank you! See you soon.',
  items: [
    question('studioGoals', 'checkbox_select', 'What brings you here?', {
      configurations: choices('checkbox', ['Getting stronger', 'Moving with ease', 'Less stress', 'Good company']),
    }),
    question('studioInjury', 'toggle', 'Does anything hurt, or has a doctor told you to take care?', { required: true }),
    question('studioDetails', 'text_area', 'What should we know?', {
      required: true,
      description: 'Only our trainers read it.',
      conditionalItemId: 'studioInjury',
      conditionalOperator: 'equals',
      conditionalRequiredValue: true,
    }),
    question('studioEmergency', 'text_area', 'Who should we call if something happens?', {
      required: true,
      description: 'A name and a number.',
    }),
  ],
};

/**
 * Kept apart from the card so that staff can sort further cards into it. A card that already has
 * another group isn't moved here.
 */
const cards = { ...newRewardProgramGroup(), id: 'studioCards', index: 1, name: 'Loyalty cards', icon: 'gift' };

/**
 * Earning and claiming both name the classes, so a visit to a class counts and the free one is a
 * class again. Training takes no part. The ten in requiredStamps and in claims has to stay the
 * same, and the name, the description and the tile on the home page say it in words.
 */
const visits = {
  ...newRewardProgram({ name: 'Ten visits, one free' }),
  id: 'studioVisits',
  groupId: cards.id,
  index: 1,
  icon: 'gift',
  rewardUnit: 'visit',
  rewardUnitPlural: 'visits',
  requiredStamps: 10,
  displayRequiredStamps: true,
  description: 'Every class counts. After ten, the next one is on us.',
  rewardProgramAssetConfigs: [earns('bookable', classes), claims(10, 'bookable', classes)],
};

/**
 * The way to “/groups/studioTimetable”, shared by the welcome, the menu and the short list of
 * entries.
 */
const book = `/groups/${timetable.id}`;
/**
 * Uses the group's id, so further memberships in it would show up behind the same link.
 */
const toMemberships = `/subscribablegroups/${memberships.id}`;
/**
 * Opens this one collection, “/collections/studioShop”, where the other template links to all
 * products.
 */
const toShop = `/collections/${shop.id}`;
/**
 * Used by the tile for a first visit and by the menu entry.
 */
const toHealth = `/forms/${health.id}`;

/** Classes and training, for whoever keeps people moving. */
export const studio: Template = {
  id: 'studio',
  about: {
    name: 'Classes and training',
    industry: 'Studio barbell',
    icon: 'barbell',
    index: 1,
    description:
      `A home page, weekly classes, personal training, a membership that pays for “${classes.name}”, a small shop, a health check and a ` +
      'card for regulars. Change whatever you like later. Where the membership shall pay for other classes, too, add a second code ' +
      'under “Discount codes”.',
  },
  built: {
    content_container: [home],
    content: sections(home, [
      {
        heading: 'Welcome',
        ctas: [
          booked,
          welcome('Good to see you', 'Small classes, for every level, with people who know your name.', 'studio', 'Book a class', book),
          tile('Your first visit', 'Tell us what we should know, wear what you like to move in, and come ten minutes early.', toHealth, {
            image: picture('health'),
            imageWidth: 400,
            imageHeight: 300,
            gridWidthMd: 6,
            gridWidthLg: 5,
          }),
        ],
      },
      { heading: 'What’s on', ...listing(features.bookables.items, 'image', 'What’s on', 'New classes are on their way.') },
      {
        heading: 'More',
        ...doors([
          tile('Memberships', 'Classes as you like', toMemberships, { icon: 'ribbon' }),
          tile('Shop', 'Mats, bottles, towels', toShop, { icon: 'bag-handle' }),
          tile('Rewards', 'Ten visits, one free', '/rewards', { icon: 'gift' }),
          tile('Find us', 'Map and hours', '/location', { icon: 'location' }),
        ]),
      },
    ]),
    bookable_group: [timetable],
    bookable: [classes, training],
    subscribable_group: [memberships],
    subscribable: [membership],
    collection: [shop],
    product: [
      { ...product('studioMat', 1, 'Yoga mat', 45, 'Grips well, rolls up small, and lasts for years.'), imageUrls: [picture('mat')] },
      {
        ...product('studioBottle', 2, 'Water bottle', 22, 'Keeps water cold all day, and fits under the tap.'),
        imageUrls: [picture('bottle')],
      },
      { ...product('studioTowel', 3, 'Towel', 15, 'Soft cotton, dry by tomorrow.'), imageUrls: [picture('towel')] },
    ],
    form_collection: [forms],
    form: [health],
    reward_program_group: [cards],
    reward_program: [visits],
    // Who pays for the membership books classes for nothing
    discount_codes: [
      newDiscountCode({
        name: `${membership.title}: ${classes.name}`,
        percentage: 100,
        autoApply: true,
        restrictedUse: 'bookings',
        onlyGroup: membership.id,
        onlyBookable: classes.id,
      }),
    ],
    ...ways(
      start,
      [
        entry('Book', 'calendar', book),
        myBookings,
        entry('Memberships', 'ribbon', toMemberships),
        entry('Shop', 'bag-handle', toShop),
        entry('Rewards', 'gift', '/rewards'),
        entry('Before your first class', 'heart', toHealth),
      ],
      [entry('Book', 'calendar', book), entry('Shop', 'bag-handle', toShop)],
    ),
  },
};
