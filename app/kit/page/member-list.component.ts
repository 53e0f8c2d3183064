import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  TemplateRef,
  booleanAttribute,
  computed,
  contentChild,
  effect,
  inject,
  input,
  model,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { eachApart } from '#domain/each-apart';
import { asTitle } from '#domain/users';
import { type VisibilityRule, segmentsOf } from '#domain/visibility';
import { AuthService } from '../../core/auth.service';
import { fetchAhead, linkOpener } from '../../core/open-link';
import { ThemeService } from '../../core/theme.service';
import type { Waiting } from '../empty.component';
import { ListRowComponent } from '../list-row.component';
import { PictureDirective } from '../picture.directive';
import { GoneComponent } from './gone.component';
import type { Source } from './leading-on';
import { NoneComponent } from './none.component';
import { NotShownComponent } from './not-shown.component';

/** What a press does: something of the page's own, then an address to open. */
interface Press {
  press?: () => unknown;
  link?: string | null;
}

/** How a record looks in a list. */
export interface MemberRow extends Press {
  heading: string;
  line?: string | null;
  note?: string | null;
  /** A row that has one, even an empty one, shows its icon in place of a missing image, and without an icon the app's own. */
  image?: string | null;
  icon?: string | null;
  /** The icon stands beside the image, too. */
  both?: boolean;
  /** At the end of the row, as a tick for what is done. */
  mark?: { icon: string; label: string } | null;
  /** Whether a row that opens something has an arrow. */
  arrow?: boolean;
  look?: 'struck' | 'faded' | 'chosen' | null;
  disabled?: boolean;
  /** Found by swiping the row; whoever has a mouse sees them. */
  actions?: (Press & { icon: string; label: string; color?: string; side?: 'start' })[];
}

type List<T> = Waiting & (() => readonly T[] | null | undefined);
type Collection = Waiting & (() => VisibilityRule | null | undefined);

/**
 * What members see of a query: those records that are for them, what a collection says of itself where it has to, and where there is
 * nothing, what belongs there and the way to it.
 *
 *     <app-member-list capitalize [of]="products" [in]="collection" [row]="row" />
 *
 *     protected readonly row = ({ id, title, imageUrls, icon }: ProductRecord): MemberRow =>
 *       ({ heading: title, image: imageUrls[0], icon, link: `/products/${id}` });
 *
 * An `<ng-template let-record>` in it adds to each row's text. With `[(limit)]`, which the query reads, the list goes on when
 * its end is reached.
 */
@Component({
  selector: 'app-member-list',
  imports: [
    GoneComponent,
    IonButton,
    IonIcon,
    IonItemOption,
    IonItemOptions,
    IonItemSliding,
    IonList,
    IonSpinner,
    ListRowComponent,
    NgTemplateOutlet,
    NoneComponent,
    NotShownComponent,
    PictureDirective,
  ],
  templateUrl: './member-list.component.html',
  styleUrl: './member-list.component.css',
})
export class MemberListComponent<T extends { id?: string | null }> {
  private readonly auth = inject(AuthService);
  private readonly openLink = linkOpener();
  protected readonly theme = inject(ThemeService);

  readonly of = input.required<List<T>>();
  readonly row = input.required<(record: T) => MemberRow>();
  /** Which records are for this person. Most carry the rule themselves. */
  readonly shows = input<(record: T) => boolean>((record) => this.auth.checkAssetRestrictedPassed(record as VisibilityRule));
  /** The collection that the page shows, if people have to pass its rule too. */
  readonly in = input<Collection>();
  /** Names that have no capital begin with one. */
  readonly capitalize = input(false, { transform: booleanAttribute });
  /** Large pictures instead of rows, for records that have one. */
  readonly grid = input(false, { transform: booleanAttribute });
  readonly limit = model<number>();
  /** What belongs here, for those who find nothing, and where it comes from. */
  readonly none = input<string>();
  readonly from = input<Source>();
  /** What staff say there goes first. A collection in `in` says it by itself. */
  readonly said = input<VisibilityRule | null>();
  /** The button for what people put here themselves. */
  readonly adds = input<string>();
  readonly add = output();

  protected readonly sides = ['start', 'end'] as const;
  protected readonly text = contentChild(TemplateRef);
  private readonly end = viewChild<ElementRef<HTMLElement>>('end');

  protected readonly collection = computed(() => this.in()?.());
  protected readonly isRestricted = computed(() => {
    const collection = this.collection();
    return !!collection && this.auth.viewerKnown() && !this.auth.checkAssetRestrictedPassed(collection);
  });
  /** Who finds nothing in a collection that staff keep for a segment reads that, rather than that nothing is there. */
  protected readonly closed = computed(() => {
    const rule = segmentsOf(this.said() ?? {});
    return this.waiting.loading() || this.waiting.error?.() || this.auth.checkAssetRestrictedPassed(rule) ? null : rule;
  });
  protected readonly isGone = computed(() => this.collection() === null && !this.in()!.loading() && !this.in()!.error?.());
  protected readonly waiting: Waiting = {
    loading: () => this.of().loading() || !!this.in()?.loading() || !this.auth.viewerKnown(),
    error: () => this.of().error?.() ?? this.in()?.error?.(),
  };
  /** Empty until the person's groups are known, so that nothing flashes up that isn't for them. */
  protected readonly rows = computed(() => {
    const known = this.auth.viewerKnown() && !this.in()?.loading();
    const records = (known && this.of()()) || [];
    const [shows, row] = [this.shows(), this.row()];
    const title = this.capitalize() ? asTitle : (heading: string) => heading;
    const shown = (record: T) => ({ record, ...this.withPicture(row(record)), heading: title(row(record).heading ?? '') });
    const rows = eachApart(records, (record) => (shows(record) ? [shown(record)] : []));
    // Where one has a picture the others have something in its place, so that their names stand below each other
    return rows.some(({ image }) => image) ? rows.map((row) => this.withPicture({ image: null, ...row })) : rows;
  });
  protected readonly goesOn = computed(() => {
    const [found, limit] = [this.of()()?.length ?? 0, this.limit()];
    return limit !== undefined && (this.of().loading() ? found > 0 : found >= limit);
  });

  constructor() {
    effect(() => {
      const link = this.auth.signedIn() && this.rows().find(({ link }) => link)?.link;
      if (link) fetchAhead(link);
    });
    let step: number;
    effect((onCleanup) => {
      const end = this.end()?.nativeElement;
      if (!end || this.of().loading()) return;
      step ??= untracked(this.limit)!;
      const observer = new IntersectionObserver(([entry]) => {
        if (entry?.isIntersecting) this.limit.update((limit) => limit! + step);
      });
      observer.observe(end);
      onCleanup(() => observer.disconnect());
    });
  }

  private withPicture<Row extends MemberRow>(row: Row): Row {
    if (this.grid() || !('image' in row)) return row;
    return { ...row, image: row.image || (row.icon ? null : this.theme.appIcon()) };
  }

  protected async open({ press, link }: Press): Promise<void> {
    await press?.();
    if (link) await this.openLink(link);
  }
}
