/*
 * Builds the help for a feature's two staff pages, the list of its collections and the page of
 * one, by putting the feature's words into fixed sentences. Both share `lessons`, and the result
 * has the shape that `help` of CollectionPages asks for.
 */
import { capital } from '#domain/users';
import type { Help } from '../editor-help.modal';

/** How staff are told what to do with collections, which is the same everywhere but for the names of things. */
export function collectionHelp(
  item: string,
  items: string,
  { id = item, lessons = items, toAdd = items, several = items, home = item } = {},
) {
  // `toAdd` and `home` matter only in this text. With 'recipe' and 'recipes' alone it says "every
  // recipe must be created inside a recipe collection" and "To add recipes"; with `home` as 'meal'
  // the first becomes "inside a meal collection". Words between colons, such as :add-circle:, are
  // names of icons and no plain text.
  const list: Help = {
    heading: `${capital(item)} collections`,
    paragraphs: [
      `Welcome to the ${capital(item)} collections editor.`,
      `${capital(item)} collections help you keep the ${items} in your app organised. So you can display them to your users and manage ` +
        `them as an administrator. For this reason, every ${item} must be created inside a ${home} collection.`,
      `To create a ${item} collection press the :add-circle: button. This will take you to the ${item} collection editor where you can ` +
        `set up your collection and begin adding ${items}.`,
      `To add ${toAdd} to an existing collection press the collection’s name or the :chevron-forward: icon adjacent to the name. This ` +
        `will also take you to the ${item} collection editor.`,
      `Once you have 1 or more ${item} collections, you can press the :ellipsis-vertical: button to duplicate or reorder your ${item} ` +
        'collection(s).',
      `If you have any questions, press below to watch extensive video lessons on ${item} collections.`,
    ],
    lessons,
  };
  // `several` stands in for the plural in the second paragraph only. Given as 'recipes and
  // drinks', it makes "allows you to add recipes and drinks", while the sentence about duplicating
  // still says "your recipes".
  const collection: Help = {
    heading: `${capital(item)} collection`,
    paragraphs: [
      `Welcome to the ${capital(item)} collection editor.`,
      `A ${capital(item)} collection allows you to add ${several} to your app and keep it organized, so you can make changes to the ` +
        `${several} and manage them as an administrator.`,
      `To create a ${item}, press the :add-circle: button. This will take you to the ${item} editor where you can set up your ${item} ` +
        `and begin adding ${item} information.`,
      'You have segments at the top, each corresponding to different forms where you can edit and add information for that ' +
        `${item}. Once you have added the necessary info, press the :add-circle: button to add the ${item}.`,
      `To make changes to a ${item}, click on the :chevron-forward: icon adjacent to the name and it will take you to the ` +
        `${capital(item)} editor. On this page, you can click the :trash: button to delete the ${item} or the :save: button to save any ` +
        'changes you’ve made.',
      `Once you have 1 or more ${items}, you can press the :ellipsis-vertical: button to duplicate or reorder your ${items}.`,
      `If you have any questions, click below to watch extensive video lessons on ${item} collection.`,
    ],
    lessons,
  };
  // The pages build their helper ids from `id`: 'recipe' gives 'recipe-collections-helper-modal'
  // for the list and 'recipe-collection-helper-modal' for one collection. Two features that share
  // a word for their item need an `id` each to differ there.
  return { id, list, collection };
}
