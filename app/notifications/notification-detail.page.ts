import { Component, computed, inject, input } from '@angular/core';
import { type NotificationRecord, headingOf, newsPath } from '#domain/notifications';
import { live } from '../core/live';
import { environment } from '../environment';
import { GoneComponent } from '../kit/page/gone.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { DATABASE } from '../platform/hosts';

/** One notification with its picture. */
@Component({
  selector: 'notification-detail',
  imports: [GoneComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="notifications" />
      @if (notification(); as its) {
        <div class="both">
          <div class="card">
            <h1>{{ heading(its) }}</h1>
            <p>{{ its.description }}</p>
          </div>
          @if (its.imageUrl) {
            <div class="card"><img [src]="its.imageUrl" alt="" /></div>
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

  protected readonly notification = live(() => this.database.doc<NotificationRecord>(`${newsPath}/${this.nid()}`));
  protected readonly heading = (its: NotificationRecord) => headingOf(its, environment.appName);
  protected readonly name = computed(() => {
    const its = this.notification();
    return its ? { name: this.heading(its), description: its.description, icon: 'notifications', image: its.imageUrl } : null;
  });
}
