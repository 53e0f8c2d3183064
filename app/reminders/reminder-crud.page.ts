/*
 * Collects a reminder or a recurring note in one form and stores it as a new record of the person
 * it is for. The first segment of the address settles whether a note or a reminder is made and
 * whether staff or a member makes it, and with that the rows, the starting values and the page
 * that follows. Everything filled in lives in one value, which the form, the channel switches, a
 * note template and the kept draft write to. Saving turns the picked times into a schedule, joins
 * it with the rest and resets the page only after the write has succeeded.
 */
import { Component, computed, effect, inject, untracked } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import type { Data } from '#domain/documents';
import { type Sending, sendingPath, textProblem } from '#domain/integrations';
import { type CustomerNoteRecord, newNote, notesPath } from '#domain/notes';
import { type Channel, type ReminderRecord, channels, newReminder, ownTextsADay, remindersPath } from '#domain/reminders';
import { type Picked, scheduleOf } from '#domain/schedule';
import { deviceZone } from '#domain/home-zone';
import { type WebhookName, webhooksPath } from '#domain/webhooks';
import { pagePath, pageQuery } from '../core/address';
import { AuthService } from '../core/auth.service';
import { plannable } from '../core/clock';
import { FcmService } from '../core/fcm.service';
import { keepTyped } from '../core/keep-typed';
import { pageLeaver } from '../core/leave-page';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { reachedByPush } from '../core/reached-by-push';
import { askBeforeLeaving } from '../core/unsaved';
import { perVisit, visits } from '../core/visits';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { type Choice, type FieldRow, rulesOf } from '../kit/field-rows';
import { FieldRowsComponent, RowDirective } from '../kit/field-rows.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { OpensDirective } from '../kit/page/menu-navigation';
import { PressedDirective } from '../kit/pressed.directive';
import { NoteCollectionsService } from '../notes/note-collections.service';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** What somebody fills in here. */
interface Made {
  subjectReminder: ReminderRecord;
  noteTemplate: CustomerNoteRecord;
  picked: Picked;
}

/** Pickers go by these minutes. */
const step = 5;

/**
 * Monday to Saturday are 1 to 6 by their place in the array. Sunday has place 0, which is falsy,
 * so it becomes 7.
 */
const weekdays: Choice[] = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'].map((label, day) => ({
  value: day || 7,
  label,
}));
/**
 * Place 0 becomes day 1 and place 30 becomes day 31, so the values are days as people count them.
 */
const days: Choice[] = Array.from({ length: 31 }, (_, day) => ({ value: day + 1, label: String(day + 1) }));
/**
 * Turns stored records into choices by their id. A record without a name stays selectable, with an
 * empty label.
 */
const named = (records: readonly { id: string | null; name: string | null }[]) =>
  records.map(({ id, name }): Choice => ({ value: id, label: name ?? '' }));

/** Members set themselves a reminder or a recurring note, and staff remind a member. */
@Component({
  selector: 'app-reminder-crud',
  imports: [
    FieldRowsComponent,
    IonButton,
    IonChip,
    IonIcon,
    IonLabel,
    IonSegment,
    IonSegmentButton,
    MemberPageComponent,
    OpensDirective,
    RowDirective,
    PressedDirective,
  ],
  templateUrl: './reminder-crud.page.html',
  styleUrl: './reminder-crud.page.css',
})
export class ReminderCrudPage {
  protected readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly leaveAfter = pageLeaver();
  private readonly notebooks = inject(NoteCollectionsService);
  private readonly overlays = inject(Overlays);
  protected readonly push = inject(FcmService);
  private readonly isReachedByPush = reachedByPush();
  private readonly path = pagePath();
  private readonly query = pageQuery();

  /**
   * A plain value, read once when the page is built. It stands above the rows and the starting
   * values because these read it.
   */
  protected readonly showNote = this.path.segments[0] === 'addnoterecurring';
  /**
   * Staff make reminders for somebody else, so this also decides in the store step whose uid the
   * record goes under.
   */
  protected readonly operator = this.path.segments[0] === 'controls' ? 'staff' : 'user';
  protected readonly name = this.showNote ? { name: 'Recurring note', icon: 'list' } : { name: 'Reminder', icon: 'alarm' };
  protected readonly ownTextsADay = ownTextsADay;

  /**
   * Shared by the starting time, the Time row and the kept draft, so that all three go by the same
   * earliest time.
   */
  private readonly planned = plannable(step);

  /**
   * The starting values of a visit. A reminder begins with push switched on, a recurring note with
   * push off, since the note alone is enough for it. A note is recurring in any case, a reminder
   * only if the query asks for it with type=recurring. Weekday, day of the month and repeating
   * time begin as null, so the required rows have to be filled in before anything is stored.
   */
  protected readonly made = perVisit<Made>(() => ({
    subjectReminder: newReminder({ push: !this.showNote, addedBy: this.operator }),
    noteTemplate: newNote({ collection: this.path.get('ncid') }),
    picked: {
      type: this.showNote || this.query.get('type') === 'recurring' ? 'recurring' : 'single',
      time: this.planned.from(),
      recurranceMode: 'daily',
      weekday: null,
      monthday: null,
      recurranceTime: null,
    },
  }));

  /**
   * Only whether there is an accountSid matters here: without it, text messages are not offered.
   */
  protected readonly twilioConfig = live(() => this.database.doc<{ accountSid?: string }>('config/twilio/config/config'));
  /**
   * Read for two things: whether email can be offered, and how long a text message may be.
   */
  protected readonly sending = live(() => this.database.doc<Sending>(sendingPath));
  /**
   * The empty array stands in until the webhooks arrive, so that their length and names can be
   * read straight away.
   */
  protected readonly webhooks = live(() => this.database.collection<WebhookName>(webhooksPath).where('asset', '==', 'reminder'), []);

  /**
   * The channels that can be switched on here. Email and text depend on the settings of the
   * business, a task on access to the controls, and a webhook on that access plus at least one
   * webhook for reminders.
   */
  protected readonly platforms = computed(() => {
    const [mails, texts, staff] = [!!this.sending()?.email, !!this.twilioConfig()?.accountSid, this.auth.entersControls()];
    const all: { name: string; channel: Channel; icon: string; offered: boolean }[] = [
      { name: 'Push', channel: 'push', icon: 'notifications', offered: true },
      { name: 'Email', channel: 'email', icon: 'mail', offered: mails },
      { name: 'Text', channel: 'sms', icon: 'text', offered: texts },
      { name: 'Task', channel: 'task', icon: 'list', offered: staff },
      { name: 'Webhook', channel: 'webhook', icon: 'code', offered: staff && !!this.webhooks().length },
    ];
    // Push alone leaves nothing to choose, so the list is then empty and push keeps its starting
    // value. With email set up and nothing else, it holds Push and Email.
    return mails || texts || staff ? all.filter(({ offered }) => offered) : [];
  });

  /**
   * Each key is a path into the value above, and each condition gets that whole value. The form
   * takes its rules from these same rows, so a change of a row here changes the validation too.
   */
  protected readonly rows: readonly FieldRow<Made>[] = [
    ...(this.showNote
      ? ([
          { label: 'Note title', key: 'noteTemplate.title', control: 'text', placeholder: 'title', required: true },
          { label: 'Note content', key: 'noteTemplate.note', control: 'textarea', placeholder: 'note' },
          {
            label: 'Note collection',
            key: 'noteTemplate.collection',
            control: 'choice',
            // A function rather than a list, because the notebooks may arrive after the rows are
            // built.
            choices: () => named(this.notebooks.notebooksOf('customer')),
            placeholder: 'Choose',
          },
        ] as const)
      : []),
    { label: 'Title', key: 'subjectReminder.title', control: 'text', placeholder: 'title', required: true, when: isAnyReminder },
    {
      label: 'Message',
      key: 'subjectReminder.message',
      control: 'textarea',
      placeholder: 'message',
      when: isAnyReminder,
      // The length matters only to a text message, and title and message count together. The limit
      // is undefined until the sending settings are loaded.
      problem: ({ subjectReminder: { sms, title, message } }) => (sms ? textProblem(this.sending()?.longestText, title, message) : null),
    },
    {
      label: 'Type',
      key: 'picked.type',
      control: 'choice',
      choices: ['single', 'recurring'].map((type) => ({ value: type, label: type })),
      // A recurring note starts as recurring and has to stay so, hence it gets no choice of type.
      when: () => !this.showNote,
    },
    {
      label: 'Time',
      key: 'picked.time',
      control: 'datetime',
      ...this.planned,
      step,
      required: true,
      when: ({ picked }) => picked.type === 'single',
    },
    {
      label: 'Webhook',
      key: 'subjectReminder.webhookId',
      control: 'choice',
      choices: () => named(this.webhooks()),
      expected: true,
      // Asked for only while the webhook channel is on, as the record has to say which webhook is
      // meant.
      when: ({ subjectReminder }) => subjectReminder.webhook,
    },
    {
      label: 'Staff task',
      key: 'subjectReminder.taskText',
      control: 'textarea',
      expected: true,
      when: ({ subjectReminder }) => subjectReminder.task,
    },
    {
      label: 'Due hours after create',
      key: 'subjectReminder.taskDueHours',
      control: 'number',
      placeholder: '0',
      when: ({ subjectReminder }) => subjectReminder.task,
    },
    { label: 'Repeat', key: 'picked.recurranceMode', control: 'own', when: isRecurring },
    {
      label: 'Day',
      key: 'picked.monthday',
      control: 'choice',
      choices: days,
      placeholder: '1st of the month',
      required: true,
      // Daily needs no day at all, weekly needs a weekday and monthly a day of the month, so at
      // most one of the two Day rows applies.
      when: (made) => isRecurring(made) && made.picked.recurranceMode === 'monthly',
    },
    {
      label: 'Day',
      key: 'picked.weekday',
      control: 'choice',
      choices: weekdays,
      placeholder: 'every monday',
      required: true,
      when: (made) => isRecurring(made) && made.picked.recurranceMode === 'weekly',
    },
    { label: 'Time', key: 'picked.recurranceTime', control: 'time', step, required: true, when: isRecurring },
    { label: 'Limit occurrences', key: 'subjectReminder.runOccurances', control: 'number', placeholder: '5', when: isRecurring },
  ];

  /**
   * Joins the rules of the rows with one that they don't express, the limit of occurrences.
   */
  protected readonly form = form(this.made, (made) => {
    rulesOf(this.rows)(made);
    // An empty limit means no limit and passes. Zero is falsy as well, so it is told apart from
    // empty first and then refused: 5 passes, while 0, -1 and 2.5 don't.
    validate(made.subjectReminder.runOccurances, ({ value }) => {
      const limit = value();
      return !limit && limit !== 0
        ? null
        : Number.isInteger(limit) && limit > 0
          ? null
          : { kind: 'limit', message: 'This is no number of times' };
    });
  });

  /**
   * Keeps what is typed under a key made of the address, so that drafts of different addresses
   * stay apart. There is no key while nobody is signed in, and nothing to keep while nothing has
   * changed.
   */
  private readonly noteTyped = keepTyped<Made & Data>(
    computed(() => this.auth.uid() && `reminder ${this.path.segments.join('/')}`),
    () => (this.made.changed() ? { ...this.made() } : null),
    (kept) => {
      // Something typed in the meantime wins over the kept draft.
      if (this.made.changed()) return;
      // Its time may have passed since
      const from = this.planned.from();
      // A time before the earliest one is raised to it: a draft for 9:00 that comes back when
      // 10:05 is the earliest gets 10:05. A later time stays, and so does an empty one.
      const { time } = kept.picked;
      this.made.set({ ...kept, picked: { ...kept.picked, time: time && time < from ? from : time } });
    },
  );
  /**
   * Runs after a successful save and when changes are discarded. The value goes back first, so
   * that the draft keeper then sees the reset state and not the old text.
   */
  private readonly reset = () => {
    this.made.reset();
    this.noteTyped();
  };

  constructor() {
    // Leaving with changes offers the same store step as the page itself. Both functions are
    // fields, which are set before the constructor body runs, and arrow functions, so they keep
    // their this when handed over.
    askBeforeLeaving({ changed: this.made.changed, save: this.store, discard: this.reset });
    const template = this.path.get('notetemplate');
    const visit = visits();
    // Reading the visit makes this run again for each one. The untracked call keeps the uid that
    // startFrom reads from becoming a second trigger, which would load the template again and
    // overwrite the note being edited.
    effect(() => {
      visit();
      if (template) void untracked(() => this.startFrom(template));
    });
  }

  /** Each occurrence is to be a new note like this one. */
  private async startFrom(id: string) {
    // Needs somebody signed in, since the template is among that person's own notes. If it is
    // gone, the page simply keeps its empty note.
    const note = await this.database.doc<CustomerNoteRecord>(`${notesPath(this.auth.uid()!)}/${id}`).get();
    if (!note) return;
    const fresh = {
      id: null,
      addedBy: 'customer' as const,
      archived: false,
      complete: false,
      reviews: 0,
      archivedAt: null,
      addedAt: null as never,
    };
    // The later spreads win: defaults fill what an old note lacks, the note brings its content,
    // and the fresh values clear its id and its history. The current value is read after the load,
    // so what was typed into the other fields by then survives.
    this.made.begin({ ...this.made(), noteTemplate: { ...newNote(), ...note, ...fresh } });
  }

  /** A reminder on no channel would remind of nothing. */
  protected readonly doesNothing = computed(() => !this.showNote && !channels.some((channel) => this.made().subjectReminder[channel]));

  /** It would only show in the open app. */
  protected readonly isUnheard = computed(() => {
    // Choosing text messages counts only if there is a phone number to send them to.
    const isByText = this.made().subjectReminder.sms && !!this.auth.userObject()?.phone;
    // The comparison with false matters: as long as it is unknown whether push reaches this
    // person, nothing is claimed. Task and webhook don't count, since isAnyReminder looks at push,
    // text and email alone.
    return isAnyReminder(this.made()) && this.isReachedByPush() === false && !this.auth.account()?.emailVerified && !isByText;
  });

  /**
   * Copies both levels instead of changing them in place, so that the signal gets a new value and
   * all that depends on it updates.
   */
  protected togglePlatform(channel: Channel) {
    this.made.update((made) => ({ ...made, subjectReminder: { ...made.subjectReminder, [channel]: !made.subjectReminder[channel] } }));
  }

  /**
   * Passes on the running store step together with the page to go to: the member's notes or
   * reminders, or for staff the user they were looking at.
   */
  protected async addReminder() {
    await this.leaveAfter(
      this.store(),
      this.showNote ? '/myrecurringnotes' : this.operator === 'staff' ? `/controls/users/${this.path.get('uid')}` : '/myreminders',
    );
  }

  /**
   * Resolves to true only once the record is written. With false the page keeps all that was
   * typed, so that the person can correct it or try again.
   */
  private readonly store = async (): Promise<boolean> => {
    const { subjectReminder, noteTemplate, picked } = this.made();
    const schedule = scheduleOf(picked, deviceZone());
    // The toast shows the first message of the form. The general words cover what has no message
    // there, such as a reminder without a channel.
    if (!schedule || this.form().invalid() || this.doesNothing()) {
      await this.feedback.presentToast(this.form().errorSummary()[0]?.message ?? 'Something is missing', 2000);
      return false;
    }
    // Staff store under the member named in the address, a member under their own uid. Taking the
    // signed-in uid for both would remind the staff instead.
    const uid = this.operator === 'staff' ? this.path.get('uid')! : this.auth.uid()!;
    const location = this.auth.getCurrentActiveLocationLid();
    // The order of the spreads lets the schedule and the fields below override the typed record. A
    // limit of 5 that was typed before switching to a single reminder ends up as null. The note is
    // stored only in note mode, because other pages tell a recurring note from a reminder by
    // whether noteTemplate is set.
    const reminder: ReminderRecord = {
      ...subjectReminder,
      ...schedule,
      uid,
      runOccurances: (schedule.type === 'recurring' && subjectReminder.runOccurances) || null,
      location,
      locationTimezone: this.locations.returnLocationObjectFromId(location)?.openingHoursTz ?? null,
      noteTemplate: this.showNote ? noteTemplate : null,
    };
    const added = this.overlays.busy(() => this.database.collection(remindersPath(uid)).add(reminder));
    // A failed write stops here, before the reset that would throw away the input.
    if (!(await this.feedback.saved(added))) return false;
    this.reset();
    return true;
  };
}

/**
 * Whether a message goes out to the person. Title and message are asked for only then, as a task
 * has its own text and a recurring note can do without any message.
 */
function isAnyReminder({ subjectReminder: { push, sms, email } }: Made) {
  return push || sms || email;
}

function isRecurring({ picked }: Made) {
  return picked.type === 'recurring';
}
