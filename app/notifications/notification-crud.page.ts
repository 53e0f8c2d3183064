/*
 * Lets staff write a new notification or change a stored one on the same page. The address
 * decides: nid is 'add' for a new one, and mode names the channel. The fields write into one
 * draft, and whole lays the channel of the address over it for the length check, the reach and the
 * troubles. A new one leaves through addItem, which checks it, asks, writes whole back into the
 * draft and stores it. A stored one is saved by the editor actions, with editItem before and
 * toList after.
 */
import { Component, computed, inject, input, resource, viewChild } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Router } from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { features } from '#domain/collections';
import { dateText } from '#domain/dates';
import { type AudienceKind, type NotificationRecord, addressed, audiences, missingIn, newNotification } from '#domain/notifications';
import { type Delivery, deliveriesPath, newsPath, peopleText, questionToDelete, timed } from '#domain/notifications';
import { textProblem } from '#domain/integrations';
import { linkTo } from '#domain/outside';
import { decode, textOf } from '#domain/encoding';
import { capital } from '#domain/users';
import { pagePath, pageQuery } from '../core/address';
import { plannable } from '../core/clock';
import { GroupsService } from '../core/groups.service';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { environment } from '../environment';
import { draft } from '../kit/draft';
import { EditorActionsComponent } from '../kit/editor-actions.component';
import { EditorDeleteComponent } from '../kit/editor-delete.component';
import { EmptyComponent } from '../kit/empty.component';
import { type FieldRow, rulesOf } from '../kit/field-rows';
import { FieldRowsComponent } from '../kit/field-rows.component';
import { locationChoices, recordChoices } from '../kit/record-choices';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { DeliveryComponent } from './delivery.component';
import { helpOn } from './help';
import { TroublesComponent } from './troubles.component';
import { wayOut } from './troubles';

/**
 * The order counts where a record has several channels: find takes the first that is set, so push
 * goes before email and email before sms.
 */
const channels = ['push', 'email', 'sms'] as const;
const list = '/notifications/manager';
/** Messages go out on the quarter hours. */
const step = 15;
/** Why some of the people don't get it. */
const lacks: Record<(typeof channels)[number], string> = {
  push: 'they allow no notifications. They find it in their list in the app.',
  email: 'they have no email address, share one, or want no news by email.',
  sms: 'they have no phone number, or share one.',
};
/**
 * Worded to follow “It goes out … as” in plan, which joins several with “and”.
 */
const names: Record<(typeof channels)[number], string> = { push: 'a push message', email: 'an email', sms: 'a text message' };
/**
 * Makes the condition under which a field row applies: the type of the notification is one of
 * these kinds. The record choices use the same test on the current draft.
 */
const isFor =
  (...kinds: AudienceKind[]) =>
  ({ type }: NotificationRecord) =>
    kinds.includes(type);

/**
 * Two rows share this and write the same key. That works because a notification has a single type,
 * so lastPurchase and lastActive never apply together.
 */
const days = { label: 'Days', key: 'days', control: 'number', placeholder: 'days since', required: true } as const;

/** Staff write a push message, an email or an SMS, send it or plan it, and edit or delete it later. */
@Component({
  selector: 'notification-crud',
  host: { class: 'form' },
  imports: [
    DeliveryComponent,
    EditorActionsComponent,
    EditorDeleteComponent,
    EmptyComponent,
    FieldRowsComponent,
    IonButton,
    IonFooter,
    IonIcon,
    IonToolbar,
    StaffPageComponent,
    TroublesComponent,
  ],
  template: `
    <app-staff-page badge="Manager" backTo="/controls/marketing" [heading]="heading()" [changes]="draft.path()" [help]="help()">
      <ng-container ngProjectAs="[aside]">
        @if (actions(); as its) {
          <app-editor-delete [of]="its" />
        }
      </ng-container>
      @if (!isNew && draft.state() === 'ready') {
        <app-editor-actions
          ngProjectAs="[actions]"
          [asksToDelete]="question()"
          [draft]="draft"
          [form]="form"
          [listRoute]="list"
          [texts]="{ added: '', saved: 'Saved notification' }"
          [beforeSave]="editItem"
          [afterSave]="toList"
        />
      }
      @if (isNew || draft.state() === 'ready') {
        @if (isNew) {
          <app-troubles [of]="way.troubles()" />
        }
        @if (plan(); as text) {
          <p class="unreached" role="status">{{ text }}</p>
        }
        <app-field-rows [rows]="rows" [form]="form" />
        @if (unreached(); as text) {
          <p class="unreached" role="status">{{ text }}</p>
        }
        @if (!isNew && draft.id(); as id) {
          <app-delivery [of]="id" />
        }
      } @else {
        <app-empty
          icon="trash-bin-outline"
          heading="There is nothing here any more"
          line="It may have been deleted."
          [loading]="draft.state() === 'loading'"
          [failure]="draft.error()"
        />
      }
      @if (isNew) {
        <ion-footer>
          <ion-toolbar>
            <ion-button class="foot" expand="block" (click)="addItem()">
              <ion-icon slot="start" [name]="draft.record().scheduledTime ? 'alarm' : 'send'" aria-hidden="true" />{{ button() }}
            </ion-button>
          </ion-toolbar>
        </ion-footer>
      }
    </app-staff-page>
  `,
  styles: `
    .unreached {
      margin: var(--space-12) var(--space-16);
      color: var(--muted);
    }
  `,
})
export class NotificationCrud {
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = inject(GroupsService);
  private readonly locations = inject(LocationService);
  private readonly navigation = inject(NavController);
  private readonly overlays = inject(Overlays);
  private readonly query = pageQuery();
  private readonly router = inject(Router);
  /**
   * The delete button stands in the aside but works through the actions component, which exists
   * only for a stored notification whose draft is ready. Until then this is undefined, and the
   * template leaves the button out.
   */
  protected readonly actions = viewChild(EditorActionsComponent);
  readonly nid = input<string>();
  /**
   * A plain value, read once when the page is created. The template, the schedule row, the reach
   * and the constructor all branch on it.
   */
  protected readonly isNew = pagePath().get('nid') === 'add';
  protected readonly list = list;

  /**
   * Free text from the address, or null. Only whole compares it with the channels; the heading
   * takes it as it stands.
   */
  private readonly type = computed(() => this.query.get('mode'));
  protected readonly help = computed(() => helpOn(this.type()));
  /**
   * For a stored one with the mode push, 'edit' and 'push' are joined. For a new one the first
   * entry is false, and the filter drops it, so that 'push' is left.
   */
  protected readonly heading = computed(() => capital([!this.isNew && 'edit', this.type() ?? 'notification'].filter(Boolean).join(' ')));

  protected readonly draft = draft<NotificationRecord>({
    collection: newsPath,
    // A function, because the input has no value yet while the fields are initialised.
    id: () => this.nid(),
    fresh: newNotification,
    changeType: 'notification',
  });

  /**
   * Without an id there is no document to ask for.
   */
  private readonly delivery = live(() => (this.draft.id() ? this.database.doc<Delivery>(`${deliveriesPath}/${this.draft.id()}`) : null));
  /**
   * Made from the delivery, so that the question can take into account how far the sending has
   * got. Without a record it is asked as for an empty one.
   */
  protected readonly question = computed(() => questionToDelete(this.delivery() ?? {}));

  /** What was entered for a location or a segment stays while another audience is chosen. */
  private entered: Partial<Pick<NotificationRecord, 'topic' | 'groupId'>> = {};

  /**
   * Serves twice: the template shows these rows, and the form below takes its rules from them. The
   * functions in here use whole, way and form members that are declared further down, so they
   * mustn't be called before the fields are initialised.
   */
  protected readonly rows: readonly FieldRow<NotificationRecord>[] = [
    { label: 'Title', key: 'title', control: 'text', expected: true },
    {
      label: 'Body',
      key: 'description',
      control: 'textarea',
      expected: true,
      // Only SMS are checked. Title, body and link go in together, and the link in the form that
      // linkTo gives it, not as the route that was entered. It reads whole because on a new one
      // the sms flag may come from the address alone.
      problem: () => {
        const { sms, title, description, route } = this.whole();
        return sms ? textProblem(this.way.longestText(), title, description, route && linkTo(route, environment.backendURL)) : null;
      },
    },
    { label: 'Image', key: 'imageUrl', control: 'image' },
    { label: 'Link', key: 'route', control: 'link' },
    {
      label: 'Audience',
      key: 'type',
      control: 'choice',
      // A location or a segment can be chosen only if there is at least one. With no locations and
      // two segments, 'location' is missing from the list and 'userGroup' is in it.
      choices: () =>
        Object.entries(audiences)
          .filter(([type]) => type !== 'location' || this.locations.locations().length)
          .filter(([type]) => type !== 'userGroup' || this.groups.groups().length)
          .map(([value, { label }]) => ({ value, label })),
      also: (notification) => {
        const { topic, groupId } = notification;
        // The topic 'all' is no location, and an empty groupId no segment, so neither replaces
        // what was remembered.
        this.entered = { ...this.entered, ...(topic !== 'all' && { topic }), ...(groupId && { groupId }) };
        // The topic is emptied before the remembered one is laid over it, so that an 'all' from
        // the former audience can't pass for a location. Who chose a location, went to all users
        // and comes back finds that location again.
        return addressed({ ...notification, topic: '', ...this.entered });
      },
    },
    { label: 'Location', key: 'topic', control: 'choice', choices: locationChoices(), required: true, when: isFor('location') },
    {
      label: 'Segment',
      key: 'groupId',
      control: 'choice',
      // Null while the segments load, since an empty list would say that there are none.
      choices: () => (this.groups.loading() ? null : this.groups.groups().map(({ id, name }) => ({ value: id, label: name }))),
      required: true,
      when: isFor('userGroup'),
    },
    {
      label: 'Reward program',
      key: 'rewardId',
      control: 'choice',
      choices: recordChoices(features.counters.items, () => isFor('reward')(this.draft.record())),
      required: true,
      when: isFor('reward'),
    },
    {
      label: 'Content item',
      key: 'contentId',
      control: 'choice',
      search: true,
      choices: recordChoices(features.pages.items, () => isFor('content')(this.draft.record())),
      required: true,
      when: isFor('content'),
    },
    { label: 'Engagement time', key: 'contentTime', control: 'number', placeholder: '0', help: 'In seconds.', when: isFor('content') },
    { label: 'Engaged after', key: 'contentAfterDate', control: 'datetime', when: isFor('content') },
    { ...days, help: 'For who has bought something, but nothing for so many days.', when: isFor('lastPurchase') },
    { ...days, help: 'For who hasn’t opened the app for so many days, or never has.', when: isFor('lastActive') },
    { label: 'Lower limit', key: 'rewardLowerLimit', control: 'number', placeholder: '0', when: isFor('reward') },
    { label: 'Upper limit', key: 'rewardUpperLimit', control: 'number', placeholder: '10', when: isFor('reward') },
    {
      label: 'Schedule',
      key: 'scheduledTime',
      control: 'datetime',
      ...plannable(step),
      step,
      // The time can be set only while the notification is new. A stored one shows it in plan
      // instead.
      when: () => this.isNew,
    },
  ];
  /**
   * The form works on the draft's own signal, so what is typed is in the draft at once and needs
   * no copying back.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.rows));
  /**
   * The first thing that stands in the way, or nothing if it can go out. What missingIn finds goes
   * before the errors of the form. addItem shows this text, and button leaves out the number while
   * there is one.
   */
  protected readonly missing = computed(() => missingIn(this.draft.record()) ?? this.form().errorSummary()[0]?.message);

  /** What goes out, on the way that the address names. */
  private readonly whole = computed((): NotificationRecord => {
    // Looked up and not cast, as the address may hold anything. An unknown mode gives undefined.
    const type = channels.find((channel) => channel === this.type());
    // With the mode email this adds push false, email true and sms false, whatever the draft says.
    // Without a known mode the flags of the draft stay.
    return { ...this.draft.record(), ...(type && Object.fromEntries(channels.map((channel) => [channel, channel === type]))) };
  });
  /**
   * Null as long as neither the address nor the draft names a channel.
   */
  protected readonly way = wayOut(() => channels.find((channel) => this.whole()[channel]) ?? null);
  /**
   * Asks the cloud how many people the audience has and how many of them the channel reaches. The
   * params are a text and not an object, because equal texts count as unchanged: typing a title
   * asks nothing new, while a new object would ask each time. For a stored notification they are
   * undefined, and the loader doesn't run.
   */
  private readonly reach = resource({
    // Who gets it doesn't depend on what it says
    params: () => (this.isNew ? textOf({ ...this.whole(), title: null, description: 'any', imageUrl: null, route: null }) : undefined),
    // Turns the text back into the record that it was made from, which is why the cast holds.
    loader: ({ params }) => this.cloud.notificationReach(decode(params) as NotificationRecord),
  });
  protected readonly button = computed(() => {
    if (this.draft.record().scheduledTime) return 'Schedule';
    // The number needs a connected channel, a known reach and a complete notification. Otherwise
    // it is 0, and the button says just “Send”, as it does when nobody is reached.
    const reached = this.way.isConnected() && this.reach.hasValue() && !this.missing() ? this.reach.value()!.reached : 0;
    return reached ? `Send to ${peopleText(reached)}` : 'Send';
  });
  protected readonly unreached = computed(() => {
    // Until the reach is known, both are 0, so that the comparison below fails and no line
    // appears. With 200 people and 150 reached, it speaks of 50 and adds the reason for the
    // channel.
    const { people, reached } = this.reach.hasValue() ? this.reach.value()! : { people: 0, reached: 0 };
    const channel = channels.find((channel) => this.whole()[channel]);
    return channel && people > reached ? `${people - reached} of ${peopleText(people)} won’t get it: ${lacks[channel]}` : null;
  });

  /**
   * Reads what is stored and not the draft: unsaved changes don't alter what goes out. Anything
   * that isn't scheduled gets no line.
   */
  protected readonly plan = computed(() => {
    const stored = this.draft.stored();
    if (stored?.status !== 'scheduled') return null;
    const how = channels.filter((channel) => stored[channel]).map((channel) => names[channel]);
    const when = dateText(stored.scheduledTime);
    return stored.missed ? `It was due ${when}, and hasn’t gone out.` : `It goes out ${when} as ${how.join(' and ')}.`;
  });

  constructor() {
    // Gives the draft the same way to save as the button at the bottom, so that a new notification
    // passes the same checks and the same question. The result of addItem tells whether it was
    // stored.
    if (this.isNew) this.draft.savedBy(() => this.addItem(), this.button);
  }

  /** Tells whether it is planned or on its way. */
  protected async addItem(): Promise<boolean> {
    // Taken once, so that the check, the question and the last message speak of the same time,
    // even after the record was replaced.
    const time = this.draft.record().scheduledTime;
    if (this.missing()) {
      const { title, description } = this.form;
      // The cursor goes to the title or the body first, where blanks alone count as empty. If both
      // are filled, it goes to the field with the first error.
      const empty = [title, description].find((field) => !field().value()?.trim());
      (empty ?? this.form().errorSummary()[0]?.fieldTree)?.().focusBoundControl();
      await this.feedback.presentToast(this.missing()!, 3000);
      return false;
    }
    // A time that was ahead when it was chosen may have passed while the page stood open.
    if (time && time < new Date()) {
      await this.feedback.presentAlert('This time is over', null, 'Choose a later one, or none to send it now.');
      return false;
    }
    const when = time ? `It goes out ${dateText(time)}.` : 'It goes out at once. Nobody can take it back.';
    if (!(await this.overlays.confirm(`${this.button()}?`, when, time ? 'Schedule' : 'Send'))) return false;
    // Kept from before the saving, for the message at the end.
    const trouble = this.way.troubles()[0]?.heading;
    // What fails goes out later. What was written before anything is connected doesn't
    const isKept = this.way.isConnected();
    // Here the channel of the address gets into the draft, which is what add stores. It happens
    // after the question, so that a “no” leaves the draft as it was.
    this.draft.record.set({ ...this.whole(), ...timed(time) });
    // If saving fails, the page stays open with everything that was entered.
    if (!(await this.feedback.saved(this.overlays.busy(() => this.draft.add())))) return false;
    // Comes after add, because toList chooses the list by the stored status.
    await this.toList();
    // A trouble is told only for what should go at once. With a connected channel it reads “Not
    // sent yet”, otherwise “Not sent”. A planned one is reported as scheduled.
    if (trouble && !time) await this.feedback.presentToast(`Not sent${isKept ? ' yet' : ''}: ${trouble}`, 4000);
    else await this.feedback.presentToastWithOptions(time ? 'Scheduled notification' : 'Sent notification');
    // Also true if a trouble holds it back: it is stored all the same.
    return true;
  }

  /**
   * An arrow function, like toList, because the editor actions get it as a value and call it
   * without this page.
   */
  protected readonly editItem = () => this.overlays.confirm('Edit', 'Edit notification?', 'Edit');

  /** Where it stands now, for those who aren't on their way elsewhere. */
  protected readonly toList = async () =>
    !this.router.currentNavigation() &&
    this.navigation.navigateBack(`${list}?type=${this.draft.stored()?.status ?? 'scheduled'}`, { replaceUrl: true });
}
