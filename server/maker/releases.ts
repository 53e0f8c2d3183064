/*
 * Holds the release notes as one handwritten list and turns them into records keyed by document
 * path. Each release becomes one record under `releases/` and one under `announcements/` for each
 * of its news, tied together by versionId. Both sides get that id from idOf, so they can't drift
 * apart. announcementOf builds the announcements of the list and is exported for texts that are
 * made elsewhere. The list itself is exported too, and the maker's test looks in it for the
 * version in package.json. All of it is computed once, when the module loads, so importers share
 * the same objects.
 */
import type { AnnouncementRecord, ReleaseRecord } from '#domain/maker';

/**
 * The part of an announcement that is written by hand. The id, versionId and version are left out
 * because announcementOf derives them from the release. It spreads these fields after the derived
 * ones, so a field of the same name in here would win; keeping those three out of the type is what
 * protects them. A film is optional, and its path is relative, as in
 * `assets/lessons/first-steps.mp4`.
 */
type News = Pick<AnnouncementRecord, 'name' | 'announcementNotes' | 'announcementVideo'>;

/**
 * What somebody writes for a release; id, staffVideo and isTold are added when the records are
 * built. The version has to equal the one in package.json character by character, as the test
 * compares them with ===, and no two entries may share it, since ids come from it. A date without
 * a time is read as midnight UTC, so shown in local time west of there it falls on the day before.
 * A release without news takes an empty list and yields just its own record.
 */
interface Release extends Pick<ReleaseRecord, 'version' | 'releaseDate' | 'releaseNotes'> {
  /** What staff should hear of, each with a film if there is one. */
  news: News[];
}

/** Every version of the app that staff are told about, the newest first. Whoever raises the version in package.json adds one here. */
export const releases: Release[] = [
  {
    version: '6.3.0',
    releaseDate: new Date('2027-01-03'),
    releaseNotes:
      'What is signed, merged or typed stays whole, what you send arrives, and nobody takes places, points or messages at your cost.',
    news: [
      {
        name: 'Members find what they have booked',
        announcementNotes:
          '“My bookings” begins with the next class, and stands in the menu and on the home page of our templates. A menu or page that you have changed stays as it is: add the link “Bookings” to yours under “Navigation”.',
      },
      {
        name: 'Points for a class come with the class',
        announcementNotes:
          'Members get them once cancelling costs something, at the latest when the class begins. The segment that a class opens comes once it is paid. What was given before stays.',
      },
      {
        name: 'Free classes end with the membership',
        announcementNotes:
          'What somebody has booked ahead for free has to be paid once their membership ends, unless another one covers it. You both read which, and they can cancel it until it begins. What only members may book you can cancel from your dashboard.',
      },
      {
        name: 'A membership is for one',
        announcementNotes:
          'Where members can book “for someone else”, they pay for that place, as they do for friends who come along. Their own stays free.',
      },
      {
        name: 'What isn’t for somebody says so',
        announcementNotes:
          'Where a page is for your members, guests no longer find it empty: they sign in, and are back there afterwards. So it is with buttons by which people join a segment.',
      },
      {
        name: 'Health forms say yes or no',
        announcementNotes:
          'A required switch in a form asks for “Yes” or “No”, and what nobody has touched no longer reads “false”. Make “Any injuries?” a required one. A form for once stays sent, also when its member deletes their copy.',
      },
      {
        name: 'What members have signed stays as it was',
        announcementNotes:
          'Switch off “Allow edit submission” for waivers and the like. What has been sent by then stays, too, also if you switch it on again.',
      },
      {
        name: 'Merged or deleted the wrong one? Take it back',
        announcementNotes:
          '“Revert” in the history brings back what you have merged, with its bookings, subscriptions and points, and you read before what stays behind. Automations and recurring notes go on, too.',
      },
      {
        name: 'A typo in an automation? Correct it',
        announcementNotes:
          'Members who are in the middle of it get the new words, and no step that you have deleted. Changed times and new steps hold for who starts from now on.',
      },
      {
        name: 'An imported list starts no automation',
        announcementNotes:
          'Customers of years no longer get what is meant for newcomers. If you want one for them, import them into a segment, and start it there with the hammer above its people.',
      },
      {
        name: 'Lists arrive with every accent',
        announcementNotes:
          'The importer reads what your spreadsheet saves, also with semicolons and in Japanese. If names have arrived as “L�a M�ller”, import the list again: it mends them, and leaves all others as they are.',
      },
      {
        name: 'Every question is heard, and every answer',
        announcementNotes:
          'Where your phone or browser takes no push messages, you now get a mail of new orders, bookings and questions. Members get your answers that way, too. Who adds a location hears of it, and when the last of you who does leaves, managers do.',
      },
      {
        name: 'What you delete isn’t sent any more',
        announcementNotes:
          'Delete a notification while emails wait, and whoever hasn’t got it yet never does. Who unsubscribes gets no more emails from automations either, but for what follows their own booking, order, form, payment or question.',
      },
      {
        name: '“Reached” counts who has it',
        announcementNotes:
          'Push messages no longer count people who allow no notifications, or an old device that nobody looks at. What concerns their own bookings and orders then goes by email, too.',
      },
      {
        name: 'Texts to strangers have a limit',
        announcementNotes:
          'Of the texts that your automations send, a phone number gets ten a day at most, and all who have never paid here share fifty. The rest goes by push message or email, and your dashboard says so. What you send yourselves has no limit.',
      },
      {
        name: 'Your income stays yours',
        announcementNotes:
          'Only managers replace the keys for card payments or delete all data, with their password. Managers hear of every new key.',
      },
      {
        name: 'Card keys and webhooks tell when they fail',
        announcementNotes:
          'Card keys are tried before they are stored. When nobody can pay by card, or a webhook refuses what you send, it stands on your dashboard.',
      },
      {
        name: 'Who leaves your staff leaves no way in',
        announcementNotes:
          'When you take somebody off the staff, you read which endpoints let data in from outside, and give each a new password, delete it or keep it.',
      },
      {
        name: 'Only your people become staff',
        announcementNotes:
          'When you import a list that gives roles, you read who of them had signed up before without confirming their address. Tick those you know. Members share records only with confirmed addresses, too.',
      },
      {
        name: 'A lost phone shows nothing more',
        announcementNotes:
          'After a new password, a device gets no messages until its owner signs in there again. Has somebody got in with an old email address? “Sign out everywhere” beside the new one keeps them out.',
      },
      {
        name: 'What waits at your other locations',
        announcementNotes:
          'Chats, orders and bookings say how many questions, new orders and bookings to confirm wait elsewhere, as “City: 1”.',
      },
      {
        name: 'Several apps, one library',
        announcementNotes:
          'Do you run more than one business? What you build in one can be installed in the others, with its pictures. Whoever looks after your server connects them.',
      },
      {
        name: 'Your app on iPhones and in every browser',
        announcementNotes:
          'Members can allow notifications after a booking and in their profile, also where nobody was asked before. On an iPhone they put the app on their home screen first, and read how. Pictures can be added there, too.',
      },
      {
        name: 'Buttons say what they do',
        announcementNotes:
          'Your members press “Book, pay $20 later” or “Pay $20.50” where they read “Send” and “Pay” before, “Ask for a place” where you confirm first, and “Join the waitlist” where a class is full.',
      },
    ],
  },
  {
    version: '6.2.0',
    releaseDate: new Date('2027-01-02'),
    releaseNotes: 'Refunds, messages and memberships hold also on bad days. What only you can decide stands on your dashboard.',
    news: [
      {
        name: 'What needs you stands on your dashboard',
        announcementNotes: 'When money or a message can’t get through by itself, you read there what happened, and say what to do.',
      },
      {
        name: 'Appointments to confirm stand in your calendar',
        announcementNotes:
          'Who has switched on the news of a location hears of them, and of appointments that members move or cancel. Once you give an hour to one member, others who have asked for it are told, and have their money back.',
      },
      {
        name: 'Your own card reader is a way to pay in store',
        announcementNotes:
          'Also if you call it “Stripe”: reports give it a row of its own, and what goes back to somebody you give back and note yourself, as with cash.',
      },
      {
        name: 'Whose card is refused can choose another one',
        announcementNotes:
          'Members hear of it at once, and you find them under “Unpaid” in your subscriptions. After the last try a membership ends, unless you have paused it.',
      },
      {
        name: 'Bookings of deleted classes are back',
        announcementNotes:
          'Your bookings and your calendar show who has booked what you have deleted, as “no longer offered”, until you archive them.',
      },
      {
        name: 'Please count your sizes once',
        announcementNotes:
          'A tracker of a size now also counts what is sold with an extra, such as gift wrap. Until now it left that out and has shown too much: count what is there, and enter the difference as an adjustment.',
      },
      {
        name: 'Rewards cost something, each time',
        announcementNotes:
          'Two bags cost two full cards, not one. A reward whose cost is empty, here and in its counter, is no longer offered until you give it one.',
      },
      {
        name: 'Codes and points go together',
        announcementNotes:
          'Who buys a product with a discount code gets the same points as without one. At the till, codes for members appear once you have chosen the customer.',
      },
      {
        name: 'The history says who took money',
        announcementNotes:
          'Each order and booking says who on your staff took money for it, refunded or cancelled it. “Tracked changes” has all of them under “Sales”.',
      },
      {
        name: 'Postage goes by where the parcel goes',
        announcementNotes:
          'Shipping methods that you keep to some countries are for addresses there. Above “Adaptive max”, postage costs that maximum.',
      },
      {
        name: 'One class can differ from its weekly rule',
        announcementNotes:
          'What you have changed for one date, such as its price or its name, stays when you edit the rule. A date that you have called off stays closed. Whose class moves reads from when to when, and how to cancel.',
      },
      {
        name: 'Each device remembers where you work',
        announcementNotes:
          'If you have several locations: the till stays where it is while you look at another one on your phone. Choose it on each device, under “Locations”.',
      },
      {
        name: 'Codes that apply by themselves expire, too',
        announcementNotes: 'Until now they went on after their expiry date. Take the date out of a code that should go on.',
      },
      {
        name: 'Everybody on your list gets in',
        announcementNotes:
          'Who came without an email address has an account as soon as you add one. Nothing is sent: when they sign up, they find what they have bought.',
      },
      {
        name: 'Deleted media are gone',
        announcementNotes:
          'A file that you delete under Media is deleted for good once nothing in your app has shown it for a month. If you use its address elsewhere, as on your website, keep it under Media.',
      },
    ],
  },
  {
    version: '6.1.0',
    releaseDate: new Date('2027-01-02'),
    releaseNotes: 'What people type is kept, messages that can’t be sent go out later, and pages open sooner.',
    news: [
      {
        name: 'What you type is kept',
        announcementNotes:
          'It is there again after a reload or an empty battery, for you and your members. Whoever leaves a page with changes is asked whether to save them.',
      },
      {
        name: 'Messages that can’t be sent go out later',
        announcementNotes:
          'While emails or text messages fail, your dashboard says so and why. Notifications that are late wait until you decide whether they still go out.',
      },
      {
        name: 'Your answers reach everybody',
        announcementNotes:
          'Members who allow no notifications get your answers from the support chat by email. They find all rooms they take part in under “My chats”.',
      },
      {
        name: 'Website, phone and mailbox in your menus',
        announcementNotes: 'Menus, tabs and pages can lead there. Type the address or number as you write it yourself.',
      },
      {
        name: 'Passwords of endpoints stay secret',
        announcementNotes:
          'Nobody can read the password of an endpoint any more. The systems that use it go on as before. If you have lost it, type a new one, and tell them.',
      },
    ],
  },
  {
    version: '6.0.13',
    releaseDate: new Date('2027-01-01'),
    releaseNotes: 'Set up your app in eight steps, take over what others have built, and undo what anybody has changed.',
    news: [
      {
        name: 'Learn your app in short films',
        announcementNotes:
          'Each of them takes half a minute and shows one part of the app. You find them under Support, and behind the question mark on every page.',
        announcementVideo: 'assets/lessons/first-steps.mp4',
      },
    ],
  },
];

/**
 * Makes the version fit for an id: `6.0.13` becomes `version-6-0-13`. It has to be replaceAll, as
 * replace with a string stops after the first dot and would leave `version-6-0.13`. The result is
 * part of document paths, so a version must not contain a slash, which would add a segment.
 * Changing this format gives each release and announcement a new path, and the releases under
 * their new paths begin as untold.
 */
const idOf = (version: string) => `version-${version.replaceAll('.', '-')}`;

/** For news that are different in each business. */
export const announcementOf = (version: string, name: string, its: News): AnnouncementRecord => ({
  id: `${idOf(version)}-${name}`,
  versionId: idOf(version),
  version,
  ...its,
});

/**
 * Maps document paths to records. The entry for `6.0.13` with its single piece of news gives two
 * keys, `releases/version-6-0-13` and `announcements/version-6-0-13-1`. flatMap removes one level
 * only: the list for each release dissolves, while the pairs of path and record stay whole for
 * Object.fromEntries. If a path occurs twice, the later pair silently replaces the earlier one; as
 * the newest release stands first, the older text would win. Keys keep the order of the list, each
 * release directly before its announcements.
 */
export const releaseRecords = Object.fromEntries(
  releases.flatMap(({ version, releaseDate, releaseNotes, news }) => {
    // The same id serves as the last segment of the path and as the record's own id field, so a
    // reader who has only the record can find its document again.
    const id = idOf(version);
    // News is left out here, since each piece becomes a document of its own. isTold starts as
    // false because tellOfReleases looks for exactly that value, puts the badge on staff, and then
    // sets it to true in the stored document. This constant never changes with it, so writing the
    // record whole over a release that was already told would put it among the untold again.
    // staffVideo is null for each release; films belong to the single news.
    const release: ReleaseRecord = { id, version, releaseDate, releaseNotes, staffVideo: null, isTold: false };
    // The name is the place in the list, counted from 1: n is 0 for the first piece of news, so in
    // `6.1.0` it gets `version-6-1-0-1` and the fifth `version-6-1-0-5`. That ties ids to the
    // order. A piece put in front or in the middle moves all after it to the next number, and
    // their old ids then carry other texts; one added at the end leaves the rest alone. Other
    // callers of announcementOf should choose names that aren't such numbers, or their ids
    // coincide with these.
    const announcements = news.map((one, n) => announcementOf(version, `${n + 1}`, one));
    // The release comes first, then its announcements, each as a pair of path and record. `as
    // const` keeps such a pair a tuple: without it TypeScript widens it to an array whose items
    // may be either a string or a record, and the type of the values is lost in
    // Object.fromEntries. The path uses the id that announcementOf has made, so key and record
    // agree without building the id a second time.
    return [[`releases/${id}`, release], ...announcements.map((one) => [`announcements/${one.id}`, one] as const)];
  }),
);
