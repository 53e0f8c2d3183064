/*
 * Holds the help text that the till's page passes on to its staff page, six paragraphs that follow
 * the order of the steps, and the key of the lessons that go with them.
 */
import type { Help } from '../kit/editor-help.modal';

/**
 * These words repeat what other code decides and have to change with it: the tab names and their
 * icons are those of `steps` in the page, and "Charge $20" is what the review's `deed` builds for
 * a card.
 */
export const help: Help = {
  paragraphs: [
    'The POS manager allows you to manually process transactions from your app.',
    'There are 3 steps to process a transaction. You can click on the tabs to switch between the steps.',
    'The :add-circle: Items tab shows the options to add items to the transactions, they can either be a product, booking, subscription, or a form. You can add multiple items to the transaction. The bottom tab bar will show the number of items added for each type in red.',
    'The :person: Customer tab shows the options to choose a user. You can search for a user by their first or last name, email, or phone number. Half a name is enough; emails and numbers have to be whole. This step also allows you to manage the information (payment, address, and group) of that user, add notes, and assign tasks to staff related to the transaction.',
    'The :send: Review tab allows you to review the transaction before submission. You can remove items from the transaction by pressing the :trash: button beside it. Once you\'re satisfied, press the button at its end. It says what it does, as "Charge $20".',
    'If you have any questions, press the button below to watch extensive video lessons on the POS manager.',
  ],
  lessons: 'pos',
};
