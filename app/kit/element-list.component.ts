/*
 * Shows a list of elements as rows and writes every change back into `value`, the model that a
 * form binds to. What a row shows and which steps are possible comes from the kind in `of`. Adding
 * and editing go through `open`, which hands the list's own signal to a modal, or lets the kind
 * pick elements instead. Reordering and duplicating are offered in a mode of their own,
 * `arranging`, in which the extra actions and the content below the rows are put away.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, Injector, TemplateRef, computed, contentChild, inject, input, model, output, signal } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import type { Data } from '#domain/documents';
import { duplicate } from '#domain/element-ids';
import { withOwnIds } from './element-draft';
import { openElement } from './open-element';
import { ElementKind, elementProblem } from './field-rows';
import { ListRowComponent } from './list-row.component';
import { ProblemMarkComponent } from './problem-mark.component';
import { ReorderListComponent, moved } from './reorder-list.component';

/**
 * Holds a list of elements. Staff add, edit, duplicate, delete and reorder them, each in a modal of its kind. Further buttons
 * stand beside the one that adds, and `<ng-template #below let-element>` below the line of each element.
 */
@Component({
  selector: 'app-element-list',
  imports: [
    IonBadge,
    IonButton,
    IonIcon,
    IonItem,
    IonLabel,
    ListRowComponent,
    NgTemplateOutlet,
    ProblemMarkComponent,
    ReorderListComponent,
  ],
  template: `
    <ion-item>
      <ion-label>{{ label() }}</ion-label>
      <app-problem-mark slot="end" [problem]="problem()" />
      @if (value()?.length) {
        <ion-button
          slot="end"
          fill="clear"
          color="medium"
          [attr.aria-label]="(of().made ? 'Reorder ' : 'Reorder and duplicate ') + label()"
          [attr.aria-pressed]="arranging()"
          (click)="arranging.set(!arranging())"
        >
          <ion-icon slot="icon-only" [name]="arranging() ? 'close' : 'ellipsis-vertical'" aria-hidden="true" />
        </ion-button>
      }
      @if (of().alsoPick) {
        <ion-button slot="end" fill="clear" [attr.aria-label]="'Make ' + label() + ' from links'" (click)="pickMore()">
          <ion-icon slot="icon-only" name="link" aria-hidden="true" />
        </ion-button>
      }
      <ion-button slot="end" fill="clear" [attr.aria-label]="'Add ' + of().name.toLowerCase()" (click)="add()">
        <ion-icon slot="icon-only" name="add-circle-outline" aria-hidden="true" />
      </ion-button>
      <ng-content />
    </ion-item>
    <app-reorder-list [what]="of().name" [items]="lines()" [active]="arranging()" (move)="value.set(moved(value()!, $event))">
      <ng-template let-element let-index="index">
        @let kind = of();
        <app-list-row
          opens
          [detail]="!arranging()"
          [icon]="kind.icon?.(element)"
          [image]="kind.image?.(element)"
          [heading]="(kind.title ? kind.title(element, index) : element.name) || kind.name + ' ' + (index + 1)"
          [line]="kind.note?.(element)"
          (press)="open(element)"
        >
          @for (badge of kind.badges?.(element); track badge.text) {
            <ion-badge [color]="badge.color">{{ badge.text }}</ion-badge>
          }
          <app-problem-mark slot="end" wrong [problem]="problemOf(element)" />
          @if (arranging() && !kind.made) {
            <ion-button
              actions
              fill="clear"
              color="medium"
              [attr.aria-label]="'Duplicate ' + kind.name.toLowerCase() + ' ' + (index + 1)"
              (click)="duplicate(element)"
            >
              <ion-icon slot="icon-only" name="copy-outline" aria-hidden="true" />
            </ion-button>
          }
          @for (action of actionsOf(element); track action.label) {
            <ion-button actions fill="clear" color="medium" [attr.aria-label]="action.label" (click)="action.run(element)">
              <ion-icon slot="icon-only" [name]="action.icon" aria-hidden="true" />
            </ion-button>
          }
        </app-list-row>
        @if (!arranging()) {
          <ng-container *ngTemplateOutlet="below() ?? null; context: { $implicit: element }" />
        }
      </ng-template>
    </app-reorder-list>
    @if (!value()?.length) {
      <p class="muted">{{ of().none ?? 'None' }}</p>
    }
  `,
  styles: `
    ion-badge {
      margin-inline-end: var(--space-4);
    }
    p {
      margin: 0;
      padding: 0 var(--space-16) var(--space-16);
    }
  `,
})
export class ElementListComponent implements FormValueControl<readonly Data[] | null> {
  private readonly injector = inject(Injector);
  /**
   * The template can reach members of the class but not imports, hence this alias.
   */
  protected readonly moved = moved;

  /**
   * Null and an empty list are treated alike: both show the kind's text for none, and adding to
   * either makes a new array. Updates replace the array and never change it in place.
   */
  readonly value = model<readonly Data[] | null>([]);
  /**
   * Emitted when a modal has closed or a pick for a new element has ended, even if nothing came of
   * it.
   */
  readonly touch = output();
  /** Somebody has edited an element and is done with it. */
  readonly edited = output();
  /** A new element is in the list for which something was made elsewhere. */
  readonly made = output();
  readonly label = input.required<string>();
  readonly of = input.required<ElementKind>();
  /** What is wrong with the list, or with an element in it. */
  readonly problem = input<string>();
  /**
   * Switched by the button in the header, which is there only while the list has elements.
   */
  protected readonly arranging = signal(false);
  /**
   * While arranging, hidden elements are shown too, because a move is applied to the whole of
   * `value`. With A hidden in A, B, C, the rows would be B, C, and the first row's place would be
   * that of A in the full list.
   */
  protected readonly lines = computed(() => {
    const [all, { hidden }] = [this.value() ?? [], this.of()];
    return hidden && !this.arranging() ? all.filter((element) => !hidden(element)) : all;
  });

  /**
   * Optional: without such a template the outlet gets null and draws nothing.
   */
  protected readonly below = contentChild<TemplateRef<{ $implicit: Data }>>('below');

  protected readonly problemOf = (element: Data) => elementProblem(this.of(), element);
  /**
   * An action without `when` yields undefined and so counts as allowed; only a `when` that answers
   * false, not null or undefined, hides it.
   */
  protected readonly actionsOf = (element: Data) =>
    this.arranging() ? [] : (this.of().actions ?? []).filter(({ when }) => when?.(element) ?? true);

  /** A copy stands at the end, with all that its original has but for what its kind changes. */
  protected duplicate(element: Data) {
    // The kind's changes are spread last, so they win over the copied fields. After that
    // `withOwnIds` compares ids: a copy whose id is still taken in the list gets a new one, and a
    // copy without an id stays without.
    const [copy] = withOwnIds(this.value(), [{ ...duplicate(element), ...this.of().duplicated?.(element) }]);
    this.value.update((all) => [...all!, copy!]);
    // Null tells the kind that there was no earlier state, just as when a new element is added
    // from its modal.
    this.of().afterEdit?.(copy!, null);
  }

  /**
   * Public, so that a parent can start adding the way the button in the header does.
   */
  add() {
    return this.open(null);
  }

  /**
   * Adds what the kind's second picker returns. A picker that is missing or returns nothing leaves
   * the list untouched.
   */
  protected async pickMore() {
    const picked = (await this.of().alsoPick?.()) ?? [];
    if (!picked.length) return;
    this.value.update((all) => [...(all ?? []), ...picked]);
    // A single pick is opened at once for editing; several are just appended. It is read back from
    // the end of the list, so that the modal gets the element that stands there and edits it
    // instead of adding another.
    if (picked.length === 1) await this.open(this.value()!.at(-1)!);
  }

  /**
   * Null stands for a new element. A kind with `pick` never opens a modal for one, but its
   * existing elements are still edited in the modal.
   */
  protected async open(element: Data | null) {
    // Read once, so that the steps after an await go on with the kind they began with.
    const kind = this.of();
    if (!element && kind.pick) {
      const picked = await kind.pick();
      // An empty pick doesn't set the value, so a cancelled picker causes no change in the form.
      if (picked.length) this.value.update((all) => [...(all ?? []), ...picked]);
      return this.touch.emit();
    }
    // The modal gets the signal and not a copy of the list, so edits land in `value` while it is
    // still open. The role tells how it was closed, not whether something changed.
    const role = await openElement(kind, this.value, element, this.injector);
    this.touch.emit();
    // ElementModalComponent closes with "done" from its save button, and with "made" when the
    // kind's `made` returned something for a new element. Deleting closes without a role, so then
    // `touch` is all that is emitted.
    if (role === 'done') this.edited.emit();
    if (role === 'made') this.made.emit();
  }
}
