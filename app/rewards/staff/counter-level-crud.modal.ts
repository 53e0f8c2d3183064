/*
 * Defines how a level is created, summarised and edited in a list, and supplies the modal that the
 * definition opens. For a new level the modal can also turn the level being edited into a template
 * for a whole series. The template and the chosen upper limit feed computed values that preview
 * the series and enable its button. Creating the series passes the levels to the element draft,
 * closes the modal and reports how many were added.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { duplicate, newElementId } from '#domain/element-ids';
import { type RewardLevel, levelCount, levelSeries, newLevel } from '#domain/rewards';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import type { ElementDraft } from '../../kit/element-draft';
import { ElementModalComponent } from '../../kit/element-modal.component';
import type { ElementKind } from '../../kit/field-rows';
import { allIconNames } from '../../kit/icon-names';
import { Overlays } from '../../platform/overlays/overlays.service';

export const level: ElementKind<RewardLevel> = {
  name: 'Level',
  // The element id is spread last, so it wins over anything of the same name in the blank level,
  // and each fresh level gets a new one.
  fresh: () => ({ ...newLevel(), ...newElementId() }),
  icon: ({ icon }) => icon,
  // Missing limits read as 0, so a level without numbers is noted as "0 - 0".
  note: ({ lowerNumber, upperNumber }) => `${lowerNumber ?? 0} - ${upperNumber ?? 0}`,
  rows: [
    { label: 'Name', key: 'name', control: 'text' },
    { label: 'Description', key: 'description', control: 'textarea' },
    { label: 'Lower limit', key: 'lowerNumber', control: 'number' },
    { label: 'Upper limit', key: 'upperNumber', control: 'number' },
    { label: 'Color', key: 'color', control: 'text' },
    { label: 'Icon', key: 'icon', control: 'icon' },
  ],
  // The class is declared further down and can't be read while this constant is initialised. The
  // function puts that off until the modal is opened.
  modal: () => Promise.resolve(CounterLevelCrudModal),
};

/** One level, or the first of a whole series. */
@Component({
  selector: 'counter-level-crud',
  imports: [ElementModalComponent, IonButton, IonIcon, IonInput, IonItem],
  template: `
    <app-element-modal [element]="element()">
      @if (element().isNew) {
        <h2 class="section">Series</h2>
        <div class="list">
          <ion-item>
            <ion-input
              labelPlacement="stacked"
              type="number"
              inputmode="decimal"
              label="Series up to"
              [value]="upperLimit()"
              (ionInput)="upperLimit.set($any($event.target).value === '' ? null : +$any($event.target).value)"
            />
          </ion-item>
          <div class="about">
            @if (returnLevels()) {
              <p>Based on your template level this will create {{ returnLevels() }} levels of {{ returnRange() }} points each.</p>
            } @else {
              <p>For a series, the level's upper limit has to be above its lower one, and the series has to go further up.</p>
            }
            <p class="muted">
              The name and description of the subject level will substitute the terms '#index', '#upperNumber' & '#lowerNumber' with that
              levels value during creation.
            </p>
            <ion-button expand="block" fill="outline" [disabled]="!returnLevels()" (click)="addSeries()">
              <ion-icon slot="start" name="repeat" aria-hidden="true" />Create
            </ion-button>
          </div>
        </div>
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
class CounterLevelCrudModal {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  readonly element = input.required<ElementDraft<RewardLevel>>();

  /**
   * Null stands for a cleared field. The template maps the empty string to it, because a plain
   * conversion would make it 0.
   */
  protected readonly upperLimit = signal<number | null>(150);
  private readonly template = computed(() => this.element().record());
  /**
   * A level from 10 to 25 gives 15. The result can be zero or negative, but the template shows it
   * only when returnLevels is truthy.
   */
  protected readonly returnRange = computed(() => (this.template().upperNumber ?? 0) - (this.template().lowerNumber ?? 0));
  protected readonly returnLevels = computed(() => levelCount(this.template(), this.upperLimit()));

  /** Each gets an icon of its own, as far as they can be read. */
  protected async addSeries() {
    // Icons are optional here: if the names can't be loaded, the error is logged and the empty
    // list lets the series go ahead.
    const icons = await allIconNames().then(
      ({ regular }) => regular,
      (error: unknown) => (console.error(error), []),
    );
    // With no names the index is 0, the lookup gives undefined, and the template's own icon is
    // used. Each call draws afresh, so two calls can return the same name.
    const icon = () => icons[Math.floor(Math.random() * icons.length)] ?? this.template().icon;
    const levels = levelSeries(this.template(), this.upperLimit(), icon);
    // The levels have to reach the element draft before the modal closes, and the toast comes last
    // so that it appears once the modal has gone.
    this.element().add(levels.map(duplicate));
    await this.overlays.closeModal();
    await this.feedback.presentToast(`Added ${levels.length} levels`, 1000);
  }
}
