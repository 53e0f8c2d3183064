/*
 * Shows pictures as rows that are added at the end, removed by position and reordered through the
 * list component, whose move event goes through moved to give the next value. Where new addresses
 * come from is itself an input, so a parent can swap the picker, or pass null to hide the row for
 * adding.
 */
import { Component, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ProblemMarkComponent } from '../problem-mark.component';
import { ReorderListComponent, moved } from '../reorder-list.component';
import { pickMedia } from './pick-media';

/** Holds the addresses of pictures, in an order that people change by dragging. */
@Component({
  selector: 'app-images-field',
  imports: [IonButton, IonIcon, IonItem, IonLabel, ProblemMarkComponent, ReorderListComponent],
  template: `
    @if (pick()) {
      <ion-item lines="none" button [detail]="false" (click)="add()">
        <ion-label>{{ label() }}</ion-label>
        <app-problem-mark slot="end" [problem]="problem()" />
        <ion-icon slot="end" color="primary" name="add-circle-outline" aria-hidden="true" />
      </ion-item>
    }
    <app-reorder-list what="image" [items]="value() ?? []" (move)="value.set(moved(value()!, $event))">
      <ng-template let-url let-index="index">
        <ion-item lines="none">
          <img slot="start" [src]="url" alt="" />
          <ion-label>Image: {{ index + 1 }}</ion-label>
          <ion-button slot="end" fill="clear" color="medium" [attr.aria-label]="'Remove image ' + (index + 1)" (click)="remove(index)">
            <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
          </ion-button>
        </ion-item>
      </ng-template>
    </app-reorder-list>
  `,
  styles: `
    img {
      width: 96px;
      height: 64px;
      margin-block: var(--space-4);
      border-radius: 8px;
      object-fit: cover;
    }
    ion-button ion-icon {
      font-size: var(--text-20);
    }
    app-reorder-list {
      padding-bottom: var(--space-8);
    }
  `,
})
export class ImagesFieldComponent implements FormValueControl<string[] | null> {
  private readonly overlays = inject(Overlays);
  /**
   * A template reaches only members of its class, so the imported function needs a field here.
   */
  protected readonly moved = moved;
  readonly value = model<string[] | null>([]);
  readonly touch = output();
  readonly label = input('Images');
  readonly problem = input<string>();
  /** Where a new one comes from. Without it, none can be added. */
  readonly pick = input<(() => Promise<string | null>) | null>(() => pickMedia(this.overlays, 'image'));

  protected async add() {
    const url = await this.pick()?.();
    // The list is read after the wait, so a picture removed in the meantime stays removed. A null
    // list becomes one with a single address.
    if (url) this.value.update((urls) => [...(urls ?? []), url]);
    // Reported also when nothing was picked: opening the picker counts as a visit to the field.
    this.touch.emit();
  }

  protected remove(index: number) {
    // Goes by position, as the same address can be in the list twice: index 2 of ['a', 'b', 'a']
    // leaves ['a', 'b']. Rows exist only when the value isn't null, hence the assertion.
    this.value.update((urls) => urls!.toSpliced(index, 1));
    this.touch.emit();
  }
}
