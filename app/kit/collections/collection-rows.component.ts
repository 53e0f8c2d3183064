/*
 * Draws records as rows that can be pressed, pulled aside for actions, or moved. It holds no list
 * itself: the records, their order and whether ordering is on come from `order`, and each move is
 * handed back to it. The parent gives the texts as functions and the actions as data, from which
 * `actionsOf` picks what fits a record and a place. Pressing a row only emits it, so where that
 * leads is up to the parent.
 */
import { Component, booleanAttribute, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import { ListRowComponent } from '../list-row.component';
import { ReorderListComponent } from '../reorder-list.component';
import type { Reordering } from '../reordering';
import type { RowAction, Stored } from './row-actions';

/** The records of one collection, as staff open them, put them in order, and do whatever else with one. */
@Component({
  selector: 'app-collection-rows',
  imports: [IonButton, IonIcon, IonItemOption, IonItemOptions, IonItemSliding, ListRowComponent, ReorderListComponent],
  template: `
    <app-reorder-list class="list" [items]="order().items()" [active]="order().active()" [what]="what()" (move)="order().move($event)">
      <ng-template let-record let-place="index">
        <div class="row">
          <ion-item-sliding #row>
            @for (side of sides; track side) {
              <ion-item-options [side]="side">
                @for (action of actionsOf(record, side); track action.label) {
                  <ion-item-option
                    [color]="side === 'end' ? 'primary' : 'medium'"
                    [attr.aria-label]="action.label"
                    (click)="action.run(record); row.close()"
                  >
                    <ion-icon slot="icon-only" [name]="action.icon" aria-hidden="true" />
                  </ion-item-option>
                }
              </ion-item-options>
            }
            <app-list-row
              opens
              [class.struck]="struck()?.(record)"
              [class.capitalize]="capitalize()"
              [heading]="record[nameField()] || unnamed()"
              [line]="line()(record, place)"
              (press)="opened.emit(record)"
            />
          </ion-item-sliding>
          @if (order().active()) {
            @for (action of actionsOf(record); track action.label) {
              <ion-button
                fill="clear"
                [class.pulled]="action.at !== 'beside'"
                [attr.aria-label]="action.label"
                [title]="action.label"
                (click)="action.run(record)"
              >
                <ion-icon slot="icon-only" [name]="action.icon" aria-hidden="true" />
              </ion-button>
            }
          }
        </div>
      </ng-template>
    </app-reorder-list>
  `,
  styles: `
    .row {
      display: flex;
      align-items: center;
    }
    ion-item-sliding {
      flex: 1;
      min-width: 0;
    }
    ion-button {
      --padding-start: var(--space-8);
      --padding-end: var(--space-8);
    }
    /* Nobody pulls a row aside with a mouse */
    @media (hover: none), (max-width: 767px) {
      .pulled {
        display: none;
      }
    }
  `,
})
export class CollectionRowsComponent {
  /**
   * Shared with the parent, whose reorder buttons may use the same object: what is moved here is
   * moved there.
   */
  readonly order = input.required<Reordering<Stored>>();
  /**
   * The key of the field, not a name. It is looked up in each record, and an empty value there
   * gives way to `unnamed`.
   */
  readonly nameField = input.required<string>();
  /** What stands for a name that is missing. */
  readonly unnamed = input('unnamed');
  /** Names that have no capital begin with one. */
  readonly capitalize = input(false, { transform: booleanAttribute });
  /**
   * The default gives no text, so the template can call it without a check. `struck` has no
   * default and is called with `?.` instead.
   */
  readonly line = input<(record: Stored, place: number) => string | undefined>(() => undefined);
  readonly struck = input<(record: Stored) => boolean>();
  /** What one of them is, for those who hear the page. */
  readonly what = input.required<string>();
  /**
   * Their labels must differ, as the template tracks the buttons by them.
   */
  readonly rowActions = input.required<readonly RowAction[]>();
  readonly opened = output<Stored>();

  /**
   * 'beside' is no side to which a row can be pulled, so actions placed there show only as buttons
   * during ordering.
   */
  protected readonly sides = ['start', 'end'] as const;
  /**
   * The template asks once for each side, and once without a side for the buttons shown during
   * ordering. With Duplicate at 'beside' and Merge at 'end', the side 'end' gives Merge alone, and
   * no side gives both. An action without `when` fits every record; `??` lets a `when` that
   * returns false stand, which `||` would turn into true.
   */
  protected readonly actionsOf = (record: Stored, side?: RowAction['at']) =>
    this.rowActions().filter(({ at, when }) => (!side || at === side) && (when?.(record) ?? true));
}
