/*
 * Shows a room's name and participants and offers joining or leaving. No room data is kept here:
 * what is shown comes from the signals of the RoomState handed in, and the name, joining and
 * leaving go back through its methods. Pressing a participant closes the modal with that uid, and
 * nothing here opens the conversation itself.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { type PersonRecord, nameOf } from '#domain/user-records';
import { AuthService } from '../core/auth.service';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { Overlays } from '../platform/overlays/overlays.service';
import type { RoomState } from './room-state';

/** What a room is called and who takes part. Closes with the one whom this person wants to talk to, under the role "dm". */
@Component({
  selector: 'app-participants',
  imports: [IonButton, IonContent, IonFooter, IonIcon, IonInput, IonItem, IonList, IonToolbar, MemberListComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Participants" />
    <ion-content>
      <div class="page form">
        <h2 class="section">Details</h2>
        <ion-list>
          <ion-item>
            <ion-input class="ion-text-right" label="Name" [value]="name()" (ionInput)="name.set($event.detail.value ?? '')" />
            <ion-button slot="end" fill="clear" aria-label="Save the name" (click)="state().saveName(name())">
              <ion-icon slot="icon-only" name="save" aria-hidden="true" />
            </ion-button>
          </ion-item>
        </ion-list>
        <h2 class="section">Participants</h2>
        <app-member-list [of]="people" [row]="row" [(limit)]="limit" />
      </div>
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <div class="foot">
          @if (state().joinGroup()) {
            <ion-button expand="block" (click)="state().joinGroupChat()">
              <ion-icon slot="start" name="star" aria-hidden="true" />Join
            </ion-button>
          } @else {
            <ion-button expand="block" fill="outline" (click)="state().exitGroupChat()">
              <ion-icon slot="start" name="exit" aria-hidden="true" />Leave
            </ion-button>
          }
        </div>
      </ion-toolbar>
    </ion-footer>
  `,
  styles: `
    app-member-list {
      --picture-radius: 50%;
    }
  `,
})
export class ParticipantsModal {
  protected readonly overlays = inject(Overlays);
  private readonly uid = inject(AuthService).uid;
  /**
   * Handed in rather than made here, because calling roomState() again would start a second set of
   * its effects, which write to the room's status record.
   */
  readonly state = input.required<RoomState>();

  /**
   * A writable copy of the stored name, '' while there is no record. Typing changes this copy
   * alone; the button passes it to saveName().
   */
  protected readonly name = linkedSignal(() => this.state().statusObject()?.name ?? '');

  /**
   * Bound both ways to the member list. With undefined, slice(0, undefined) gives the whole list.
   */
  protected readonly limit = signal<number | undefined>(40);
  /**
   * The list takes a signal that also has loading(), so that function is attached to the computed
   * one. It says false because the participants are derived from signals at hand.
   */
  protected readonly people = Object.assign(
    computed(() => {
      const shown = this.state().participants().slice(0, this.limit());
      return shown.map((person) => ({ ...person, id: person.uid }));
    }),
    { loading: () => false },
  );
  /**
   * The rest pattern leaves uid and photo out of what nameOf() gets. With ||, an empty photo falls
   * back to the drawn person as a missing one does. One's own row has no arrow.
   */
  protected readonly row = ({ uid, photo, ...names }: PersonRecord & { id: string }): MemberRow => ({
    heading: nameOf(names),
    image: photo || 'assets/person.svg',
    arrow: uid !== this.uid(),
    press: () => this.overlays.closeModal(uid, 'dm'),
  });
}
