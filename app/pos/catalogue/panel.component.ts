import { Component, DestroyRef, inject, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { Catalogue } from './catalogue';

/** What has to be known of a thing before it is added. Its folds stand beside each other where there is room. */
@Component({
  selector: 'app-pos-panel',
  imports: [IonButton, IonIcon],
  template: `
    <ng-content />
    <div class="folds"><ng-content select="app-fold, app-pos-codes" /></div>
    <ng-content select="[last]" />
    @if (adds()) {
      <ion-button expand="block" [disabled]="disabled()" (click)="add.emit()">
        <ion-icon slot="start" name="cart" aria-hidden="true" />Add to transaction
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: block;
      padding-bottom: var(--space-16);
    }
    .folds {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(100%, 280px), 1fr));
    }
    ion-button {
      margin: var(--space-16) var(--space-16) 0;
    }
  `,
})
export class PanelComponent {
  /** Where there is a button for each of several ways, this one isn't needed. */
  readonly adds = input(true);
  readonly disabled = input(false);
  /** The name of what is chosen here, as soon as anything is. */
  readonly chosen = input<string | null>(null);
  readonly add = output();

  constructor() {
    inject(DestroyRef).onDestroy(inject(Catalogue).hold(this));
  }
}
