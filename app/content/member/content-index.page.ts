/*
 * Lists content pages in the order of `index`, narrowed by the `pid` or `ccid` input, and marks
 * those that the member has completed. The query goes through `asMet` to the list component, which
 * gets `row` to turn a record into what it draws. Two sources feed the mark: the completions
 * stored for the signed-in person, and the shared `Completions` service, which is also told the
 * stored ids.
 */
import { Component, effect, inject, input } from '@angular/core';
import type { ContentPageRecord } from '#domain/content';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Completions } from '../completions';
import type { ContentEngagementRecord } from '../engagement';

/** The pages of a topic or a publication, or all of them, with a tick at those that the member has completed. */
@Component({
  selector: 'app-content-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="content" />
      <app-member-list none="There is nothing to read here yet." [said]="name.collection()" from="pages" [of]="pages" [row]="row" />
    </app-member-page>
  `,
})
export class ContentIndexPage {
  private readonly auth = inject(AuthService);
  private readonly completions = inject(Completions);
  private readonly database = inject(DATABASE);
  readonly ccid = input<string>();
  readonly pid = input<string>();

  protected readonly name = collectionName('pages', () => this.ccid() ?? this.pid(), { name: 'Content', icon: 'list-circle' });

  protected readonly pages = asMet('pages').all(
    live(() => {
      // `where` gives back the narrowed query, so its result has to be returned. `pid` is looked
      // at first, and with neither id all pages are asked for.
      const pages = this.database.collection<ContentPageRecord>('content').orderBy('index');
      if (this.pid()) return pages.where('publicationId', '==', this.pid());
      return this.ccid() ? pages.where('topicId', '==', this.ccid()) : pages;
    }, []),
  );

  private readonly completed = live(() => {
    // Without a person there is no path to read, hence null. The empty list given to `live` lets
    // the code below call `map` and `some` at once.
    const uid = this.auth.uid();
    return uid ? this.database.collection<ContentEngagementRecord>(`users/${uid}/contentEngagement`).where('complete', '==', true) : null;
  }, []);

  constructor() {
    effect(() => this.completions.listed(this.completed().map(({ id }) => id)));
  }

  /**
   * An engagement record has the id of its page, so the ids compare directly. Either source is
   * enough for the tick.
   */
  private readonly isComplete = (page: string) => this.completions.has(page) || this.completed().some(({ id }) => id === page);

  /**
   * An arrow function, because the list gets it as a plain value and it still needs `this`. Page
   * `b` in topic `a` leads to `/content/a/b`, and without a topic to `/contentdetail/b`.
   */
  protected readonly row = ({ id, topicId, heading, description, image, icon }: ContentPageRecord): MemberRow => ({
    heading: heading ?? '',
    line: description,
    image,
    icon,
    mark: this.isComplete(id!) ? { icon: 'checkmark-circle', label: 'Complete' } : null,
    link: topicId ? `/content/${topicId}/${id}` : `/contentdetail/${id}`,
  });
}
