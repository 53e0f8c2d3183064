/*
 * Lists the crumbs it is given as rows, each with its icon or a general one. A press on a row
 * first closes the popover and then goes to the row's route through the menu navigation.
 */
import { Component, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { type PageMeta, crumbName } from '#domain/visited-pages';
import { Overlays } from '../../../platform/overlays/overlays.service';
import { MenuNavigation } from '../menu-navigation';

/** The pages that a trail had no room for. */
@Component({
  selector: 'app-crumbs',
  imports: [IonIcon, IonItem, IonLabel, IonList],
  template: `
    <ion-list>
      @for (crumb of crumbs(); track $index) {
        <ion-item [button]="true" [detail]="false" [lines]="$last ? 'none' : undefined" (click)="open(crumb.route)">
          <ion-icon slot="start" [name]="crumb.icon || 'list'" aria-hidden="true" />
          <ion-label>{{ name(crumb.name) }}</ion-label>
        </ion-item>
      }
    </ion-list>
  `,
})
export class CrumbsPopover {
  private readonly overlays = inject(Overlays);
  private readonly navigation = inject(MenuNavigation);

  readonly crumbs = input.required<PageMeta[]>();
  protected readonly name = crumbName;

  protected async open(route: string): Promise<void> {
    // Awaited, so that the route changes only after the popover has been told to close and that
    // call has finished. If closing fails, the navigation doesn't happen.
    await this.overlays.closePopover();
    await this.navigation.ensureMenuCloseRouteTo(route);
  }
}
