/*
 * Draws a row for each person with picture, name and an optional second line, or a single "None"
 * row for an empty list. The parent decides through functions what each row says and whether it
 * can be removed, and it also does the removing: a click here only emits the uid.
 */
import { Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { PersonRecord } from '#domain/user-records';
import { nameOf } from '#domain/user-records';
import { ListRowComponent } from '../../kit/list-row.component';

/** People who have to do with a shared record, a line each. */
@Component({
  selector: 'app-people-rows',
  imports: [IonButton, IonIcon, ListRowComponent],
  host: { class: 'list' },
  template: `
    @for (person of people(); track person.uid) {
      @let name = nameOf(person);
      <app-list-row [heading]="name" [line]="lineOf()(person.uid)" [image]="person.photo || 'assets/person.svg'">
        @if (removes()(person.uid)) {
          <ion-button actions fill="clear" color="danger" [attr.aria-label]="'Remove ' + name" (click)="removed.emit(person.uid)">
            <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
          </ion-button>
        }
      </app-list-row>
    } @empty {
      <app-list-row heading="None" />
    }
  `,
  styles: `
    :host {
      --picture-radius: 50%;
      display: block;
    }
  `,
})
export class PeopleRowsComponent {
  protected readonly nameOf = nameOf;
  readonly people = input.required<readonly PersonRecord[]>();
  /**
   * Called with a person's uid while their row is drawn.
   */
  readonly lineOf = input<(uid: string) => string | null>(() => null);
  /**
   * Decides row by row whether the button is there; left unset, the list is read-only.
   */
  readonly removes = input<(uid: string) => boolean>(() => false);
  readonly removed = output<string>();
}
