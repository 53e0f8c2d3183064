/*
 * Shows one room with its messages, its participants and a way to write. The configuration named
 * in the address is loaded for signed-in members only, and it leads on to the engager and to the
 * room's state and draft. Those values decide between sign-in, a missing room, a closed room and
 * the messages, and whether writing happens in a footer or in a modal. Opening another participant
 * leads to the room of two under the same configuration.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import type { ViewWillLeave } from '@ionic/angular';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { EngagerRecord } from '#domain/engagements';
import { type InteractorConfigRecord, peopleOfRoom, roomAddress, roomOfTwo, roomsRoute } from '#domain/rooms';
import { pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { live, onScreen } from '../../core/live';
import { EmptyComponent } from '../../kit/empty.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { SignInComponent } from '../../kit/sign-in.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ParticipantStripComponent } from '../participant-strip.component';
import { RoomMessagesComponent } from '../room-messages.component';
import { roomState } from '../room-state';
import { ComposerComponent } from '../writing/composer.component';
import { roomDraft } from '../writing/room-draft';

/** A room in which members write to each other. */
@Component({
  selector: 'app-interactor-detail',
  imports: [
    ComposerComponent,
    EmptyComponent,
    GoneComponent,
    IonFab,
    IonFabButton,
    IonFooter,
    IonIcon,
    MemberPageComponent,
    NavbarComponent,
    ParticipantStripComponent,
    RoomMessagesComponent,
    SignInComponent,
  ],
  template: `
    @let its = config();
    <app-member-page noTabs [named]="named()">
      <app-navbar
        utilityIcon="people"
        utilityLabel="Participants"
        [utilityEmit]="state.isOpen() && its?.displayParticipants === 'modal'"
        [toolbarButton]="state.isOpen() && its?.displayParticipants === 'header-toolbar'"
        [joinGroup]="state.joinGroup()"
        optionIcon="chatbubbles"
        optionLabel="My chats"
        [optionEmit]="!!auth.uid() && !hasStrip()"
        (optionPress)="router.navigateByUrl(roomsRoute)"
        (utilityPress)="handleUtility()"
        (joinPress)="state.joinGroupChat()"
        (leavePress)="state.exitGroupChat()"
      />
      @if (hasStrip()) {
        <app-participant-strip above [people]="state.participants()" (opened)="toDm($event)" />
      }
      @if (!auth.uid()) {
        <app-sign-in />
      } @else if (!its) {
        <app-gone [of]="config" icon="chatbubbles-outline" from="/interactor" />
      } @else if (!state.isOpen() && !auth.entersControls()) {
        <app-empty icon="lock-closed-outline" heading="Between two people" line="What is said here is for them alone." />
      } @else {
        <app-room-messages [room]="itid()" [config]="its" [engager]="engager()" />
      }
      @if (isWriting() && its?.displayInput === 'fab-modal') {
        <ion-fab slot="fixed" vertical="bottom" horizontal="end">
          <ion-fab-button aria-label="Post" (click)="post()">
            <ion-icon [name]="its?.fabIcon || 'add'" aria-hidden="true" />
          </ion-fab-button>
        </ion-fab>
      }
      @if (isWriting() && its?.displayInput !== 'fab-modal' && draft.offersAny()) {
        <ion-footer>
          <app-composer [draft]="draft" [state]="state" (send)="draft.send()" />
        </ion-footer>
      }
    </app-member-page>
  `,
})
export class InteractorDetailPage implements ViewWillLeave {
  protected readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  protected readonly router = inject(Router);
  protected readonly roomsRoute = roomsRoute;
  private readonly shown = onScreen();

  readonly itid = input.required<string>();
  private readonly query = pageQuery();
  /**
   * Signed out, this is null, which also keeps config and engager from being read. All three
   * follow once the member has signed in.
   */
  private readonly configId = computed(() => (this.auth.uid() ? this.query.get('interactor-config') : null));

  protected readonly config = live(() => {
    const id = this.configId();
    return id ? this.database.doc<InteractorConfigRecord>(`interactorConfigs/${id}`) : null;
  }, null);
  protected readonly engager = live(() => {
    const id = this.config()?.engagerId;
    return id ? this.database.doc<EngagerRecord>(`engagers/${id}`) : null;
  }, null);
  /**
   * State and draft receive the signals themselves and not their current values, so they can
   * follow when the room or its configuration changes. Config has to be initialised before them.
   */
  protected readonly state = roomState(this.itid, this.config);
  protected readonly draft = roomDraft(this.itid, this.config);

  protected readonly named = computed(() => {
    // Signed out, no configuration is loaded, so a fixed name stands in. Signed in, the result
    // stays null until there is a configuration.
    const its = this.auth.uid() ? this.config() : { name: 'Chat' };
    return its && { name: its.name ?? '', icon: 'list' };
  });
  /** Rooms of two have the name of the room that they were opened from, so they always show whom one talks to. */
  protected readonly hasStrip = computed(() => {
    const its = this.config();
    // A room of two gets the strip even if its configuration says "modal". The strip has its own
    // button to the other chats, so the navbar drops its one whenever this is true.
    return !!its && this.state.isOpen() && (its.displayParticipants === 'header-toolbar' || !!peopleOfRoom(this.itid()));
  });
  /**
   * Being able to see a room isn't enough to write in it. Those who enter the controls are shown
   * the messages of a closed room, but they get neither the button nor the footer.
   */
  protected readonly isWriting = computed(() => this.state.isOpen() && !!this.config());

  /** Otherwise the list of rooms would call it new until this page has gone. */
  ionViewWillLeave() {
    this.state.setLastSeen();
  }

  protected async handleUtility() {
    // The modal is loaded on first use, which keeps it out of the code needed to open the page.
    const { ParticipantsModal } = await import('../participants.modal');
    const { data, role } = await this.overlays.openModal<unknown, string>(ParticipantsModal, { state: this.state });
    // Only the role "dm" carries the uid of the person to write to; closing the modal in another
    // way leaves the member in this room.
    if (role === 'dm' && data) await this.toDm(data);
  }

  /** Opens the room between this person and another one. */
  protected async toDm(uid: string) {
    const own = this.auth.uid()!;
    // Choosing oneself does nothing, since a room of two needs another person. The current
    // configuration goes along in the address, because the page that opens reads it from there.
    // Both assertions hold only for a signed-in member in a room with a configuration, which is
    // when participants can be opened.
    if (uid !== own) await this.router.navigateByUrl(`${roomAddress(roomOfTwo(own, uid), this.configId()!)}&forceBack=true`);
  }

  /**
   * Opens the writing modal and sends what was written once it closes with the role "post". If
   * sending fails, the method calls itself, so the modal comes back with the same draft until
   * sending works or the member closes it otherwise. Whether the page is still on screen is asked
   * after the attempt, because the member may have left meanwhile and shouldn't get a modal over
   * another page.
   */
  protected async post() {
    const { PostModal } = await import('../writing/post.modal');
    const { role } = await this.overlays.openModal(PostModal, { draft: this.draft, state: this.state });
    // What couldn't be sent is in the sheet again
    if (role === 'post' && !(await this.draft.send()) && this.shown()) await this.post();
  }
}
