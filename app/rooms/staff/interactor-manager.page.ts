/*
 * Describes the list of interactor configurations as data and leaves showing and ordering them to
 * the shared ordered page.
 */
import { Component } from '@angular/core';
import { OrderedPageComponent, type OrderedKind } from '../../kit/ordered-page.component';

/** The kinds of rooms in which members meet. */
@Component({
  selector: 'app-interactor-manager',
  imports: [OrderedPageComponent],
  template: `<app-ordered-page [kind]="kind" />`,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class InteractorManagerPage {
  /**
   * The collection is the one that InteractorCrudPage edits, and the route is the one it names as
   * its listRoute. Change either in both places, or the list and its editor no longer belong
   * together.
   */
  protected readonly kind: OrderedKind = {
    heading: 'Interactors',
    what: 'interactor',
    about: 'Kinds of rooms in which your members write to each other.',
    collection: 'interactorConfigs',
    route: '/interactor/manager',
    backTo: '/controls/tools',
    icon: 'chatbubbles-outline',
    untracked: true,
    help: {
      heading: 'Interactor',
      paragraphs: [
        'Welcome to the interactors. Each of them describes one kind of room in which your members write to each other.',
        'To add one, press the :add-circle: button.',
        'To open one, press its name or the :chevron-forward: beside it.',
        'To put them in another order, press the :ellipsis-vertical: button, move them, and save.',
      ],
      lessons: 'interactor',
    },
  };
}
