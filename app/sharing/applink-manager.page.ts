/*
 * Lets staff add, open and delete the short links of the current app. The list is a live query,
 * and adding and deleting write to the same collection without touching the list themselves, so a
 * change reaches the screen through the query. The typed id sits in one signal that the field, the
 * button and the saving share. When the branding check in the template fails, neither field nor
 * list is drawn.
 */
import { Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { type AppLinkRecord, appLinkAddress, appLinksPath, linkTaken, newAppLink } from '#domain/app-links';
import { live } from '../core/live';
import { TuvoService } from '../core/tuvo.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { environment } from '../environment';
import type { Help } from '../kit/editor-help.modal';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { openInBrowser } from '../platform/phone/browser';

const help: Help = {
  paragraphs: [
    'Welcome to the applinks manager',
    'The applinks manager allows you to add convenient links for quick access to your Android, iOS, and Web apps.',
    'To add a link, simply enter the URL in the space provided and click the :add-circle: button.',
    "Once you've added a link, you can delete it by clicking the :trash: button next to it.",
    'Clicking the :open: button will take you to a page where you can access your Android, iOS, and Web apps.',
    'If you have any questions, press the button below to watch extensive video lessons on the applinks manager.',
  ],
  lessons: '',
};

/** Short addresses that lead to the app on any device. */
@Component({
  selector: 'applink-manager',
  imports: [EmptyComponent, IonButton, IonIcon, IonInput, IonItem, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Applinks" badge="Manager" backTo="/controls/marketing" [help]="help">
      @if (tuvo.showTuvoAppBranding()) {
        <div class="list">
          <ion-item>
            <ion-input
              #field
              labelPlacement="stacked"
              autocapitalize="off"
              [label]="addressOf('')"
              [value]="linkId()"
              (ionInput)="linkId.set('' + (field.value ?? ''))"
              (keydown.enter)="addLink()"
            />
            <ion-button slot="end" fill="clear" aria-label="Add" [disabled]="!linkId()" (click)="addLink()">
              <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
            </ion-button>
          </ion-item>
        </div>
        @if (links().length) {
          <div class="list">
            @for (link of links(); track link.id) {
              @let address = addressOf(link.linkId);
              <app-list-row [heading]="link.linkId ?? ''" [line]="address">
                <ng-container ngProjectAs="[actions]">
                  <ion-button fill="clear" color="danger" [attr.aria-label]="'Delete ' + address" (click)="deleteLink(link.id!, address)">
                    <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
                  </ion-button>
                  <ion-button fill="clear" [attr.aria-label]="'Open ' + address" (click)="launchLink(address)">
                    <ion-icon slot="icon-only" name="open-outline" aria-hidden="true" />
                  </ion-button>
                </ng-container>
              </app-list-row>
            }
          </div>
        } @else {
          <app-empty icon="link-outline" heading="No applinks yet" [of]="links" [line]="none" />
        }
      } @else {
        <app-empty icon="link-outline" heading="Not available" [of]="tuvo.appIndexObject" />
      }
    </app-staff-page>
  `,
  styles: `
    app-list-row {
      user-select: text;
      overflow-wrap: anywhere;
    }
  `,
})
export class ApplinkManager {
  protected readonly tuvo = inject(TuvoService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  protected readonly help = help;
  protected readonly none =
    'Applinks are handy links which provide quick and easy access to your Android, iOS and Web app. You currently have no applinks.';

  /**
   * While this is empty the button is disabled. The field writes each input event into it as a
   * string, with nothing typed becoming ''.
   */
  protected readonly linkId = signal('');
  /**
   * One reference serves the query, the adding and the deleting, so they can't drift apart to
   * different paths.
   */
  private readonly all = this.tuvo.firestore.collection<AppLinkRecord>(appLinksPath);
  /**
   * Narrowed to the links whose `uid` is this app's id, since the collection isn't divided by app
   * in its path. The empty array lets the template read `length` without a check for null.
   */
  protected readonly links = live(() => this.all.where('uid', '==', this.tuvo.appId), []);

  /**
   * Accepts null because a stored record may lack its `linkId`. The rows use the result for
   * display, for the labels of their buttons and for opening, so what is read is also what is
   * opened.
   */
  protected readonly addressOf = (linkId: string | null) => appLinkAddress(environment.backendURL, linkId);
  protected readonly launchLink = openInBrowser;

  protected async addLink() {
    // Read once before anything is awaited, so the text that is checked is the text that is saved.
    const linkId = this.linkId();
    // The Enter key comes here too, and the disabled button doesn't hold it back.
    if (!linkId) return;
    // Turns both outcomes into a plain value: null when the link was added, the error's message
    // when it wasn't. A refused write therefore doesn't throw past this line, and the steps after
    // it run either way.
    const failure = await this.overlays.busy(() =>
      this.all.add(newAppLink(this.tuvo.appId, { linkId })).then(
        () => null,
        (error: Error) => error.message,
      ),
    );
    // An id that is taken is of no more use, so the field is emptied as it is after a success. Any
    // other failure keeps the text, and one press tries it again.
    if (!failure || failure === linkTaken) this.linkId.set('');
    // The message doubles as the sign of what went wrong: only the exact text of `linkTaken` gets
    // the heading "Not available", another message gets "Not saved". The alert comes after the
    // emptying, so the field is already clear while it is open.
    if (failure) await this.feedback.presentAlert(failure === linkTaken ? 'Not available' : 'Not saved', null, failure);
  }

  /**
   * The address only serves the wording; the id picks the document. The deletion is handed over as
   * a function, so nothing is removed until `deleted` calls it.
   */
  protected deleteLink(id: string, address: string) {
    const question = `${address} leads nowhere then, also where it is printed or shared.`;
    return this.feedback.deleted(question, () => this.overlays.busy(() => this.all.doc(id).delete()));
  }
}
