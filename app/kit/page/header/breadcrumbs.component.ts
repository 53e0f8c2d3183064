/*
 * Draws the trail of visited pages as links, and cuts it down to its two ends when it has more
 * crumbs than the window width allows. The trail is computed from the recorded pages, the home and
 * the current address. Its length and the window width then decide which crumbs are shown and
 * which are hidden. The dots stand before the second shown crumb, and a press on them hands the
 * hidden ones to a popover.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { crumbName, returnCrumbs, returnResponsiveMaxCrumbNumber } from '#domain/visited-pages';
import { asTitle } from '#domain/users';
import { AnalyticsService } from '../../../core/analytics.service';
import { Overlays } from '../../../platform/overlays/overlays.service';
import { WaysService } from '../../../core/ways.service';
import { windowWidth } from '../../../core/window-width';
import { OpensDirective } from '../menu-navigation';
import { CrumbsPopover } from './crumbs.popover';

/** The way that led to this page. What doesn't fit in the middle of it opens from the dots. */
@Component({
  selector: 'app-breadcrumbs',
  imports: [IonIcon, OpensDirective],
  template: `
    @if (crumbs().length) {
      <nav aria-label="Breadcrumbs">
        <ol>
          @for (crumb of shown(); track $index) {
            @if ($index === 1 && hidden().length) {
              <li><button aria-label="Show the pages between" (click)="presentCrumbPopover($event)">•••</button></li>
            }
            <li>
              <a [appOpens]="crumb.route" [attr.aria-current]="crumb.route === address() ? 'page' : null">
                <ion-icon [name]="crumb.icon || 'list'" aria-hidden="true" />{{ name(crumb.name) }}
              </a>
            </li>
          }
        </ol>
      </nav>
    }
  `,
  styleUrl: './breadcrumbs.component.css',
})
export class BreadcrumbsComponent {
  private readonly analytics = inject(AnalyticsService);
  private readonly overlays = inject(Overlays);
  private readonly ways = inject(WaysService);

  /** The address at which the trail starts. */
  readonly home = input.required<string | null>();
  readonly address = input.required<string>();

  protected readonly name = crumbName;
  /**
   * A name that the ways have for the route wins over the recorded one, which goes through asTitle
   * first.
   */
  protected readonly crumbs = computed(() =>
    returnCrumbs(this.analytics.pagesMeta(), this.home(), this.address()).map((crumb) => ({
      ...crumb,
      name: this.ways.nameOf(crumb.route) ?? asTitle(crumb.name),
    })),
  );
  private readonly fits = computed(() => this.crumbs().length <= returnResponsiveMaxCrumbNumber(windowWidth()));
  protected readonly shown = computed(() => (this.fits() ? this.crumbs() : [this.crumbs()[0], this.crumbs().at(-1)!]));
  /**
   * The counterpart of the shown crumbs, by the same condition. With room for three, a trail of A,
   * B, C, D, E shows A and E, and this holds B, C and D.
   */
  protected readonly hidden = computed(() => (this.fits() ? [] : this.crumbs().slice(1, -1)));

  protected presentCrumbPopover(event: Event): void {
    // The popover gets the list as it is at the press, not the signal.
    void this.overlays.openPopover(CrumbsPopover, { crumbs: this.hidden() }, { event });
  }
}
