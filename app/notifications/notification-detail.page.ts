/*
 * Shows one notification, read live by the id in nid, with its heading, text and picture and a
 * button for its link. Everything hangs on the one signal notification: the template, the name
 * that the page frame gets, and the part that takes over while there is no record. That part gets
 * the signal itself and not its value.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { type NotificationRecord, headingOf, newsPath } from '#domain/notifications';
import { leadsSomewhere } from '#domain/routes';
import { live } from '../core/live';
import { linkOpener } from '../core/open-link';
import { environment } from '../environment';
import { GoneComponent } from '../kit/page/gone.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { PictureDirective } from '../kit/picture.directive';
import { DATABASE } from '../platform/hosts';

/** One notification with its picture. */
@Component({
  selector: 'notification-detail',
  imports: [GoneComponent, IonButton, MemberPageComponent, NavbarComponent, PictureDirective],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="notifications" />
      @if (notification(); as its) {
        <div class="both">
          <div class="card">
            <h1>{{ heading(its) }}</h1>
            <p>{{ its.description }}</p>
            @if (its.route && leadsSomewhere(its.route)) {
              <ion-button (click)="openLink(its.route)">Open</ion-button>
            }
          </div>
          @if (its.imageUrl) {
            <div class="card"><img appPicture [src]="its.imageUrl" alt="" /></div>
          }
        </div>
      } @else {
        <app-gone [of]="notification" icon="notifications-outline" from="/notifications" />
      }
    </app-member-page>
  `,
  styles: `
    .both {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--space-16);
      align-items: start;
      margin: var(--space-12) 0;
    }
    @media (min-width: 768px) {
      .both:has(img) {
        grid-template-columns: repeat(2, minmax(0, 1fr));
      }
    }
    .card {
      margin: 0;
    }
    h1 {
      margin: 0;
      overflow-wrap: anywhere;
    }
    p {
      margin: var(--space-8) 0 0;
      white-space: pre-line;
      overflow-wrap: anywhere;
    }
    ion-button {
      margin-top: var(--space-16);
    }
    img {
      display: block;
      width: 100%;
      border-radius: var(--picture-radius);
    }
  `,
})
export class NotificationDetail {
  private readonly database = inject(DATABASE);
  readonly nid = input<string>();
  /** Where it leads, also for who hasn't seen it come. */
  protected readonly openLink = linkOpener();
  /**
   * Templates reach only members of the class, so the imported function is held here. A button
   * needs a route that also passes this test.
   */
  protected readonly leadsSomewhere = leadsSomewhere;

  /**
   * The path is built in a function because nid has no value yet while the fields are initialised.
   * The id belongs in the path, so another one means another document.
   */
  protected readonly notification = live(() => this.database.doc<NotificationRecord>(`${newsPath}/${this.nid()}`));
  /**
   * Used for the title on the page and for its name, so that the two can't differ.
   */
  protected readonly heading = (its: NotificationRecord) => headingOf(its, environment.appName);
  /**
   * Null as long as there is no record, so the frame gets no name made of empty parts.
   */
  protected readonly name = computed(() => {
    // Read into a constant, so that the check below also holds for the type in the fields after
    // it.
    const its = this.notification();
    return its ? { name: this.heading(its), description: its.description, icon: 'notifications', image: its.imageUrl } : null;
  });
}
