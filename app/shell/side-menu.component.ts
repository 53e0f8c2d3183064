import { Component, input } from '@angular/core';
import { IonContent, IonMenu } from '@ionic/angular';

/** The left menu ("start") lists the theme's pages, the right one ("end") its utilities. */
@Component({
  selector: 'app-side-menu',
  imports: [IonContent, IonMenu],
  template: `<ion-menu contentId="content" [side]="side()" type="overlay"><ion-content /></ion-menu>`,
})
export class SideMenuComponent {
  readonly side = input.required<'start' | 'end'>();
}
