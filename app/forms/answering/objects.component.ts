/*
 * Edits one dictionary in a modal, with the form that belongs to the given field. On opening, the
 * form is loaded and the existing values are merged into it, and the items then write into a
 * signal of this component. Closing with "save" turns the fields back into a dictionary for the
 * opener, and closing with "delete" tells by its role alone what to do. The state at opening is
 * remembered, to tell whether anything would be lost on leaving.
 */
import { Component, type OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Data } from '#domain/documents';
import { dictionaryKey, dictionaryOf, withDictionary } from '#domain/forms/answers';
import { type FormField, type FormSubmissionRecord, newSubmission } from '#domain/forms/form';
import { textOf } from '#domain/encoding';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { askBeforeLeaving } from '../../core/unsaved';
import { EmptyComponent } from '../../kit/empty.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { FormService } from '../form.service';
import { FormDataComponent } from './form-data.component';
import { FormItemComponent } from './form-item.component';

/** Fills in the form behind a field that holds fields. What is typed here reaches the field with "save" only. */
@Component({
  selector: 'app-objects',
  imports: [EmptyComponent, FormDataComponent, FormItemComponent, IonButton, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="item().name ?? ''">
      @if (formSubmission().form) {
        <ng-container end>
          @if (showDelete() && value()) {
            <ion-button color="danger" aria-label="Delete" (click)="overlays.closeModal({}, 'delete')">
              <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
            </ion-button>
          }
          <ion-button strong [disabled]="forms.disableSubmit(formSubmission())" (click)="done()">{{ value() ? 'Save' : 'Add' }}</ion-button>
        </ng-container>
      }
    </app-modal-header>
    <div class="page form">
      @for (field of shown(); track field.id) {
        <app-form-item
          mode="card_label_left"
          [item]="field"
          [formSubmission]="formSubmission"
          [uid]="uid()"
          [riid]="riid()"
          [showDetail]="!!formSubmission().form?.wrapFieldDescriptions"
        />
      } @empty {
        <app-empty heading="Nothing to fill in" [loading]="loading()" [failure]="failure()" />
      }
      @for (field of others(); track field.id) {
        <app-form-data [form]="{ items: others() }" [itemId]="field.id" />
      }
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      justify-content: flex-start;
      background: var(--ground);
    }
    .page {
      flex: 1;
      width: 100%;
      overflow-y: auto;
    }
  `,
})
export class ObjectsComponent implements OnInit {
  protected readonly forms = inject(FormService);
  protected readonly overlays = inject(Overlays);
  private readonly feedback = inject(UiFeedbackService);

  readonly item = input.required<FormField>();
  /** Null for a new one. */
  readonly value = input<Data | null>(null);
  readonly uid = input<string | null>();
  readonly rid = input<string | null>();
  readonly riid = input<string | null>();
  readonly showDelete = input(false);

  /**
   * A holder apart from the one of the outer form, which is why leaving without "save" costs the
   * outer form nothing.
   */
  protected readonly formSubmission = signal<FormSubmissionRecord>(newSubmission());
  protected readonly loading = signal(true);
  protected readonly failure = signal<Error | null>(null);
  /**
   * Each field is checked against the full list and not against the visible part, and this runs
   * again whenever the holder changes, so an answer can bring up or hide other fields at once.
   */
  protected readonly shown = computed(() => {
    const items = this.formSubmission().form?.items ?? [];
    return items.filter((field) => this.forms.displayForConditionalCheck(field, items));
  });

  /**
   * Worked out from the dictionary as it was handed in, not from what is typed here. These are
   * shown for reading only.
   */
  protected readonly others = computed(() => this.forms.otherAnswers(this.formSubmission().form, this.value()));
  /** The answers as they were when this was opened. */
  private begun = '';

  /**
   * Leaving counts as a change only after loading, because "begun" is empty until then. Saving on
   * the way out doesn't pass the button, so the same check for missing answers is made here, and
   * false reports that nothing was saved.
   */
  constructor() {
    askBeforeLeaving({
      changed: () => !!this.begun && this.begun !== this.typed(),
      save: async () => {
        if (this.forms.disableSubmit(this.formSubmission())) {
          await this.feedback.presentToast('Something is missing', 2000);
          return false;
        }
        return this.done();
      },
    });
  }

  /**
   * Compares values alone, as text. Typing something and then restoring it counts as unchanged,
   * and accepting a text without a change of value doesn't count either.
   */
  private readonly typed = () => textOf(this.formSubmission().form?.items.map(({ value }) => value));

  async ngOnInit() {
    try {
      const form = await this.forms.subordinateForm(this.item());
      const value = this.value();
      if (form) {
        // An existing dictionary is laid into the fields of the form, while a new one starts with
        // the form just as it was loaded.
        this.formSubmission.update((holder) => ({
          ...holder,
          form: value ? { ...form, items: withDictionary(form.items, value, 'empty') } : form,
        }));
        // This reads the holder, so it has to come after the update above. Taken earlier, it would
        // not contain the values that were merged in.
        this.begun = this.typed();
        // Not awaited, so the fields appear without waiting for it.
        void this.forms.checkForDynamicSelectors(this.formSubmission, this.uid(), this.rid(), this.riid());
      }
    } catch (error) {
      // The error goes to the empty state in the template, which stands there as long as no field
      // is shown.
      this.failure.set(error as Error);
    }
    // Reached after success and failure alike, so the empty state stops loading in either case.
    this.loading.set(false);
  }

  /**
   * The form is there by now, as the button for this appears only along with it. The original
   * dictionary goes in as well as the fields. The promise is returned because saving on leaving
   * waits for it.
   */
  protected done() {
    return this.overlays.closeModal(dictionaryOf(this.formSubmission().form!.items, dictionaryKey(this.item()), this.value()), 'save');
  }
}
