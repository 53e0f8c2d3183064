/*
 * Edits one step straight in the draft that it is given: each choice replaces the draft's record,
 * and the computed values below follow from it. What is offered depends on the integrations,
 * webhooks and segments found in the database, and on the rule that the step belongs to. The rows
 * tell which fields apply to the chosen type, while type, priorities and offset have controls of
 * their own. The offset is put together from separate counters, which live here and not in the
 * step.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRange } from '@ionic/angular/ion-range';
import { type ProcessTemplate, type StepType, autoreminder } from '#domain/automations';
import { type EmailSenderSettings, type Sending, emailPath, sendingPath, twilioPath } from '#domain/integrations';
import type { Channel } from '#domain/reminders';
import { segmentsPath } from '#domain/segments';
import { webhooksPath } from '#domain/webhooks';
import { capital } from '#domain/users';
import { live } from '../core/live';
import type { ElementDraft } from '../kit/element-draft';
import { ElementModalComponent } from '../kit/element-modal.component';
import { type FieldRow } from '../kit/field-rows';
import { RowDirective } from '../kit/field-rows.component';
import { ListRowComponent } from '../kit/list-row.component';
import { PressedDirective } from '../kit/pressed.directive';
import { recordChoices } from '../kit/record-choices';
import { ReorderListComponent, moved } from '../kit/reorder-list.component';
import { DATABASE } from '../platform/hosts';
import { type CounterName, counters, offsetSentence } from './offset';
import { type ProcessKind, stepTypes } from './process-kind';

/**
 * Types whose title and text fields are shown. Null is in the element type so that a step without
 * a type can be looked up, which simply finds nothing.
 */
const messages: readonly (StepType | null)[] = ['push', 'adaptive', 'email', 'sms'];
const operations = ['add', 'remove'].map((value) => ({ value, label: value }));

/** One step of an automation: what is done, and when. */
@Component({
  selector: 'process-crud-modal',
  imports: [
    ElementModalComponent,
    IonBadge,
    IonButton,
    IonChip,
    IonIcon,
    IonItem,
    IonLabel,
    IonRange,
    ListRowComponent,
    PressedDirective,
    ReorderListComponent,
    RowDirective,
  ],
  templateUrl: './processes-crud.modal.html',
  styleUrl: './processes-crud.modal.css',
})
export class ProcessesCrudModal {
  private readonly database = inject(DATABASE);
  readonly element = input.required<ElementDraft<ProcessTemplate>>();

  protected readonly step = computed(() => this.element().record());
  /**
   * The cast relies on the element having been made by processKind, since other kinds carry no
   * rule signal and this call would fail.
   */
  private readonly rule = computed(() => (this.element().kind as unknown as ProcessKind).rule());
  private readonly emails = live(() => this.database.doc<EmailSenderSettings>(emailPath));
  private readonly sending = live(() => this.database.doc<Sending>(sendingPath));
  private readonly texts = live(() => this.database.doc(twilioPath));
  /**
   * Just the webhooks whose asset is 'reminder' can be run by a step; the others wait for events
   * of their own.
   */
  private readonly webhooks = recordChoices({ path: webhooksPath, name: 'name' }, undefined, ({ asset }) => asset === 'reminder');
  private readonly segments = recordChoices({ path: segmentsPath, name: 'name' });

  /**
   * The integrations behind four of the types may be absent, and those types are then left out.
   * Records that are still loading count as absent, so a type can appear a moment later.
   */
  protected readonly types = computed(() => {
    const offered: Record<StepType, boolean> = {
      push: true,
      task: true,
      adaptive: true,
      webhook: !!this.webhooks()?.length,
      grouper: !!this.segments()?.length,
      email: !!this.sending()?.email,
      sms: !!this.texts(),
    };
    // The step's present type stays on offer even when its condition no longer holds. If the last
    // webhook is deleted, a webhook step still shows what it is, and can be switched off.
    return stepTypes.filter(({ name }) => offered[name] || name === this.step().type);
  });
  /**
   * Leaves out 'adaptive', which can't be one of its own priorities, and whatever is chosen
   * already. This is what keeps duplicates out, as addAdaptive appends without looking.
   */
  protected readonly others = computed(() =>
    this.types().filter(({ name }) => name !== 'adaptive' && !this.step().adaptivePriorities.includes(name)),
  );

  /**
   * Rules with the autoreminder marker keep each counter's own lower bound. For other rules the
   * bound is 0, so that their counters can't go below the trigger itself.
   */
  protected readonly counters = computed(() =>
    counters.map((counter) => ({ ...counter, min: this.rule().marker === autoreminder ? counter.min : 0 })),
  );
  protected readonly shown = signal<readonly CounterName[]>([]);
  /**
   * One number for each counter, shown or not. They are kept apart because the step stores just
   * their sum in minutes.
   */
  protected readonly counted = signal<Record<CounterName, number>>({ mins: 0, hours: 0, days: 0, weeks: 0 });
  protected readonly sentence = computed(() => offsetSentence(this.step().minsFromTrigger, this.rule().triggerTypes));
  /**
   * True for an offset of 0 or none at all, as long as 'booking' isn't among the rule's triggers.
   */
  protected readonly waits = computed(() => !this.step().minsFromTrigger && !this.rule().triggerTypes.includes('booking'));

  protected readonly rows = computed((): readonly FieldRow<ProcessTemplate>[] => {
    const { type, adaptivePriorities } = this.step();
    // An adaptive step needs the fields of all its priorities: with ['push', 'email'] the link and
    // the email template appear, but the task fields don't.
    const does = (one: Channel) => type === one || adaptivePriorities.includes(one);
    const name = capital(type ?? '');
    // Functions, because a row's `when` is called and not read. Both use the type taken above, so
    // a change of type makes new rows.
    const [chosen, isMessage] = [() => !!type, () => messages.includes(type)];
    return [
      { control: 'heading', label: 'What' },
      { control: 'own', label: 'Type', key: 'type' },
      { control: 'own', label: 'Priorities', key: 'adaptivePriorities', when: () => type === 'adaptive' },
      { control: 'heading', label: 'When', when: chosen },
      { control: 'own', label: 'Offset', key: 'minsFromTrigger', when: chosen },
      { control: 'heading', label: 'How', when: chosen },
      { control: 'text', label: `${name} title`, key: 'title', when: isMessage },
      { control: 'textarea', label: `${name} text`, key: 'message', when: isMessage },
      { control: 'link', label: `${name} link`, key: 'route', when: () => chosen() && does('push') },
      {
        control: 'textarea',
        label: 'Task description',
        key: 'taskText',
        expected: true,
        when: () => chosen() && does('task'),
      },
      {
        control: 'number',
        label: 'Due within (minutes) after creation',
        key: 'taskDueTime',
        when: () => chosen() && does('task'),
      },
      {
        control: 'choice',
        label: 'Segmenter operation',
        key: 'grouperOperation',
        choices: operations,
        placeholder: 'Choose',
        expected: true,
        when: () => chosen() && does('grouper'),
      },
      {
        control: 'choice',
        label: 'Segment',
        key: 'grouperUserGroupId',
        choices: this.segments,
        placeholder: 'Choose',
        expected: true,
        when: () => chosen() && does('grouper'),
      },
      {
        control: 'choice',
        label: 'Webhook',
        key: 'webhookId',
        choices: this.webhooks,
        placeholder: 'Choose',
        expected: true,
        when: () => chosen() && does('webhook'),
      },
      {
        control: 'choice',
        label: 'Email template',
        key: 'emailTemplateId',
        choices: () => (this.emails()?.templates ?? []).map(({ name, templateId }) => ({ value: templateId, label: name })),
        placeholder: 'Choose',
        when: () => chosen() && does('email'),
      },
    ];
  });

  /**
   * Puts a new object in place of the step instead of altering it, since a signal tells a change
   * by identity. The methods below that alter the step go through here.
   */
  private change(changes: Partial<ProcessTemplate>) {
    this.element().record.update((step) => ({ ...step, ...changes }));
  }

  /**
   * Choosing the present type again clears it, and the rows under "When" and "How" go with it.
   */
  protected choose(type: StepType) {
    this.change({ type: this.step().type === type ? null : type });
  }

  protected addAdaptive(name: StepType) {
    this.change({ adaptivePriorities: [...this.step().adaptivePriorities, name as Channel] });
  }

  /**
   * Takes a position and not a name: place 1 of ['push', 'email', 'sms'] leaves ['push', 'sms'].
   * The stored array itself isn't touched.
   */
  protected removeAdaptive(place: number) {
    this.change({ adaptivePriorities: this.step().adaptivePriorities.toSpliced(place, 1) });
  }

  protected reorderAdaptive(step: { from: number; to: number }) {
    this.change({ adaptivePriorities: moved(this.step().adaptivePriorities, step) });
  }

  /**
   * Changes only which counters are shown. A hidden one keeps its number, which still goes into
   * the sum in count.
   */
  protected toggle(name: CounterName) {
    this.shown.update((shown) => (shown.includes(name) ? shown.filter((other) => other !== name) : [...shown, name]));
  }

  protected count(name: CounterName, value: number) {
    this.counted.update((counted) => ({ ...counted, [name]: value }));
    // Reads counted after the update above, so the new value is in the sum; the other way round
    // the offset would lag one change behind. If hours weigh 60 and mins 1, counts of 2 and 30
    // give 150.
    this.change({ minsFromTrigger: counters.reduce((sum, { name, minutes }) => sum + minutes * this.counted()[name], 0) });
  }
}
