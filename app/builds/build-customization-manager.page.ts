/*
 * Sets up the shared ordered list for build configurations; all behaviour comes from that
 * component, and this class only hands it one constant object.
 */
import { Component } from '@angular/core';
import { OrderedPageComponent, type OrderedKind } from '../kit/ordered-page.component';

/** What goes into the build of this app. */
@Component({
  selector: 'app-build-customization-manager',
  imports: [OrderedPageComponent],
  template: `<app-ordered-page [kind]="kind" />`,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class BuildCustomizationManagerPage {
  /**
   * The collection is the one that the editor's draft names too, and the route is the one that the
   * editor gives as its list. If either changes, both pages have to change together.
   */
  protected readonly kind: OrderedKind = {
    heading: 'Build configurations',
    what: 'build configuration',
    about: 'Indexes, functions, styles and scripts that belong to the build of your app.',
    collection: 'buildConfigs',
    route: '/buildcustomization/manager',
    backTo: '/controls/integrations',
    icon: 'build-outline',
    offered: 'buildConfigs',
    help: {
      paragraphs: [
        'What stands here belongs to the build of your app: indexes and rules, functions, styles and scripts. Whoever builds the app applies it.',
        'To add one, press the :add-circle: button.',
        'To put them in another order, press the :ellipsis-vertical: button, move them, and save.',
      ],
      lessons: 'integrations',
    },
  };
}
