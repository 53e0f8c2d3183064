/*
 * Shows one segment and lets a signed-in person join it, leave it or ask staff to be added. The
 * signals group, isMember and isOpen decide which buttons appear, and toggleGroup() turns one
 * button into joining or leaving. Membership is a document under the person's own groups, written
 * in one batch with the removal from segments that exclude this one. A request changes no
 * membership: it goes out as a support message.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { features } from '#domain/collections';
import { type SegmentCollectionRecord, type SegmentRecord, isJoinable, segmentsPath } from '#domain/segments';
import { memberMessage, supportPath } from '#domain/support';
import { asTitle } from '#domain/users';
import { AnalyticsService } from '../../core/analytics.service';
import { AuthService } from '../../core/auth.service';
import { GroupsService } from '../../core/groups.service';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NotShownComponent } from '../../kit/page/not-shown.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** One segment, which people join and leave here, or ask to be taken into. */
@Component({
  selector: 'segment-detail',
  imports: [GoneComponent, IonButton, IonIcon, MemberPageComponent, NotShownComponent],
  template: `
    <app-member-page noTabs [named]="name()">
      @if (group(); as its) {
        <div class="card">
          <h1>{{ asTitle(its.name) }}</h1>
          @if (auth.uid() && (isOpen() || isMember())) {
            <div class="line">
              @if (isMember()) {
                <p>Press <b>(x)</b> to <b>leave</b></p>
              } @else {
                <p>Press <b>(+)</b> to <b>join</b></p>
              }
              <ion-button
                [fill]="isMember() ? 'outline' : 'solid'"
                [attr.aria-label]="isMember() ? 'Leave' : 'Join'"
                (click)="toggleGroup(its)"
              >
                <ion-icon slot="icon-only" [name]="isMember() ? 'close' : 'add'" aria-hidden="true" />
              </ion-button>
            </div>
          }
          @if (auth.uid() && its.showRequestJoin && !isMember()) {
            <div class="line">
              <p>Press <b>(&gt;)</b> to <b>request</b> that staff add you to this group</p>
              <ion-button [fill]="its.allowSelfAdd ? 'outline' : 'solid'" aria-label="Request" (click)="sendGroupJoinRequest(its)">
                <ion-icon slot="icon-only" name="send" aria-hidden="true" />
              </ion-button>
            </div>
          }
          @if (auth.viewerKnown() && !auth.uid() && (its.allowSelfAdd || its.showRequestJoin)) {
            <div class="line">
              <p>Sign in to join</p>
              <ion-button (click)="auth.toSignIn()">Sign in</ion-button>
            </div>
          }
          @if (its.description) {
            <p class="about">{{ its.description }}</p>
          }
        </div>
        @if (auth.uid() && auth.viewerKnown() && its.allowSelfAdd && !its.showRequestJoin && !isOpen() && !isMember()) {
          <app-not-shown [rule]="its" />
        }
      } @else {
        <app-gone [of]="group" icon="people-outline" from="segments" />
      }
    </app-member-page>
  `,
  styles: `
    h1,
    p {
      margin: 0;
    }
    .line {
      display: flex;
      align-items: center;
      justify-content: space-between;
      gap: var(--space-16);
      margin-top: var(--space-12);
    }
    .about {
      margin-top: var(--space-12);
      white-space: pre-line;
    }
  `,
})
export class SegmentDetail {
  protected readonly asTitle = asTitle;
  protected readonly auth = inject(AuthService);
  private readonly analytics = inject(AnalyticsService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = inject(GroupsService);
  private readonly overlays = inject(Overlays);
  readonly gid = input.required<string>();

  /**
   * The path is built inside the function because gid, a required input, has no value yet while
   * the fields are initialised.
   */
  protected readonly group = live(() => this.database.doc<SegmentRecord>(`${segmentsPath}/${this.gid()}`));
  /**
   * Null as long as there is no group, so the page has no name to show until then.
   */
  protected readonly name = computed(() => {
    const group = this.group();
    return group ? { name: group.name ?? '', description: group.description, icon: group.icon } : null;
  });
  protected readonly isMember = computed(() => this.groups.checkIfUserIsInGroup(this.gid()));
  /** Whether this person can join by themselves. */
  protected readonly isOpen = computed(() => !!this.group() && isJoinable(this.gid(), this.group()!, this.auth.mygroups()));

  /**
   * Decides by the membership at the moment of the press, just as the button's label does.
   */
  protected readonly toggleGroup = (group: SegmentRecord) => (this.isMember() ? this.leave(group) : this.join(group));

  private async join(group: SegmentRecord) {
    // Not awaited here: saved() gets the running promise and its answer decides whether the toast
    // is shown.
    const joined = this.takeIn(group);
    this.analytics.sendEvent('self_add_to_group', this.gid());
    if (await this.feedback.saved(joined)) await this.feedback.presentToastWithOptions(`Added to ${group.name}`);
  }

  private async takeIn(group: SegmentRecord) {
    // Leaving the excluded segments and joining this one go out in a single commit, not as
    // separate writes.
    const batch = this.database.batch();
    // First, since the backend asks whether they were in it
    for (const id of await this.excluded(group)) batch.delete(this.membership(id));
    // The membership holds a copy of the segment's fields. id and type come after the spread so
    // that they win over fields of the same name in the record.
    await batch.set(this.membership(this.gid()), { ...group, id: this.gid(), type: 'group' }).commit();
  }

  /** The segments that nobody can be in together with this one. */
  private async excluded({ collection }: SegmentRecord): Promise<string[]> {
    // Without a collection there is nothing to exclude, and no query is made.
    if (!collection) return [];
    const its = await this.database.doc<SegmentCollectionRecord>(`${features.segments.collections.path}/${collection}`).get();
    // Covers a collection that doesn't exist as well as one that allows several segments at once.
    if (!its?.singleSegmentOnly) return [];
    const segments = await this.database.collection<{ id: string }>(segmentsPath).where('collection', '==', collection).get();
    // In a collection of a, b and c, joining b gives a and c. They are listed whether or not the
    // person is in them, so takeIn() may delete memberships that aren't there.
    return segments.map(({ id }) => id).filter((id) => id !== this.gid());
  }

  private async leave({ name }: SegmentRecord) {
    this.analytics.sendEvent('remove_from_group', this.gid());
    // Read once, before anything is deleted, so that the question and the toast go by the same
    // answer even if the signal changes in between.
    const comesBack = this.isOpen();
    const warning = 'Are you sure you want to remove yourself from this group? Rejoining will require staff approval.';
    // Only those who couldn't rejoin by themselves are asked. If they decline, nothing is deleted.
    if (!comesBack && !(await this.overlays.confirm('Remove', warning, 'Okay'))) return;
    if (!(await this.feedback.saved(this.database.doc(this.membership(this.gid())).delete()))) return;
    await this.feedback.presentToastWithOptions(`${comesBack ? 'Removed from' : 'Removed from group:'} ${name}`);
  }

  protected async sendGroupJoinRequest({ name }: SegmentRecord) {
    const question =
      'Would you like to send a join request for this group? ' +
      'Your request will be sent via our support chat & staff will consider your request asap.';
    // The question is opened first and its answer awaited further down, so the event belongs to
    // the asking and not to the answer.
    const answer = this.overlays.confirm('Join request', question, 'Send');
    this.analytics.sendEvent('send_joinrequest_group', this.gid());
    // Falsy when the person declines and also when no user is there once they have answered.
    // Either way no message is sent.
    const member = (await answer) && this.auth.userObject();
    if (!member) return;
    const message = memberMessage(member, `Please consider adding me to "${name}"`);
    // Added to the support messages of the person who asks, under their own uid. The toast follows
    // only if saved() reports success.
    const sent = this.database.collection(supportPath(member.uid)).add(message);
    if (await this.feedback.saved(sent)) await this.feedback.presentToastWithOptions(`Sent join request for: ${name}`);
  }

  /**
   * Reads the uid at each call, so it needs somebody signed in. The template keeps to that by
   * drawing the join and leave button only while auth.uid() is set.
   */
  private readonly membership = (id: string) => `users/${this.auth.uid()}/groups/${id}`;
}
