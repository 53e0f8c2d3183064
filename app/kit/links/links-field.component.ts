/*
 * Shows one text input per address and treats the list as immutable: typing, adding and removing
 * each build a new array for set, which writes the model and reports the touch. Rows are tracked
 * by position, so an input stays in place while its own text changes. Picked links arrive through
 * the same method once the modal has closed.
 */
import { Component, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { Overlays } from '../../platform/overlays/overlays.service';
import { pickLinks } from './pick-links';

/** Holds addresses in the app: typed one by one, or picked all at once, which takes the place of those that were there. */
@Component({
  selector: 'app-links-field',
  imports: [IonButton, IonIcon, IonInput, IonItem, IonLabel],
  template: `
    <ion-item>
      <ion-label>{{ label() }}</ion-label>
      <ion-button slot="end" fill="clear" [attr.aria-label]="'Pick ' + label()" (click)="pick()">
        <ion-icon slot="icon-only" name="link" aria-hidden="true" />
      </ion-button>
      <ion-button slot="end" fill="clear" [attr.aria-label]="'Add to ' + label()" (click)="set([...routes(), ''])">
        <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
      </ion-button>
    </ion-item>
    @for (route of routes(); track $index) {
      <ion-item>
        <ion-input
          inputmode="url"
          autocapitalize="off"
          [attr.aria-label]="label() + ' ' + ($index + 1)"
          [value]="route"
          (ionInput)="set(routes().with($index, $any($event.detail.value) ?? ''))"
          (ionBlur)="touch.emit()"
        />
        <ion-button
          slot="end"
          fill="clear"
          color="medium"
          [attr.aria-label]="'Remove ' + (route || 'the empty address')"
          (click)="set(routes().toSpliced($index, 1))"
        >
          <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
        </ion-button>
      </ion-item>
    }
  `,
})
export class LinksFieldComponent implements FormValueControl<readonly string[] | null> {
  private readonly overlays = inject(Overlays);
  readonly value = model<readonly string[] | null>([]);
  readonly touch = output();
  readonly label = input('Links');

  /**
   * Null from the form reads as an empty list, so the template can spread and splice without a
   * check.
   */
  protected readonly routes = () => this.value() ?? [];

  /**
   * Callers hand over a new array, since a signal ignores the same one changed in place. From
   * ['/a', '/b'], removing index 0 passes ['/b'].
   */
  protected set(routes: readonly string[]) {
    this.value.set(routes);
    this.touch.emit();
  }

  protected async pick() {
    const links = await pickLinks(this.overlays);
    // Without links, as after a dismissal, the typed addresses stay and no touch is reported.
    if (links.length) this.set(links.map(({ route }) => route));
  }
}
