/*
 * Shows the segments of one collection as slides, each with its people, and lets staff move a
 * person to the neighbouring segment or remove them. The segments come from a live query, but
 * their people are requested one segment at a time and kept in members. That is why every change
 * of the segments loads all the lists, and why moving and removing load again after saving. The
 * order by index decides which segment is the previous and which the next.
 */
import { Component, effect, inject, input, signal, untracked } from '@angular/core';
import { RouterLink } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type SegmentRecord, segmentsPath } from '#domain/segments';
import type { UserRecord } from '#domain/user-records';
import { nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { CarouselComponent, sideBySide } from '../../content/carousel.component';
import { live } from '../../core/live';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { DATABASE } from '../../platform/hosts';
import { peopleBehind } from './people-searches';

/**
 * Has either users or a failure once the request is through. As long as a segment has no entry,
 * its card shows that it is loading.
 */
interface Members {
  users?: readonly UserRecord[];
  failure?: Error;
}

/** The segments of a collection side by side, between which staff move people. */
@Component({
  selector: 'app-segment-board',
  imports: [CarouselComponent, EmptyComponent, IonBadge, IonButton, IonIcon, ListRowComponent, RouterLink],
  template: `
    @if (userGroups().length) {
      <app-carousel [slides]="userGroups()" [perView]="perView()">
        <ng-template let-segment>
          @let its = members()[segment.id];
          <section class="card" [attr.aria-label]="segment.name">
            @if (its?.users; as users) {
              <ion-badge color="light">{{ users.length }} user{{ users.length === 1 ? '' : 's' }}</ion-badge>
            }
            <h2>{{ asTitle(segment.name) }}</h2>
            @if (segment.description) {
              <p>{{ segment.description }}</p>
            }
            @for (user of its?.users; track user.uid) {
              <app-list-row
                opens
                icon="person"
                [detail]="false"
                [image]="user.photo"
                [heading]="nameOf(user)"
                [line]="'(' + user.email + ')'"
                (press)="detail.set(isOpen(segment, user) ? null : segment.id + user.uid)"
              />
              @if (isOpen(segment, user)) {
                <div class="actions">
                  <ion-button fill="clear" aria-label="Move to the previous segment" (click)="toGroup(user.uid, segment.id, -1)">
                    <ion-icon slot="icon-only" name="caret-back" aria-hidden="true" />
                  </ion-button>
                  <ion-button fill="clear" aria-label="Open user" [routerLink]="['/controls/users', user.uid]">
                    <ion-icon slot="icon-only" name="person" aria-hidden="true" />
                  </ion-button>
                  <ion-button fill="clear" aria-label="Move to the next segment" (click)="toGroup(user.uid, segment.id, 1)">
                    <ion-icon slot="icon-only" name="caret-forward" aria-hidden="true" />
                  </ion-button>
                  <ion-button fill="clear" color="danger" aria-label="Remove" (click)="removeUserGroup(user.uid, segment.id)">
                    <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
                  </ion-button>
                </div>
              }
            }
            @if (!its?.users) {
              <app-empty [loading]="!its?.failure" [failure]="its?.failure" />
            }
          </section>
        </ng-template>
      </app-carousel>
    } @else {
      <app-empty [of]="userGroups" icon="people-outline" line="Each segment of this collection appears here, with who is in it." />
    }
  `,
  styles: `
    section {
      flex: 1;
      min-width: 0;
      margin: var(--space-8);
    }
    h2,
    p {
      margin: var(--space-8) 0;
    }
    .actions {
      display: flex;
      justify-content: center;
    }
  `,
})
export class SegmentBoardComponent {
  protected readonly asTitle = asTitle;
  protected readonly nameOf = nameOf;
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  readonly collection = input.required<string>();

  protected readonly userGroups = live(
    () =>
      this.database.collection<SegmentRecord & { id: string }>(segmentsPath).where('collection', '==', this.collection()).orderBy('index'),
    [],
  );
  /**
   * By the id of the segment. The lists in here don't follow the database by themselves and are as
   * old as the last load.
   */
  protected readonly members = signal<Record<string, Members>>({});
  protected readonly perView = sideBySide([
    [1900, 3.6],
    [1200, 3.2],
    [640, 2.2],
    [480, 1.2],
    [0, 1.1],
  ]);
  /** The person whose buttons are shown, in this segment. */
  protected readonly detail = signal<string | null>(null);
  /**
   * The same person can be in several segments, so the uid alone would open the buttons in each of
   * them. With one value for the whole board, opening one person closes the other.
   */
  protected readonly isOpen = (segment: { id: string }, { uid }: UserRecord) => this.detail() === segment.id + uid;

  constructor() {
    effect(() => {
      const ids = this.userGroups().map(({ id }) => id);
      // Only the segments should start this effect. Whatever signals load reads along the way are
      // kept from becoming further triggers.
      void untracked(() => this.load(ids));
    });
  }

  private load(ids: readonly string[]) {
    return Promise.all(
      ids.map(async (id) => {
        // A failure is turned into a value of its own here, so one segment that can't be loaded
        // shows its error while the others still appear, and the promise for all of them doesn't
        // reject.
        const its = await peopleBehind(this.cloud, this.cloud.getUsersByGroup(id)).then(
          (users): Members => ({ users }),
          (failure: Error): Members => ({ failure }),
        );
        // The requests end in any order, so each one adds its result to the map as it is by then.
        // Until that happens the earlier list of the segment stays visible.
        this.members.update((members) => ({ ...members, [id]: its }));
      }),
    );
  }

  /**
   * Moves a person one segment on or back and then loads the whole board. The open buttons don't
   * move along, as detail still names the segment that was left.
   */
  protected async toGroup(uid: string, id: string, step: 1 | -1) {
    const segments = this.userGroups();
    // Past either end there is no neighbour. In the first segment a step of -1 gives the index -1,
    // and in the last of three a step of 1 gives 3; both are undefined, and nothing happens.
    const neighbour = segments[segments.findIndex((segment) => segment.id === id) + step];
    if (!neighbour) return;
    // Being in a segment means having a document under the user with the id of that segment, so a
    // move is one document written and another deleted.
    const [from, to] = [id, neighbour.id].map((group) => `users/${uid}/groups/${group}`) as [string, string];
    const moved = this.database.transaction(async (transaction) => {
      // Looked up inside the transaction and before anything is written. If somebody else has
      // removed the person by then, the error stops the move, and they aren't put into the
      // neighbouring segment after all.
      if (!(await transaction.get(from))) throw new Error('This person has left the segment meanwhile.');
      // Both writes take effect together, so the person can't end up in both segments or in
      // neither because of a failure halfway. The new document is a copy of the neighbour's
      // record.
      transaction.set(to, neighbour).delete(from);
    });
    await this.feedback.saved(moved);
    // Waits for the saving above, as an earlier request could still bring the old lists.
    await this.load(segments.map((segment) => segment.id));
  }

  protected async removeUserGroup(uid: string, id: string) {
    await this.feedback.saved(this.database.doc(`users/${uid}/groups/${id}`).delete());
    // Removing concerns a single list, so the other segments aren't requested again.
    await this.load([id]);
  }
}
