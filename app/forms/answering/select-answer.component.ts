/*
 * Offers the options of a select field in one of three ways, by its `select_display` setting:
 * "inline" gives buttons, "modal" a window, and anything else, also no setting, a sheet. All three
 * end in `Question.answer`. A button answers at once with what `pressed` makes of the field, the
 * sheet works on a signal that is read after it closes, and the window returns its data with a
 * role.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { chosenLabels, isOn, optionsOf, pressed, settingOf } from '#domain/forms/fields';
import { ChoiceSheetModal } from '../../kit/choice-sheet.modal';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ChosenButtonComponent } from './chosen-button.component';
import { Question } from './question';

/** One option or several: chosen in a sheet, in a window of their own, or by buttons that are there at once. */
@Component({
  selector: 'app-select-answer',
  imports: [ChosenButtonComponent, IonButton, IonIcon],
  template: `
    @let field = question.item();
    @if (display() === 'inline') {
      <div class="options">
        @for (option of options(); track $index) {
          @let on = isChosen(option.id);
          <ion-button [fill]="on ? 'solid' : 'outline'" [attr.aria-pressed]="on" (click)="question.answer(pressed(field, option.id))">
            @if (option.icon) {
              <ion-icon slot="start" [name]="option.icon" aria-hidden="true" />
            }
            {{ option.label }}
          </ion-button>
        } @empty {
          <span class="muted">None</span>
        }
      </div>
    } @else {
      <app-chosen-button
        [chosen]="chosen()"
        [placeholder]="settingOf(field, 'placeholder') || 'Choose'"
        (press)="display() === 'modal' ? openModalSelect() : openSheet()"
      />
    }
  `,
  styles: `
    .options {
      display: flex;
      flex-wrap: wrap;
      justify-content: center;
      gap: var(--space-8);
    }
    ion-button {
      margin: 0;
    }
  `,
})
export class SelectAnswerComponent {
  private readonly overlays = inject(Overlays);
  protected readonly question = inject(Question);
  protected readonly pressed = pressed;
  protected readonly settingOf = settingOf;

  protected readonly display = computed(() => settingOf(this.question.item(), 'select_display'));
  protected readonly options = computed(() => optionsOf(this.question.item()));
  protected readonly chosen = computed(() => chosenLabels(this.question.item()).join(', '));
  private readonly several = computed(() => this.question.item().type === 'checkbox_select');

  protected isChosen(id: string): boolean {
    const { value } = this.question.item();
    // Several answers are held as a list of ids, a single one as the bare id.
    return Array.isArray(value) ? value.includes(id) : value === id;
  }

  protected async openSheet() {
    const { name, required, value } = this.question.item();
    // The sheet is given this signal and not the field, so the field is answered once, after
    // closing, and not with each choice.
    const chosen = signal(value);
    const choices = () => this.options().map(({ id, label }) => ({ value: id as string | null, label }));
    const withNone = () => [...choices(), { value: null, label: 'None' }];
    // "None" stands for the answer `null`. It is left out where an answer is required, and also
    // where several can be chosen, since there letting go of every option already says the same.
    const inputs = { heading: name ?? '', choices: required || this.several() ? choices : withNone, chosen, several: this.several() };
    await this.overlays.openSheet(ChoiceSheetModal, inputs);
    // No role is asked for here: however the sheet was closed, what the signal holds becomes the
    // answer. If nothing was chosen, that is the value it started with.
    this.question.answer(chosen());
  }

  protected async openModalSelect() {
    const { ModalSelectComponent } = await import('./select.modal');
    const item = this.question.item();
    const { data, role } = await this.overlays.openModal(ModalSelectComponent, {
      item,
      options: this.options(),
      search: isOn(item, 'select_modal_searchable'),
      filters: settingOf(item, 'select_modal_filter_options') ?? '',
    });
    // Unlike the sheet, the window can be left without saving, and the earlier answer then stays.
    if (role === 'save') this.question.answer(data);
  }
}
