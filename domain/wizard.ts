/** Set-up wizard (onboarding): its steps. A location keeps in `completion` which ones are done. */
export const wizardSteps = [
  {
    id: 'wel',
    name: 'Welcome',
    icon: 'school',
    completion: 'wizardIntro',
    heading: 'Start setup wizard',
    headingSmall: 'Wizard',
    description: "Don't worry, once you're done with the wizard, you can customize every aspect of your app.",
  },
  {
    id: 'them',
    name: 'Colors',
    icon: 'color-palette',
    completion: 'wizardTheme',
    heading: 'Set up colors',
    headingSmall: 'Colors',
    description: 'A starter theme quickly gets your app ready with your brand colors.',
  },
  {
    id: 'log',
    name: 'Logo',
    icon: 'image',
    completion: 'wizardLogo',
    heading: 'Add logo',
    headingSmall: 'Logo',
    description: 'The image should be a .png file and have a transparent background.',
  },
  {
    id: 'loc',
    name: 'Location',
    icon: 'pin',
    completion: 'wizardLocation',
    heading: 'Select business location',
    headingSmall: 'Location',
    description:
      'This location can be displayed to customers. It also assists with shipping and GPS positioning which determines the most ' +
      'appropriate store location for a user, if you setup multiple stores.',
  },
  {
    id: 'hour',
    name: 'Hours',
    icon: 'time',
    completion: 'wizardOpening',
    heading: 'Set opening hours',
    headingSmall: 'Hours',
    description: 'These hours can be displayed to customers. They also are factored into booking availabilities.',
  },
  {
    id: 'stripe',
    name: 'Payment',
    icon: 'card',
    completion: 'wizardStripe',
    heading: 'Link Stripe account',
    headingSmall: 'Stripe',
    description: 'Linking a Stripe account allows your app to process payments and deposit the funds directly into your bank account.',
  },
  {
    id: 'pack',
    name: 'Template',
    icon: 'cloud-download',
    completion: 'wizardBase',
    heading: 'Install starter template',
    headingSmall: 'Template',
    description:
      'Installing a "template" helps you get up & running quicker by automatically adding a combination of "assets" typical for your ' +
      'industry. ',
  },
  {
    id: 'fin',
    name: 'Finish',
    icon: 'checkmark-circle',
    completion: 'wizardLessons',
    heading: 'Finish wizard',
    headingSmall: 'Finish',
    description: "You're almost there!",
  },
] as const;

/**
 * One of the eight steps, as a union of their exact object types. It rests on the `as const` of
 * the list: `WizardStep['id']` is 'wel' | 'them' | 'log' and so on, where a plain array would give
 * just `string`. The type follows the list, so a step that is added or renamed there changes it
 * with no edit here, and code that compares with an old id stops compiling. The `completion` of a
 * step goes into `wizardFlags` the same way: 'log' brings 'wizardLogo', and the eight steps with
 * the four further names make twelve flags.
 */
export type WizardStep = (typeof wizardSteps)[number];

/** How far the set-up has come; a reset starts it again. */
export const wizardFlags = [
  ...wizardSteps.map(({ completion }) => completion),
  ...(['wizardAppLink', 'wizardEnableNotifications', 'wizardPasswordReset', 'wizardSubmitBuild'] as const),
];

/** The address of the wizard, which is the home of a new business's managers until they have finished. */
export const wizardRoute = '/wizard';
