/*
 * Shows one stored page by its `cid`, or, when `home` is set, the pages whose `topicId` is that
 * collection. `source`, `shown`, `sections`, `background` and `name` each branch on `home`, so one
 * template serves both modes. The template first waits for the record and the viewer, then checks
 * the visibility of the page or collection, and then that of each section before its body is
 * drawn. The reads go through `live`, so a stored change runs through the computed values to the
 * screen.
 */
import { Component, computed, inject, input } from '@angular/core';
import type { ContentContainerRecord, ContentPageRecord } from '#domain/content';
import { groundOf, returnBackground, sectionStyle } from '#domain/cta-format';
import type { VisibilityRule } from '#domain/visibility';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { GoneComponent } from '../../kit/page/gone.component';
import { GroundDirective } from '../../kit/page/ground.directive';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NotShownComponent } from '../../kit/page/not-shown.component';
import { DATABASE } from '../../platform/hosts';
import { devicePlatforms } from '../../platform/phone/device';
import { Completions } from '../completions';
import { engagement } from '../engagement';
import { PageBodyComponent } from '../page-body.component';

/** A page that staff composed, or with `home` in its address all pages of a collection, one below the other. */
@Component({
  selector: 'app-content-detail',
  imports: [GoneComponent, GroundDirective, MemberPageComponent, NavbarComponent, NotShownComponent, PageBodyComponent],
  template: `
    <app-member-page [named]="name()" width="full" [style.--page-background]="background()">
      <app-navbar defaultBack="content" />
      <div [appGround]="ground()">
        @if (!shown() || waiting.loading()) {
          <app-gone [of]="waiting" icon="document-outline" />
        } @else if (!passes(shown()!)) {
          <app-not-shown [rule]="shown()!" />
        } @else {
          @for (section of sections(); track section.id) {
            <section
              [attr.aria-label]="section.heading"
              [class.single]="!home()"
              [appGround]="home() ? groundOf(section) : null"
              [style]="home() ? sectionStyle(section, isIos) : null"
            >
              @if (passes(section)) {
                <app-page-body
                  [page]="section"
                  (engagementCompleted)="completions.add(cid(), page()?.heading ?? null)"
                  (engagementCtaClicked)="engagement.click($event)"
                />
              }
            </section>
          }
        }
      </div>
    </app-member-page>
  `,
  styles: `
    .single {
      max-width: 1120px;
      margin: 0 auto;
      padding: var(--space-16);
    }
  `,
})
export class ContentDetailPage {
  private readonly auth = inject(AuthService);
  /**
   * A page body reports completion without an id. The template therefore adds `cid` and the
   * heading of the page with that id, also when the body that fired is another section of the
   * collection.
   */
  protected readonly completions = inject(Completions);
  private readonly database = inject(DATABASE);
  readonly cid = input.required<string>();

  readonly home = input<string>();
  protected readonly page = live(() => this.database.doc<ContentPageRecord>(`content/${this.cid()}`));
  private readonly container = live(() =>
    this.home() ? this.database.doc<ContentContainerRecord>(`contentContainers/${this.home()}`) : null,
  );
  /**
   * The empty list is there so that the template can loop before the first answer. `index` decides
   * the order on screen.
   */
  private readonly stacked = live(
    () =>
      this.home() ? this.database.collection<ContentPageRecord>('content').where('topicId', '==', this.home()).orderBy('index') : null,
    [],
  );
  protected readonly engagement = engagement(
    () => this.cid(),
    () => this.page()?.heading,
  );

  /**
   * Hands out the live signal itself, not its value, because `waiting` needs its `loading()` and
   * `error()`.
   */
  private readonly source = computed(() => (this.home() ? this.container : this.page));
  private readonly asMet = asMet('pages', () => !this.home());
  protected readonly waiting = {
    // Loading of the source counts only while there is nothing to show, so reading again doesn't
    // hide a page already on screen. The viewer must be known in both modes, since `passes` would
    // otherwise judge somebody not yet identified.
    loading: () => (!this.shown() && this.source().loading()) || this.asMet.loading() || !this.auth.viewerKnown(),
    error: () => this.source().error(),
  };
  /** The page, or the collection whose pages are its sections. */
  protected readonly shown = computed((): VisibilityRule | null | undefined => {
    // A page that isn't there passes on its null or undefined, and the template then draws
    // `app-gone`. `asMet` is applied to a single page only; a collection goes to `passes` as it
    // is.
    const page = this.page();
    return this.home() ? this.container() : page && this.asMet(page);
  });
  protected readonly sections = computed(() => {
    // One page becomes a list of one, so both modes share the same loop.
    const page = this.page();
    return this.home() ? this.stacked() : page ? [page] : [];
  });
  protected readonly background = computed(() => {
    const container = this.container();
    return this.home() && container ? returnBackground(container) : null;
  });
  protected readonly name = computed(() => {
    const [container, page] = [this.container(), this.page()];
    // Brings both kinds of record to one shape with `name`: a collection titled "News" gets the
    // name "News", one without a title an empty string. Null means that there is no record.
    if (this.home()) return container ? { ...container, name: container.title ?? '', image: container.coverImage } : null;
    return page ? { ...page, name: page.heading ?? '' } : null;
  });

  /**
   * With `home` it is asked once for the collection and again for each section. A section that
   * fails keeps its styled `section` element, but gets no body.
   */
  protected readonly passes = (record: VisibilityRule) => this.auth.checkAssetRestrictedPassed(record);
  /**
   * The `!` holds because `background` is null whenever the container is missing.
   */
  protected readonly ground = computed(() => (this.background() ? groundOf(this.container()!) : null));
  protected readonly groundOf = groundOf;
  protected readonly sectionStyle = sectionStyle;
  protected readonly isIos = devicePlatforms().includes('ios');
}
