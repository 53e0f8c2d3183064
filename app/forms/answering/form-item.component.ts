/*
 * Stands for one field of a form and gives the answer components the question they work on: it
 * provides itself under the Question token, which they inject. It keeps no copy of the field. The
 * field comes in as an input, and a change goes into the signal that the caller handed over, so
 * the caller has to take the field from that same signal for the change to show. Explanations and
 * texts to be accepted open in a modal.
 */
import { Component, booleanAttribute, computed, forwardRef, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { withField } from '#domain/forms/answers';
import { settingOf } from '#domain/forms/fields';
import type { FieldType, FormField } from '#domain/forms/form';
import { CleanPipe } from '../../core/clean.pipe';
import { linkOpener } from '../../core/open-link';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { Filling } from '../form.service';
import { DateAnswerComponent } from './date-answer.component';
import { DictionaryAnswerComponent } from './dictionary-answer.component';
import { FileAnswerComponent } from './file-answer.component';
import { ImageAnswerComponent } from './image-answer.component';
import { ListAnswerComponent } from './list-answer.component';
import { LocationAnswerComponent } from './location-answer.component';
import { PickerAnswerComponent } from './picker-answer.component';
import { SignatureAnswerComponent } from './signature-answer.component';
import { NumberAnswerComponent } from './number-answer.component';
import { Question } from './question';
import { RangeAnswerComponent } from './range-answer.component';
import { SelectAnswerComponent } from './select-answer.component';
import { TextAnswerComponent } from './text-answer.component';
import { ToggleAnswerComponent } from './toggle-answer.component';

/**
 * The mode is set as a class on the host as well. Both card modes also get the class "card", and
 * "card_label_top" is the one that counts as a slide.
 */
export type FieldMode = 'item_label_left' | 'card_label_left' | 'card_label_top';

/** These need the width of the page; the others stand beside the name of their field. */
const wide: readonly (FieldType | null)[] = ['text_area', 'range', 'array'];

/**
 * One field of a form, to be answered: as a line of a list, as a card, or as a slide. It writes into the signal that holds
 * what is filled in.
 *
 *     readonly submission = signal(newSubmission());
 *
 *     <app-form-item mode="card_label_left" [item]="field" [formSubmission]="submission" />
 */
@Component({
  selector: 'app-form-item',
  imports: [
    CleanPipe,
    DateAnswerComponent,
    IonButton,
    IonIcon,
    DictionaryAnswerComponent,
    FileAnswerComponent,
    ImageAnswerComponent,
    ListAnswerComponent,
    LocationAnswerComponent,
    PickerAnswerComponent,
    SignatureAnswerComponent,
    NumberAnswerComponent,
    RangeAnswerComponent,
    SelectAnswerComponent,
    TextAnswerComponent,
    ToggleAnswerComponent,
  ],
  providers: [{ provide: Question, useExisting: forwardRef(() => FormItemComponent) }],
  templateUrl: './form-item.component.html',
  styleUrl: './form-item.component.css',
  host: { '[class]': 'mode()', '[class.card]': "mode() !== 'item_label_left'" },
})
export class FormItemComponent extends Question {
  private readonly overlays = inject(Overlays);
  private readonly openLink = linkOpener();

  readonly mode = input.required<FieldMode>();
  readonly item = input.required<FormField>();
  /**
   * This is the signal itself and not what it holds, since "change" has to write into it.
   */
  readonly formSubmission = input.required<Filling>();
  readonly uid = input<string | null>();
  readonly riid = input<string | null>();
  /** Whether long names and descriptions go on in further lines. */
  readonly showDetail = input(false, { transform: booleanAttribute });

  /**
   * The first call reads the input and gives the signal, the second reads the signal. Both are
   * tracked, so a new signal and a new submission each bring this up to date.
   */
  protected readonly form = computed(() => this.formSubmission()().form);
  readonly slide = computed(() => this.mode() === 'card_label_top');
  /**
   * True for the wide types, and for a field of any other type whose choices are set to be
   * displayed inline.
   */
  protected readonly below = computed(() => {
    const item = this.item();
    return wide.includes(item.type) || settingOf(item, 'select_display') === 'inline';
  });
  /** Some texts have to be read before there is something to answer. */
  protected readonly showSelector = computed(() => !this.item().reviewToRespondMarkdown || this.item().reviewedSatisfied === true);

  /**
   * The part is laid over the field with the same id, and keys it doesn't name keep what they had.
   * With { value: 5 } the name, type and settings stay as they are.
   */
  change(part: Partial<FormField>) {
    this.formSubmission().update((submission) => withField(submission, this.item().id, (field) => ({ ...field, ...part })));
  }

  /**
   * A link goes before a text: the modal opens only when the field has no explanation link.
   */
  protected async itemExplanation() {
    const { explanationLink } = this.item();
    if (explanationLink) await this.openLink(explanationLink);
    else await this.read('explanation');
  }

  /**
   * Accepting sets reviewedSatisfied, which makes showSelector true. For a toggle, accepting is
   * the answer too, so its value turns true in the same update. For other types the spread of
   * false adds nothing, and closing the modal with another role changes nothing.
   */
  protected async reviewToRespond() {
    const { role } = await this.read('reviewToRespond');
    if (role === 'accepted') this.change({ reviewedSatisfied: true, ...(this.item().type === 'toggle' && { value: true }) });
  }

  /**
   * The modal is imported when it is first needed, so its code isn't loaded along with the form.
   * The result goes back to the caller, and reviewToRespond reads the role from it.
   */
  private async read(mode: 'explanation' | 'reviewToRespond') {
    const { ModalExplanationModal } = await import('./explanation.modal');
    return this.overlays.openModal(ModalExplanationModal, { item: this.item(), mode });
  }
}
