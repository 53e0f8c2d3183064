/*
 * Edits one date of a class inside the general element modal, adding fields for its start and
 * length. For a new date it also offers a series: number and interval feed a function that the
 * modal gets once more than one date is asked for. A date that is stored and comes from no rule
 * can instead be turned into a weekly rule, which is left to the kind of the element.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import type { BookableItem } from '#domain/bookables';
import { type repeats, seriesOf } from '#domain/class-rules';
import { newId } from '#domain/documents';
import { ChoiceFieldComponent } from '../../../kit/choice-field.component';
import type { ElementDraft } from '../../../kit/element-draft';
import { ElementModalComponent } from '../../../kit/element-modal.component';
import { choices } from '../../../kit/field-rows';
import { RowDirective } from '../../../kit/field-rows.component';
import { Overlays } from '../../../platform/overlays/overlays.service';
import type { ClassKind } from './item-kinds';
import { LengthFieldComponent, StartFieldComponent } from './time-span';

/** Nobody plans more by hand, and a slip of the finger makes no million. */
const most = 366;

/** One date of a class. A new one can be the first of a series, and one that staff made can become a rule. */
@Component({
  selector: 'item-crud',
  imports: [
    ChoiceFieldComponent,
    ElementModalComponent,
    IonButton,
    IonIcon,
    IonInput,
    IonItem,
    LengthFieldComponent,
    RowDirective,
    StartFieldComponent,
  ],
  template: `
    @let its = element();
    <app-element-modal #modal [element]="its" [series]="count() > 1 ? series : null">
      <ng-template appRow="startTime">
        <app-start-field [start]="$any(its.form.startTime)" [end]="$any(its.form.endTime)" [zone]="kind().zone()" />
      </ng-template>
      <ng-template appRow="endTime">
        <app-length-field [start]="$any(its.form.startTime)" [end]="$any(its.form.endTime)" [zone]="kind().zone()" />
      </ng-template>
      @if (its.isNew) {
        <h2 class="section">More dates</h2>
        <div class="list">
          <ion-item>
            <ion-input
              labelPlacement="stacked"
              type="number"
              inputmode="numeric"
              label="Number"
              min="1"
              [value]="number()"
              (ionInput)="number.set(+$any($event.detail.value))"
            />
          </ion-item>
          <app-choice-field label="Interval" [choices]="intervals" [(value)]="interval" />
          <div class="about">
            <p class="muted">
              For a few dates, each of which you can change. What takes place every week is easier under “Weekly”: new dates follow by
              themselves.
            </p>
            <ion-button expand="block" fill="outline" [disabled]="!its.form().valid()" (click)="modal.add()">
              <ion-icon slot="start" name="repeat" aria-hidden="true" />Generate {{ count() > 1 ? count() : '' }}
            </ion-button>
          </div>
        </div>
      } @else if (!its.record().configId) {
        <ion-button expand="block" fill="outline" [disabled]="!its.form().valid()" (click)="useBaseRule()">
          <ion-icon slot="start" name="repeat" aria-hidden="true" />Convert to weekly rule
        </ion-button>
      }
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
    .about {
      padding: var(--space-12) var(--space-16);
    }
    p {
      margin: 0 0 var(--space-12);
    }
  `,
})
export class ItemCrudModal {
  private readonly overlays = inject(Overlays);
  readonly element = input.required<ElementDraft<BookableItem>>();
  /**
   * The cast holds as long as this modal is opened for dates of classes: it needs the zone and the
   * conversion that this kind has.
   */
  protected readonly kind = computed(() => this.element().kind as ClassKind);

  /**
   * The values are used as keys of `repeats`, spelled as they are there. The cast in `series`
   * hides a mismatch from the compiler.
   */
  protected readonly intervals = choices(['daily', 'weekly', 'monthly', 'quaterly']);
  protected readonly interval = signal<unknown>('weekly');
  protected readonly number = signal(1);
  /**
   * Turns what was typed into a usable count: 5.7 gives 5, an emptied field reads as 0 and gives
   * 1, and 1000 is cut to 366.
   */
  protected readonly count = computed(() => Math.min(most, Math.floor(this.number()) || 1));

  /**
   * Reads the count and interval when it is called, not when it is handed over, so the latest
   * input counts. With a count of 1 the template passes null instead, and a single date is added.
   */
  protected readonly series = (first: BookableItem) =>
    seriesOf(first, this.count(), this.interval() as keyof typeof repeats, this.kind().zone(), newId);

  /**
   * Converts the record as it stands in the modal, with edits just made. Declining leaves the
   * modal open and the date untouched; it closes once the conversion has been handed over.
   */
  protected async useBaseRule() {
    const sure = await this.overlays.confirm(
      'Convert to weekly rule',
      'This will convert the existing item into a rule. All existing items with the same name and weekly times will be converted into ' +
        'rule occurrence. Rules only manage 6 weeks worth of bookings, any existing items beyond this period will be removed on converting.',
      'Convert',
    );
    if (!sure) return;
    this.kind().convert(this.element().record());
    await this.overlays.closeModal();
  }
}
