/*
 * Lists topics and publications, each from its own live query, and turns the records into rows for
 * the list component. A settings document decides which of the two lists is on the page; until it
 * has arrived, neither is.
 */
import { Component, computed, inject } from '@angular/core';
import type { ContentContainerRecord } from '#domain/content';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The collections of pages: topics in the order that staff gave them, publications with the newest first. */
@Component({
  selector: 'app-content-container-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Containers', icon: 'list-circle' }">
      @if (shows('topic')) {
        <app-member-list none="There is nothing to read here yet." [of]="topics" [row]="topic" />
      }
      @if (shows('publication')) {
        <app-member-list none="There is nothing to read here yet." [of]="publications" [row]="publication" />
      }
    </app-member-page>
  `,
})
export class ContentContainerIndexPage {
  private readonly database = inject(DATABASE);
  /**
   * Gives an unfinished query, to which each list below adds its own order.
   */
  private readonly containers = (type: ContentContainerRecord['type']) =>
    this.database.collection<ContentContainerRecord>('contentContainers').where('type', '==', type);

  private readonly settings = live(() => this.database.doc<{ groups?: string }>('contentContainerSettings/contentContainerSettings'));
  /**
   * An empty list stands in until the first records arrive.
   */
  protected readonly topics = live(() => this.containers('topic').orderBy('index'), []);
  protected readonly publications = live(() => this.containers('publication').orderBy('publicationDate', 'desc'), []);

  private readonly groups = computed(() => this.settings()?.groups);
  /**
   * With groups at "topic" only topics show, with "either" both do, and with no value neither, as
   * undefined equals no type.
   */
  protected readonly shows = (type: string) => this.groups() === type || this.groups() === 'either';

  protected readonly topic = ({ id, title, coverImage, icon }: ContentContainerRecord): MemberRow => ({
    heading: title ?? '',
    image: coverImage,
    icon,
    link: `/content/${id}`,
  });
  /**
   * The link has to come after the spread to replace the topic's: for id "a1", /content/a1 becomes
   * /content/publication/a1.
   */
  protected readonly publication = (container: ContentContainerRecord): MemberRow => ({
    ...this.topic(container),
    both: true,
    link: `/content/publication/${container.id}`,
  });
}
