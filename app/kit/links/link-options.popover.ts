/*
 * A small popover with one toggle for each link option. It keeps no copy: the opener hands over
 * its own signal, the toggles read from it, and each change is written back at once. Closing
 * therefore returns nothing, and there is no way to cancel.
 */
import { Component, WritableSignal, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import type { LinkOptions } from '#domain/link-catalogue';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * The order here is the order on the screen. The key type ties each entry to a real option, so a
 * renamed option fails to compile.
 */
const toggles: readonly [option: keyof LinkOptions, label: string][] = [
  ['forceBack', 'Force back'],
  ['forceMenu', 'Force menu'],
  ['dismissWithImage', 'Image'],
  ['dismissWithDescription', 'Description'],
  ['dismissWithIcon', 'Icon'],
  ['dismissWithRestrictions', 'Restrictions'],
];

/** What links take along. It writes into its opener's options at once. */
@Component({
  selector: 'link-options',
  imports: [IonButton, IonButtons, IonIcon, IonItem, IonTitle, IonToggle, IonToolbar],
  template: `
    <ion-toolbar>
      <ion-title>Options</ion-title>
      <ion-buttons slot="end">
        <ion-button aria-label="Close" (click)="overlays.closePopover()">
          <ion-icon slot="icon-only" name="close" aria-hidden="true" />
        </ion-button>
      </ion-buttons>
    </ion-toolbar>
    @for (toggle of toggles; track toggle[0]) {
      <ion-item lines="none">
        <ion-toggle [checked]="options()()[toggle[0]]" (ionChange)="set(toggle[0], $event.detail.checked)">{{ toggle[1] }}</ion-toggle>
      </ion-item>
    }
  `,
})
export class LinkOptionsPopover {
  protected readonly overlays = inject(Overlays);
  protected readonly toggles = toggles;
  /**
   * The signal itself, not its value. The template thus calls twice: once for the input, once for
   * the options in it.
   */
  readonly options = input.required<WritableSignal<LinkOptions>>();

  protected set(option: keyof LinkOptions, on: boolean) {
    // A new object is needed, because a signal compares by reference. Changing the old one in
    // place would leave the opener's computed links as they were.
    this.options().update((options) => ({ ...options, [option]: on }));
  }
}
