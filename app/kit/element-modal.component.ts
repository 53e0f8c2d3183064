import { Component, computed, contentChildren, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Data } from '#domain/documents';
import { keepTyped } from '../core/keep-typed';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { askBeforeLeaving } from '../core/unsaved';
import { Overlays } from '../platform/overlays/overlays.service';
import type { ElementDraft } from './element-draft';
import type { Any, FieldRow } from './field-rows';
import { FieldRowsComponent, RowDirective } from './field-rows.component';
import { ModalHeaderComponent } from './modal-header.component';

/**
 * Edits one element of a list by its rows. A modal that has more to show wraps it around its own content:
 *
 *     <app-element-modal [element]="element()">…</app-element-modal>
 *
 * What is marked `top` stays in sight while the rest scrolls. With tabs it says itself which rows stand above its content. Rows
 * with the control "own" are drawn by an `appRow` in it, as on a page.
 */
@Component({
  selector: 'app-element-modal',
  imports: [FieldRowsComponent, IonButton, IonContent, IonIcon, ModalHeaderComponent],
  template: `
    @let its = element();
    <app-modal-header [done]="!its.isNew && !its.kind.savedAtOnce" [heading]="(its.isNew ? 'Add ' : 'Edit ') + its.kind.name.toLowerCase()">
      <ng-container start>
        @if (!its.isNew && (its.kind.deletable?.(its.record()) ?? true)) {
          <ion-button color="danger" aria-label="Delete" (click)="delete()">
            <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      <ng-container end>
        @if (its.isNew && !series()) {
          <ion-button strong (click)="add()">Add</ion-button>
        }
        @if (!its.isNew && its.kind.savedAtOnce) {
          <ion-button aria-label="Save" (click)="overlays.closeModal(undefined, 'done')">
            <ion-icon slot="icon-only" name="save" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      <ng-content select="[top]" />
    </app-modal-header>
    <ion-content>
      <div class="page" [class]="width()">
        @if (its.gone()) {
          <p class="card" role="status">Somebody has changed or deleted this meanwhile. If you go on editing, yours is kept as well.</p>
        }
        <app-field-rows [rows]="rows() ?? its.kind.rows" [form]="its.form" [templates]="templates()" />
        <ng-content />
      </div>
    </ion-content>
  `,
})
export class ElementModalComponent {
  protected readonly overlays = inject(Overlays);
  private readonly feedback = inject(UiFeedbackService);
  readonly element = input.required<ElementDraft<Any>>();
  readonly rows = input<readonly FieldRow<Any>[]>();
  readonly width = input<'form' | 'grid'>('form');
  /** Makes several out of a new one. Then the modal has a button of its own that adds them. */
  readonly series = input<((element: Any) => Any[]) | null>(null);
  protected readonly templates = contentChildren(RowDirective);

  /** A new one isn't in the page's draft yet. It waits for whoever adds one there again. */
  private readonly address = inject(Router).url;
  private readonly noteTyped = keepTyped<Data>(
    computed(() => (this.element().isNew ? `${this.element().kind.name} ${this.address}` : null)),
    () => (this.element().waits() ? this.element().record() : null),
    (kept) => {
      if (this.element().waits()) return;
      this.element().fill(kept);
      void this.feedback.typedBefore('added');
    },
  );

  constructor() {
    askBeforeLeaving({
      changed: () => this.element().waits(),
      save: () => this.add(),
      discard: () => {
        this.element().drop();
        this.noteTyped();
      },
    });
  }

  /** Only what has all that it needs joins the list. Else people are led to what is missing. */
  async add(): Promise<boolean> {
    const { add, form, kind, record } = this.element();
    const [problem] = form().errorSummary();
    if (problem) {
      form().markAsTouched();
      problem.fieldTree().focusBoundControl();
      // It may stand on another tab
      await this.feedback.presentToast(problem.message ?? 'Something is missing', 2000);
      return false;
    }
    const made = await kind.made?.(record());
    if (made === null) return false;
    const whole = { ...record(), ...made };
    add(this.series()?.(whole) ?? [whole]);
    this.noteTyped();
    await this.overlays.closeModal(undefined, made && 'made');
    return true;
  }

  protected async delete() {
    const { kind, record, delete: remove } = this.element();
    if (!((await kind.beforeDelete?.(record())) ?? true)) return;
    remove();
    await this.overlays.closeModal();
  }
}
