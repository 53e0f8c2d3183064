/*
 * Gives staff the ordered list of the kinds of shared records by handing one settings object to
 * the general `app-ordered-page`, which does all the work.
 */
import { Component } from '@angular/core';
import { OrderedPageComponent, type OrderedKind } from '../../kit/ordered-page.component';

/** What members can keep together. */
@Component({
  selector: 'app-relator-manager',
  imports: [OrderedPageComponent],
  template: `<app-ordered-page [kind]="kind" />`,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class RelatorManagerPage {
  /**
   * `collection` has to stay the one that the editor's draft and the members' pages use, or staff
   * would be sorting other documents than those that members see.
   */
  protected readonly kind: OrderedKind = {
    heading: 'Relators',
    what: 'relator',
    about: 'What members keep together, such as a family or a project.',
    collection: 'relators',
    route: '/relator',
    backTo: '/controls/tools',
    icon: 'earth-outline',
    help: {
      paragraphs: [
        'Welcome to the relators. Each of them describes something that members keep together, such as a family or a project.',
        'To add one, press the :add-circle: button.',
        'To open one, press its name or the :chevron-forward: beside it.',
        'To put them in another order, press the :ellipsis-vertical: button, move them, and save.',
      ],
      lessons: 'relators',
    },
  };
}
