/*
 * Turns the entries of a toolbar element into links whose look depends on the element's type. One
 * function picks the image, icon and title to show, and the computed list adds the route, a spoken
 * name and the CSS classes that the template binds.
 */
import { Component, computed, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ToolbarElement, ToolbarSubelement } from '#domain/header-bars';
import { OpensDirective } from '../menu-navigation';

/** What is seen of an entry. */
function face(type: ToolbarElement['type'], { image, icon, title, iconPosition }: ToolbarSubelement) {
  if (type === 'slotted-buttons' && image) return { image };
  // The title is dropped only where an icon can stand for it, so an "icon-only" entry without an
  // icon still shows its title.
  if (type !== 'scrollable-chips') return { icon, title: icon && iconPosition === 'icon-only' ? null : title };
  // From here on it is a chip: without a position at the start or end it has only text, and
  // otherwise an image goes before an icon.
  if (iconPosition !== 'start' && iconPosition !== 'end') return { title };
  return image ? { image, title } : { icon, title };
}

/** A list of entries as buttons, as chips or as a segment control. What doesn't fit into the bar can be scrolled to. */
@Component({
  selector: 'app-header-links',
  imports: [IonIcon, OpensDirective],
  template: `
    @for (link of links(); track $index + (link.icon ?? '')) {
      <a
        [appOpens]="link.route"
        [class]="link.look"
        [attr.aria-label]="link.title ? null : link.name"
        [attr.aria-current]="link.route === address() ? 'page' : null"
      >
        @if (link.image) {
          <img [src]="link.image" alt="" />
        } @else if (link.icon) {
          <ion-icon [name]="link.icon" aria-hidden="true" />
        }
        @if (link.title) {
          <span>{{ link.title }}</span>
        }
      </a>
    }
  `,
  styleUrl: './header-links.component.css',
  host: { '[class]': 'element().type' },
})
export class HeaderLinksComponent {
  readonly element = input.required<ToolbarElement>();
  /** The entry that leads here is marked. */
  readonly address = input.required<string>();

  protected readonly links = computed(() => {
    const { type, subelements, color } = this.element();
    return subelements.map((entry) => {
      // A segment has one colour for all its entries; in the other types each entry brings its
      // own. Position "start" with tone "primary" gives the classes "start ion-color
      // ion-color-primary", and without a tone just "start".
      const tone = type === 'segment' ? color : entry.color;
      return {
        ...face(type, entry),
        route: entry.route,
        name: entry.title ?? entry.icon,
        look: [entry.iconPosition, tone && `ion-color ion-color-${tone}`].filter(Boolean).join(' '),
      };
    });
  });
}
