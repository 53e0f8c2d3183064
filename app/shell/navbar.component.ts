/*
 * Draws a header bar whose title is a fixed ellipsis, whatever value its input is given.
 */
import { Component, input } from '@angular/core';
import { IonHeader, IonTitle, IonToolbar } from '@ionic/angular';

@Component({
  selector: 'app-navbar',
  imports: [IonHeader, IonTitle, IonToolbar],
  template: `<ion-header><ion-toolbar><ion-title>…</ion-title></ion-toolbar></ion-header>`,
})
export class NavbarComponent {
  readonly forceMenu = input(false);
}
