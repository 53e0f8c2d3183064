/*
 * Lists the rooms whose participants include the signed-in member, and asks for a sign-in
 * otherwise. A live query supplies the rooms, and a computed function turns each into a row with a
 * heading, a picture and a link. For a room between two people, details of the other person
 * replace the general ones.
 */
import { Component, computed, inject } from '@angular/core';
import { type InteractorStatusRecord, peopleOfRoom, roomAddress } from '#domain/rooms';
import { nameOf } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { PeopleService } from '../../core/people.service';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { SignInComponent } from '../../kit/sign-in.component';
import { DATABASE } from '../../platform/hosts';
import { RoomNewsComponent } from '../room-news.component';

type Room = InteractorStatusRecord & { id: string };

/** The rooms in which a member takes part. */
@Component({
  selector: 'app-interaction-index',
  imports: [MemberListComponent, MemberPageComponent, RoomNewsComponent, SignInComponent],
  template: `
    <app-member-page [named]="{ name: 'Participating', icon: 'time' }">
      @if (auth.uid()) {
        <app-member-list none="Chats in which you take part appear here." from="/interactor" [of]="interactorStatus" [row]="row()">
          <ng-template let-room><app-room-news [room]="room" /></ng-template>
        </app-member-list>
      } @else {
        <app-sign-in />
      }
    </app-member-page>
  `,
  styles: `
    app-member-list {
      --picture-radius: 50%;
    }
  `,
})
export class InteractionIndexPage {
  protected readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly people = inject(PeopleService);

  protected readonly interactorStatus = live(() => {
    const uid = this.auth.uid();
    // Signed out, there is no query and the list stays at its empty default. Reading the uid in
    // here makes the query follow a sign-in or a change of account.
    return uid ? this.database.collection<Room>('interactorStatus').where('participants', 'array-contains', uid) : null;
  }, []);

  protected readonly row = computed(() => {
    const places = new Map(this.interactorStatus().map(({ id }, index) => [id, index + 1]));
    // A room without a name is headed by its place in the list, counted from 1, so the third one
    // reads "3". The partner is spread after the defaults so that its heading and picture win. The
    // link is extended with "&", which relies on the room's address already having a query.
    return (room: Room): MemberRow => ({
      heading: room.name || `${places.get(room.id)}`,
      icon: 'chatbubbles',
      image: null,
      ...this.partner(room),
      link: `${roomAddress(room.id, room.interactorConfig)}&forceBack=true`,
    });
  });

  /** A room of two has the name of the one that it was opened from, so it shows whom one talks to. */
  private partner({ id, name }: Room): Partial<MemberRow> {
    // A room that isn't between two gives no people here, so no person is found and the empty
    // object leaves the row's defaults in place. The same happens while the other person's record
    // isn't available.
    const others = (peopleOfRoom(id) ?? []).filter((uid) => uid !== this.auth.uid());
    const [person] = this.people.byId(others);
    return person ? { heading: nameOf(person), line: name, image: person.photo || 'assets/person.svg' } : {};
  }
}
