/*
 * Shows what is stored for one subject in a modal, a segment at a time, and lets members write,
 * edit and delete there. The chosen segment and the limit shape a live query; `row` gives each of
 * its records a heading and buttons, and the template puts the text, the emoji or the edit field
 * below. Writes go to the database by way of `feedback`, and no method here changes the list
 * itself. What is typed stays in signals until its write has succeeded.
 */
import { Component, computed, inject, input, linkedSignal, signal, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { type EngagementRecord, type EngagerRecord, engagementsPath, newEngagement } from '#domain/engagements';
import { keptName } from '#domain/user-records';
import { AuthService } from '../core/auth.service';
import { dateWriter } from '../core/dates';
import { live } from '../core/live';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { MessageFieldComponent } from '../kit/chat/message-field.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { DATABASE } from '../platform/hosts';

type Engagement = EngagementRecord & { id: string };

/**
 * How many rows a segment begins with; the list can ask for more through its two-way `limit`.
 */
const atOnce = 20;

/** What members say to one message: their comments, and who gave which reaction. */
@Component({
  selector: 'app-engage',
  imports: [
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonSegment,
    IonSegmentButton,
    IonTextarea,
    IonToolbar,
    MemberListComponent,
    MessageFieldComponent,
    ModalHeaderComponent,
  ],
  template: `
    <app-modal-header heading="Engagement">
      @if (engager(); as engager) {
        <ion-toolbar>
          <ion-segment scrollable [value]="segment()" (ionChange)="segment.set($any($event.detail.value))">
            <ion-segment-button value="comment" aria-label="Comments"
              ><ion-icon name="chatbubbles" aria-hidden="true"
            /></ion-segment-button>
            @for (reaction of engager.reactions; track reaction.id) {
              <ion-segment-button [value]="reaction.id" [attr.aria-label]="reaction.name">{{
                reaction.emoji || reaction.name
              }}</ion-segment-button>
            }
          </ion-segment>
        </ion-toolbar>
      }
    </app-modal-header>
    <ion-content>
      <div class="page">
        <app-member-list [of]="engagements" [row]="row()" [(limit)]="limit">
          <ng-template let-said>
            @if (edited()?.id === said.id) {
              <div class="edit">
                <ion-textarea
                  class="boxed"
                  autoGrow
                  aria-label="Comment"
                  [rows]="1"
                  [value]="edited()!.comment"
                  (ionInput)="edited.set({ id: said.id, comment: $event.detail.value ?? '' })"
                />
                <ion-button aria-label="Save" (click)="saveEditComment(said)">
                  <ion-icon slot="icon-only" name="save" aria-hidden="true" />
                </ion-button>
              </div>
            } @else if (said.comment) {
              <p class="comment">{{ said.comment }}</p>
            }
            @if (returnEngagerReaction(said.reactionId)?.emoji; as emoji) {
              <p>{{ emoji }}</p>
            }
            @if (said.share) {
              <p>Shared</p>
            }
          </ng-template>
        </app-member-list>
      </div>
    </ion-content>
    @if (segment() === 'comment') {
      <ion-footer>
        <app-message-field [(text)]="newComment" (send)="addComment()" />
      </ion-footer>
    }
  `,
  styles: `
    app-member-list {
      --picture-radius: 50%;
    }
    .comment {
      color: inherit;
      white-space: pre-line;
      overflow-wrap: anywhere;
    }
    .edit {
      display: flex;
      align-items: flex-end;
      gap: var(--space-8);
      margin-top: var(--space-4);
    }
    .edit ion-button {
      flex: none;
      width: 44px;
      height: 44px;
      margin: 0;
      --padding-start: 0;
      --padding-end: 0;
    }
  `,
})
export class EngageComponent {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);

  /**
   * Without one there is no bar of segments, so the segment stays "comment" and comments can still
   * be read and written.
   */
  readonly engagerId = input<string | null>(null);
  readonly subjectId = input.required<string>();

  protected readonly engager = live(() => {
    const id = this.engagerId();
    return id ? this.database.doc<EngagerRecord>(`engagers/${id}`) : null;
  });

  /** "comment", or the id of a reaction. */
  protected readonly segment = signal('comment');
  /**
   * Goes back to the start when the segment changes, but can be set in between: after 60 comments
   * were asked for, a switch to a reaction asks for 20 again.
   */
  protected readonly limit = linkedSignal<string, number | undefined>({ source: this.segment, computation: () => atOnce });
  protected readonly engagements = live(() => {
    const said = this.database.collection<Engagement>(engagementsPath).where('subjectId', '==', this.subjectId());
    const segment = this.segment();
    // A reaction is stored with `comment: null`, so the first filter keeps it out of the comments.
    // The other segments have the reaction's id as their value, which is compared as it is.
    const shown = segment === 'comment' ? said.where('comment', '!=', null) : said.where('reactionId', '==', segment);
    // Sorted before it is limited, so that the limit cuts off the oldest.
    return shown.orderBy('createdAt', 'desc').limit(this.limit()!);
  }, []);

  private readonly content = viewChild.required(IonContent);
  protected readonly newComment = signal('');
  /**
   * The one comment being edited, with its text as typed so far, apart from the stored record. The
   * template shows the field in the row whose id matches; null means that no row has it.
   */
  protected readonly edited = signal<{ id: string; comment: string } | null>(null);
  private readonly date = dateWriter();
  /**
   * Not a signal, as nothing on screen depends on it.
   */
  private sending = false;

  protected readonly row = computed(() => {
    // Read here and not in the function below, so that a change of member, rights or edited
    // comment makes a new function, and the list gets a new `row` input to draw its buttons from.
    const [uid, staff, edited] = [this.auth.uid(), this.auth.entersControls(), this.edited()];
    // The pencil is for the author alone, and only where there is a comment: a reaction has null
    // there. The bin is for the author and for staff, so staff can delete what others wrote but
    // not reword it.
    return (said: Engagement): MemberRow => ({
      heading: keptName(said.displayName),
      note: this.date(said.createdAt),
      ...(said.profileImage && { image: said.profileImage }),
      actions: [
        ...(said.uid === uid && said.comment !== null
          ? [{ icon: edited?.id === said.id ? 'close' : 'pencil', label: 'Edit', press: () => this.toggleEditComment(said) }]
          : []),
        ...(said.uid === uid || staff
          ? [{ icon: 'trash', label: 'Delete', color: 'danger', press: () => this.deleteEngagement(said) }]
          : []),
      ],
    });
  });

  /**
   * Undefined for a null id, for a reaction that the engager no longer has and while no engager is
   * there; the template then shows no emoji.
   */
  protected returnEngagerReaction = (id: string | null) => this.engager()?.reactions.find((reaction) => reaction.id === id);

  /**
   * Stores the typed text as a new engagement with neither reaction nor share. The field is
   * emptied only after that has worked, so a failed comment can be sent again.
   */
  protected async addComment(): Promise<void> {
    const member = this.auth.userObject();
    const comment = this.newComment();
    // A second press during a write is dropped, and so is one with nobody signed in; the text
    // stays in the field.
    if (!member || this.sending) return;
    this.sending = true;
    const record = newEngagement(member, this.subjectId(), { reactionId: null, comment, share: null });
    const stored = await this.feedback.saved(this.database.collection(engagementsPath).add(record));
    // Comes before the check of the result, or one failure would block every later comment.
    this.sending = false;
    if (!stored) return;
    // Somebody may have gone on typing
    this.newComment.update((text) => (text === comment ? '' : text));
    // The newest comes first, so the new comment is at the top.
    await this.content().scrollToTop(200);
  }

  protected deleteEngagement({ id, comment }: Engagement) {
    // A null comment marks a reaction. An empty one still counts as a comment, here as for the
    // pencil.
    const question = comment === null ? 'Delete this reaction?' : 'Delete this comment?';
    // The delete is handed over as a function, so it doesn't start before `feedback` calls it.
    return this.feedback.deleted(question, () => this.database.doc(`${engagementsPath}/${id}`).delete());
  }

  protected toggleEditComment({ id, comment }: Engagement) {
    // A second press on the same row closes the field and drops what was typed; a press on another
    // row moves the field there with that row's stored text.
    this.edited.update((edited) => (edited?.id === id ? null : { id, comment: comment ?? '' }));
  }

  protected async saveEditComment({ id }: Engagement): Promise<void> {
    const comment = this.edited()?.comment;
    // Merges, so that fields not named here, such as the author and the time, stay as stored. If
    // it fails, the field stays open with the text.
    if (!(await this.feedback.saved(this.database.doc(`${engagementsPath}/${id}`).merge({ id, comment, edit: false })))) return;
    this.edited.set(null);
    await this.feedback.presentToast('Edited comment', 1000);
  }
}
