/*
 * Shows the link catalogue as rows that fold, filled from live collections, and closes with the
 * links that were ticked. Rows are computed anew whenever records, options or folding change, so
 * ticks are kept as keys, and saving looks up the links behind them in the rows of that moment. A
 * search leaves the rows alone: it adds chips for matching rows and a flat list of matching
 * entries above them. An outside address is typed in a prompt and closes the modal at once,
 * together with what is ticked.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import type { Data } from '#domain/documents';
import { type CatalogueRow, catalogue, linkOutside, linkTo, newLinkOptions, pickedLink, recordsOf } from '#domain/link-catalogue';
import type { RouteLink } from '#domain/menu';
import { outsideAddress } from '#domain/outside';
import { asTitle } from '#domain/users';
import { live } from '../../core/live';
import { ownAddress } from '../../core/own-address';
import { Overlays } from '../../platform/overlays/overlays.service';
import { DATABASE } from '../../platform/hosts';
import { ModalHeaderComponent } from '../modal-header.component';
import { tickIcon } from '../tick-icon';
import { LinkOptionsPopover } from './link-options.popover';

/** One page that can be ticked. */
interface Entry {
  /** What stays the same when its record or the options change. */
  key: string;
  /**
   * Built with the options of the moment and replaced when they change, so hold on to the key and
   * not to this.
   */
  link: RouteLink;
  label: string;
  /** What kind of record it belongs to, or that it stands for all of them. */
  note?: string;
}

const examples = 'As www.example.com, 555 0100 or hello@example.com';

interface Row {
  title: string;
  /**
   * Its records couldn't be read. Such a row is shown even when it has no entries, so that the
   * message has a place.
   */
  failed: boolean;
  open: boolean;
  entries: Entry[];
}

/**
 * Staff pick pages of the members' app here, or type where else a link leads. Closes with the list of their `RouteLink`s under
 * the role "add", in the order of the catalogue.
 */
@Component({
  selector: 'link-selector',
  imports: [
    IonButton,
    IonChip,
    IonContent,
    IonIcon,
    IonProgressBar,
    IonSearchbar,
    IonSpinner,
    IonToolbar,
    ModalHeaderComponent,
    NgTemplateOutlet,
  ],
  template: `
    <app-modal-header heading="Link selector">
      @if (loadingPages()) {
        <ion-spinner end aria-label="Loading" />
      }
      <ion-button end aria-label="Add" (click)="save()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
      <ion-toolbar>
        <ion-searchbar aria-label="Search" placeholder="Search" [debounce]="100" (ionInput)="search($event.detail.value)" />
        <ion-button slot="end" fill="clear" aria-label="Options" (click)="showOptions($event)">
          <ion-icon slot="icon-only" name="options" aria-hidden="true" />
        </ion-button>
        @if (loadingPages()) {
          <ion-progress-bar [value]="loadedPages() / pageTemplates.length" />
        }
      </ion-toolbar>
    </app-modal-header>
    <ion-content>
      <div class="page">
        <div class="list">
          <button type="button" class="entry" (click)="addOutside()">
            <ion-icon name="globe" aria-hidden="true" />
            <span>Website, phone or mail</span>
            <ion-icon name="chevron-forward" color="medium" aria-hidden="true" />
          </button>
        </div>
        @if (foundCategory().length) {
          <div class="chips">
            @for (row of foundCategory(); track row.title) {
              <ion-chip role="button" tabindex="0" (click)="scrollIntoView(row.title)" (keydown.enter)="scrollIntoView(row.title)">
                {{ row.title }}
              </ion-chip>
            }
          </div>
        }
        @if (foundSpecific().length) {
          <div class="list">
            @for (entry of foundSpecific(); track entry.key) {
              <ng-container *ngTemplateOutlet="line; context: { $implicit: entry }" />
            }
          </div>
        }
        @for (row of rows(); track row.title) {
          <div class="list">
            <h2 [attr.data-row]="row.title">
              <button type="button" [attr.aria-expanded]="row.open" (click)="toggleShowMore(row.title)">
                {{ row.title }}
                <ion-icon [name]="row.open ? 'chevron-up-outline' : 'chevron-down-outline'" aria-hidden="true" />
              </button>
            </h2>
            @if (row.failed) {
              <p class="muted">These can't be shown at the moment.</p>
            }
            @if (row.open) {
              @for (entry of row.entries; track entry.key) {
                <ng-container *ngTemplateOutlet="line; context: { $implicit: entry }" />
              }
            }
          </div>
        }
      </div>
    </ion-content>

    <ng-template #line let-entry>
      @let on = selected().has(entry.key);
      <button type="button" class="entry" role="checkbox" [attr.aria-checked]="on" (click)="selectLink(entry.key)">
        @if (entry.link.icon) {
          <ion-icon lazy [name]="entry.link.icon" aria-hidden="true" />
        }
        @if (entry.link.image) {
          <img loading="lazy" width="20" height="20" alt="" [src]="entry.link.image" />
        }
        <span>
          <span>{{ asTitle(entry.label) }}</span>
          @if (entry.note) {
            <small>{{ entry.note }}</small>
          }
        </span>
        <ion-icon [name]="tickIcon(on, true)" [color]="on ? 'primary' : 'medium'" aria-hidden="true" />
      </button>
    </ng-template>
  `,
  styles: `
    /* Beside a button it stands in the middle */
    ion-searchbar {
      padding-block: var(--space-8);
    }
    h2 {
      margin: 0;
    }
    button {
      display: flex;
      align-items: center;
      gap: var(--space-12);
      width: 100%;
      min-height: 52px;
      padding: var(--space-8) var(--space-16);
      border: 0 solid var(--ion-border-color);
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
      cursor: pointer;
    }
    h2 button {
      justify-content: space-between;
      font-size: var(--text-16);
      font-weight: 700;
    }
    * + .entry {
      border-top-width: 1px;
    }
    button:focus-visible {
      outline-offset: -3px;
    }
    .entry {
      content-visibility: auto;
      contain-intrinsic-height: auto 53px;
    }
    .entry > span {
      flex: 1;
      min-width: 0;
    }
    .entry small {
      display: block;
      font-size: var(--text-14);
      color: var(--muted);
    }
    .entry ion-icon {
      flex: none;
      font-size: var(--text-24);
    }
    img {
      object-fit: cover;
    }
    p {
      padding: 0 var(--space-16);
    }
  `,
})
export class LinkSelectorModal {
  protected readonly asTitle = asTitle;
  private readonly database = inject(DATABASE);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly overlays = inject(Overlays);

  protected readonly tickIcon = tickIcon;
  protected readonly pageTemplates = catalogue;
  /**
   * Shared with the popover, which writes into it while this modal stays open. The rows and save()
   * both read it.
   */
  protected readonly options = signal(newLinkOptions());
  /**
   * Keys of entries. An entry found by the search has the same key as in its row, so both show the
   * same tick.
   */
  protected readonly selected = signal<ReadonlySet<string>>(new Set());
  /**
   * Titles of the folded rows. Keeping these and not the open ones means that a row starts open,
   * also one that appears later when its records arrive.
   */
  private readonly closed = signal<ReadonlySet<string>>(new Set());
  private readonly searchTerm = signal('');

  /** What the rows read, each collection once. */
  private readonly sources = new Map(
    catalogue.flatMap(({ records }) => records ?? []).map(({ path }) => [path, live(() => this.database.collection<Data>(path), [])]),
  );
  /**
   * Undefined for a row without records of its own. Callers rely on that: such a row counts as
   * loaded and as not failed.
   */
  private readonly sourceOf = ({ records }: CatalogueRow) => records && this.sources.get(records.path);

  /**
   * Counts rows, not collections: two rows that read the same path are both done when it arrives.
   * With 3 of 20 rows still loading this is 17, and the progress bar stands at 17/20.
   */
  protected readonly loadedPages = computed(() => catalogue.filter((row) => !this.sourceOf(row)?.loading()).length);
  protected readonly loadingPages = computed(() => this.loadedPages() < catalogue.length);

  /** Rows without records have nothing to link to, and show nothing. */
  protected readonly rows = computed<Row[]>(() => {
    // All records are gathered before any entries are made, because the fixed rows below need to
    // know which other rows have records.
    const all = catalogue.map((row) => ({
      row,
      failed: !!this.sourceOf(row)?.error(),
      records: recordsOf(row, this.sourceOf(row)?.() ?? []),
    }));
    // A row's extra pages are offered only once it has a record. They don't go into that row, but
    // to the rows without records of their own. A row with no records or no extra pages gives an
    // empty list, which flatMap drops.
    const added = all.flatMap(({ row, records }) => (records.length && row.adds) || []);
    return all
      .map(({ row, failed, records }) => ({
        title: row.link.title,
        failed,
        open: !this.closed().has(row.link.title),
        entries: row.records ? this.entriesOf(row, records) : this.fixedEntries(row, added),
      }))
      .filter(({ failed, entries }) => failed || entries.length);
  });

  /**
   * Needs two characters and the entries below need three, so "ev" can bring up chips but no
   * single entries yet.
   */
  protected readonly foundCategory = computed(() => this.found(2, this.rows(), ({ title }) => title));
  protected readonly foundSpecific = computed(() => {
    // The entry whose key is the row's title stands for the whole row, which has its chip already.
    // Entries of folded rows are searched too, since folding only hides them in the template.
    const entries = this.rows().flatMap((row) => row.entries.filter(({ key }) => key !== row.title));
    return this.found(3, entries, ({ link }) => link.title ?? '');
  });

  /**
   * The row's own page comes first, under its title as key; the others have their route as key.
   * The inner "link" hides the row's link inside the callback.
   */
  private fixedEntries({ link, staticPages = [] }: CatalogueRow, added: RouteLink[]): Entry[] {
    const pages = [...staticPages, ...added].map((link) => ({ key: link.route, link, label: link.title ?? '' }));
    return [{ key: link.title, link, label: link.title }, ...pages];
  }

  /**
   * Each record gets the key of its row's title and its id, as "Groups/a1" for the record "a1" in
   * a row "Groups". The id keeps a tick in place when the record is renamed or an option changes
   * the link.
   */
  private entriesOf(row: CatalogueRow, records: Data[]): Entry[] {
    const { link } = row;
    const all = { key: link.title, link, label: 'All', note: link.plural };
    const items = records
      .filter((record) => row.shows?.(record) ?? true)
      .map((record): Entry => {
        // Reading the options here makes rows() depend on them, so a toggle in the popover
        // rebuilds these links.
        const to = linkTo(row, record, this.options());
        return { key: `${link.title}/${record['id']}`, link: to, label: to.title ?? '', note: link.singular };
      });
    // With a single record, "All" would add nothing. The count is taken before row.shows filters:
    // of three records with one hidden, "All" and two entries remain.
    return link.nobase || records.length < 2 ? items : [all, ...items];
  }

  /**
   * Keeps what contains the search text, whatever the case, and gives nothing while the text is
   * shorter than atLeast. So an empty search shows no matches rather than all of them.
   */
  private found<T>(atLeast: number, all: T[], nameOf: (one: T) => string): T[] {
    const wanted = this.searchTerm().toLowerCase();
    return wanted.length < atLeast ? [] : all.filter((one) => nameOf(one).toLowerCase().includes(wanted));
  }

  protected search(text: string | null | undefined) {
    // Trimmed, so that spaces don't count towards the least length: "a " is one character and
    // finds nothing.
    this.searchTerm.set(text?.trim() ?? '');
  }

  protected toggleShowMore(title: string) {
    this.closed.update((closed) => toggled(closed, title));
  }

  protected selectLink(key: string) {
    this.selected.update((selected) => toggled(selected, key));
  }

  protected scrollIntoView(title: string) {
    // Looks only inside this modal's element. The title stands between double quotes in the
    // selector, so it must not contain one.
    this.host.querySelector(`[data-row="${title}"]`)?.scrollIntoView({ behavior: 'smooth' });
  }

  protected showOptions(event: Event) {
    return this.overlays.openPopover(LinkOptionsPopover, { options: this.options }, { event });
  }

  /** Asks again until it is an address, with what was typed. */
  protected async addOutside(): Promise<void> {
    // The loop's test ends it on null, when the prompt was left. Text that gives no address goes
    // round again and is put back into the prompt to be corrected.
    for (let typed: string | null = ''; typed !== null;) {
      typed = await this.overlays.typed('Website, phone or mail', 'Add', { value: typed }, examples);
      const address = outsideAddress(typed ?? '');
      if (!address) continue;
      // Goes through save(), so pages that were ticked before are returned as well and not lost.
      await this.save([linkOutside(ownAddress(address))]);
      return;
    }
  }

  /**
   * Called without links by the Add button, and with the typed one by addOutside(), which then
   * stands last.
   */
  protected save(more: readonly RouteLink[] = []) {
    // Walks the rows and not the set of ticks, which gives the order of the catalogue instead of
    // the order of ticking. A tick whose record has gone in the meantime matches no entry and is
    // left out.
    const chosen = this.rows().flatMap(({ entries }) => entries.filter(({ key }) => this.selected().has(key)));
    return this.overlays.closeModal(
      [...chosen.map(({ link }) => link), ...more].map((link) => pickedLink(link, this.options())),
      'add',
    );
  }
}

/**
 * Gives a copy with the entry taken out if it was there, or else put in: "b" turns {a, b} into
 * {a}, and {a} into {a, b}. The copy matters, since a signal given the same set again would tell
 * nobody of the change.
 */
function toggled(set: ReadonlySet<string>, entry: string): ReadonlySet<string> {
  const next = new Set(set);
  // delete() returns whether the entry was there, so one call both tests and removes.
  if (!next.delete(entry)) next.add(entry);
  return next;
}
