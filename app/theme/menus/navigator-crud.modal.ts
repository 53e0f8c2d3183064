/*
 * Shows the form of a single menu entry with a section of restrictions below it. Both parts work
 * on the one element draft passed in, so fields and restrictions are edited together.
 */
import { Component, input } from '@angular/core';
import type { MenuEntry } from '#domain/menu';
import type { ElementDraft } from '../../kit/element-draft';
import { ElementModalComponent } from '../../kit/element-modal.component';
import { type RestrictLine, RestrictTab } from '../../kit/restrict-tab.component';

/** Edits one entry of a menu: what it says, where it leads, and who sees it. */
@Component({
  selector: 'navigator-crud',
  imports: [ElementModalComponent, RestrictTab],
  template: `
    <app-element-modal [element]="element()">
      <h2 class="section">Restrictions</h2>
      <app-restrict-tab [form]="element().form" [lines]="lines" [labels]="labels" />
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
  `,
})
export class NavigatorCrudModal {
  readonly element = input.required<ElementDraft<MenuEntry>>();
  /**
   * Picks which restrictions are offered. Those on groups have no label below.
   */
  protected readonly lines: readonly RestrictLine[] = ['authStates', 'platforms', 'requiredGroups', 'restrictedGroups', 'availableAt'];
  /**
   * Keys must match names in lines.
   */
  protected readonly labels = {
    authStates: 'Restrict authenticated',
    platforms: 'Restrict platforms',
    availableAt: 'Only show locations',
  };
}
