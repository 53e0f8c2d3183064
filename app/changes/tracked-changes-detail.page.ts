/*
 * Shows one entry of the change history and can take that change back. The entry feeds two tables:
 * labelled parts, in which ids are replaced by names, and a line-by-line comparison of the stored
 * data. A revert first gathers warnings, then asks, then checks the dates if the record is a
 * bookable, and only after that writes in one transaction. A refusal at any of these points leaves
 * the record as it is.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { autoprocessorsPath } from '#domain/automations';
import { type BookableRecord, bookablesPath, calledOff } from '#domain/bookables';
import { type TrackedChangeRecord, changedParts, changedThing, doneTo, nameIn } from '#domain/changes';
import { type DiffLine, lineDiff, sortObjectProperties } from '#domain/line-diff';
import { dateText } from '#domain/dates';
import type { Data } from '#domain/documents';
import { threeWayMerge } from '#domain/merge';
import { notebooksPath } from '#domain/notes';
import { knownZone } from '#domain/time-zones';
import { textChange } from '#domain/text-change';
import { weekLists } from '#domain/opening-hours';
import { splitPath } from '#domain/paths';
import { type UserRecord, nameOf } from '#domain/user-records';
import { capital } from '#domain/users';
import { webhooksPath } from '#domain/webhooks';
import { callingOff } from '../bookings/staff/calling-off';
import { AnalyticsService } from '../core/analytics.service';
import { GroupsService } from '../core/groups.service';
import { returningRecords } from '../core/held-records';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { PeopleService } from '../core/people.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { EmptyComponent } from '../kit/empty.component';
import { FactsComponent } from '../kit/facts.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { themeVariables } from '../theme/variables/theme-variables';

/** Settings share a document, in which something was added that doesn't stand for all of it. */
const shared = ['checkoutSettings', 'theme'];

/** Steps and recurring notes that have ended with one of these go on when it comes back. */
const haveEnds = [autoprocessorsPath, notebooksPath];

/** As staff know them from the theme's editor. */
const themeNames = new Map(themeVariables.map(({ variable, name }) => [`Theme, ${variable.toLowerCase()}`, `Theme, ${name}`]));

/** One or several. */
const addresses = /^((https?:|assets\/|data:image)[^\s]+(, )?)+$/;

/** How much is shown of a text that a change has left alone. A whole page can be one line. */
const inSight = 40;
/**
 * A text of 40 characters stays whole; one of 41 loses its last character to the ellipsis.
 */
const startOf = (text: string) => (text.length > inSight ? `${text.slice(0, inSight)}…` : text);
/**
 * Cuts out the middle, from 81 characters on: of 100, the first 40 and the last 40 stay, with the
 * ellipsis between them. The tail matters because the changed words come right after it.
 */
const endsOf = (text: string) => (text.length > 2 * inSight ? startOf(text) + text.slice(-inSight) : text);

/** The second part of three is what differs. */
const cell: (kind: string, ...parts: string[]) => { kind: string; parts: string[]; pictures?: string[] } = (
  kind: string,
  ...parts: string[]
) => ({ kind, parts });

/** Before and after, beside each other. */
function cellsOf({ old, new: now, same }: Exclude<DiffLine, number>) {
  // Lines that are alike get no colour, and both sides are cut to their start. This relies on such
  // a line having a text on each side.
  if (same) return [cell('', startOf(old!)), cell('', startOf(now!))];
  // Null means that the line exists on one side only. The other side gets an empty cell, so that
  // the row still has two columns, and the text is shown in full because all of it is new or gone.
  if (old === null || now === null) return [old === null ? cell('') : cell('old', old), now === null ? cell('') : cell('new', now)];
  const its = textChange(old, now);
  // What comes before the change keeps both its ends, what comes after it only its start. Either
  // way the words next to the change stay in sight.
  const [start, end] = [endsOf(its.start), startOf(its.end)];
  return [cell('old', start, its.old, end), cell('new', start, its.new, end)];
}

/** What somebody on the staff has changed in a record, and the way back. */
@Component({
  selector: 'app-tracked-changes-detail',
  imports: [EmptyComponent, FactsComponent, IonButton, IonIcon, NgTemplateOutlet, StaffPageComponent],
  template: `
    <app-staff-page heading="History" badge="Manager" backTo="/trackedChanges">
      <ng-container ngProjectAs="[actions]">
        @if (hasOld()) {
          <ion-button fill="clear" aria-label="Revert" (click)="revert(subjectTrackChange()!)">
            <ion-icon slot="icon-only" name="arrow-undo" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (subjectTrackChange(); as change) {
        <app-facts
          [of]="[
            ['Record', thing(change)],
            [capital(done(change)) + ' by', userDescription()],
            ['Date', format(change.date)],
          ]"
        />
        @if (parts().length) {
          <h2 class="section">What is different</h2>
          <div class="card" tabindex="0" role="region" aria-label="What is different">
            <table>
              <thead>
                <tr>
                  <th>Before</th>
                  <th>After</th>
                </tr>
              </thead>
              <tbody>
                @for (part of parts(); track $index) {
                  <tr>
                    <th colspan="2" scope="rowgroup">{{ part.label }}</th>
                  </tr>
                  <ng-container *ngTemplateOutlet="beside; context: { $implicit: part.cells }" />
                }
              </tbody>
            </table>
          </div>
        }
        <details>
          <summary>Compare changes</summary>
          <p class="muted">{{ change.path }}</p>
          <div class="card stored" tabindex="0" role="region" aria-label="Changes">
            <table>
              <tbody>
                @for (row of rows(); track $index) {
                  @if (row.alike; as count) {
                    <tr>
                      <td colspan="2" class="same">{{ count === 1 ? 'One line is' : count + ' lines are' }} the same</td>
                    </tr>
                  } @else {
                    <ng-container *ngTemplateOutlet="beside; context: { $implicit: row.cells }" />
                  }
                }
              </tbody>
            </table>
          </div>
        </details>
      } @else {
        <app-empty [of]="subjectTrackChange" icon="time-outline" heading="There is no such change" />
      }
    </app-staff-page>

    <ng-template #beside let-cells>
      <tr>
        @for (cell of cells; track $index) {
          <td [class]="cell.kind">
            @for (part of cell.parts; track $index) {
              <span>{{ part }}</span>
            }
            @for (picture of cell.pictures; track $index) {
              <img alt="" [src]="picture" />
            }
          </td>
        }
      </tr>
    </ng-template>
  `,
  styles: `
    .card {
      padding: 0;
      overflow: auto;
    }
    table {
      width: 100%;
      border-collapse: collapse;
      table-layout: fixed;
    }
    th {
      padding: var(--space-8);
      font-size: var(--text-12);
      text-align: start;
    }
    tbody th {
      padding-block: var(--space-12) var(--space-4);
      font-size: var(--text-14);
    }
    td {
      padding: var(--space-4) var(--space-8);
      font-size: var(--text-14);
      vertical-align: top;
      white-space: pre-wrap;
      overflow-wrap: anywhere;
      user-select: text;
    }
    .stored td {
      padding-block: 2px;
      font-family: monospace;
      font-size: var(--text-12);
    }
    img {
      width: 64px;
      height: 64px;
      border-radius: 8px;
      object-fit: cover;
    }
    summary {
      padding: var(--space-12) var(--space-16);
      cursor: pointer;
    }
    .old {
      background: color-mix(in srgb, var(--ion-color-danger) 14%, transparent);
    }
    .new {
      background: color-mix(in srgb, var(--good) 14%, transparent);
    }
    span:nth-child(2) {
      font-weight: 700;
    }
    .same {
      padding-block: var(--space-4);
      color: var(--muted);
      text-align: center;
    }
  `,
})
export class TrackedChangesDetailPage {
  private readonly analytics = inject(AnalyticsService);
  private readonly callOff = callingOff();
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = inject(GroupsService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly people = inject(PeopleService);
  private readonly returning = returningRecords();
  private readonly router = inject(Router);
  readonly id = input<string>();

  /**
   * The id is read inside the function because the input has no value yet while the fields are set
   * up.
   */
  protected readonly subjectTrackChange = live(() => this.database.doc<TrackedChangeRecord>(`trackedChanges/${this.id()}`));
  /**
   * Null while the entry hasn't arrived or when it names nobody; the page then says 'Unknown'.
   */
  private readonly person = live(() => {
    const uid = this.subjectTrackChange()?.staffUid;
    return uid ? this.database.doc<UserRecord>(`users/${uid}`) : null;
  });
  protected readonly userDescription = computed(() => {
    const person = this.person();
    return person ? nameOf(person) : 'Unknown';
  });
  /** Of keys, the history doesn't keep what was there before. */
  protected readonly hasOld = computed(() => Object.keys(this.subjectTrackChange()?.old ?? {}).length > 0);
  protected readonly rows = computed(() => {
    const change = this.subjectTrackChange();
    // Properties are sorted on both sides first, so that a different order of keys alone doesn't
    // show up as a change.
    const rows = change ? lineDiff(sortObjectProperties(change.old), sortObjectProperties(change.new)) : [];
    // A number stands for that many equal lines in a row: 12 becomes alike 12 with no cells, and
    // the template sums them up in one line. For a real row alike is 0, which is falsy and sends
    // the template on to the cells.
    return rows.map((row) => (typeof row === 'number' ? { alike: row, cells: [] } : { alike: 0, cells: cellsOf(row) }));
  });

  protected readonly parts = computed(() => {
    const change = this.subjectTrackChange();
    const parts = change ? changedParts(change.old, change.new) : [];
    // Looked up so that the customer's id can be shown as a name. It is taken from the new state
    // only, so an entry without one asks for nobody.
    const customer: string | undefined = change?.new?.['customer'];
    const names = new Map([
      ...[...this.groups.allgroups(), ...this.locations.locations()].map(({ id, name }) => [id, name] as const),
      ...this.people.byId(customer ? [customer] : []).map((person) => [person.uid, nameOf(person)] as const),
    ]);
    // Swaps ids for names in a list joined by ', '. Only a whole word between the commas is
    // replaced, and an unknown one stays as it is. Null passes through unchanged, because cellsOf
    // needs it to tell a side that has nothing.
    const told = (text: string | null) =>
      text &&
      text
        .split(', ')
        .map((word) => names.get(word) ?? word)
        .join(', ');
    return parts.map(({ label, old, new: now }) => {
      // The label alone isn't enough: each side that has a text must also consist of addresses.
      // Plain words under a label with 'logo' in it are therefore still compared as text.
      const isPicture = /image|photo|picture|logo/i.test(label) && [old, now].every((text) => !text || addresses.test(text));
      const pictures = (kind: string, text: string | null) => ({ ...cell(text ? kind : ''), pictures: text?.split(', ') });
      const cells = isPicture ? [pictures('old', old), pictures('new', now)] : cellsOf({ old: told(old), new: told(now), same: false });
      return { label: themeNames.get(label) ?? label, cells };
    });
  });

  protected readonly thing = changedThing;
  protected readonly done = doneTo;
  protected readonly capital = capital;
  protected readonly format = (date: Date) => dateText(date);

  /** Only what this change has changed goes back. Later changes of the record stay. */
  protected async revert({ type, operation, path, old: was, new: now }: TrackedChangeRecord) {
    // Without an earlier state there is nothing to go back to.
    if (!was) return;
    // Two products that were merged share their stock until the other one comes back
    const old = operation === 'merge' && now?.['inventoryTrackers'] ? { ...was, inventoryTrackers: now['inventoryTrackers'] } : was;
    // Taking back an 'add' deletes the document, except for the shared settings. An 'add' of type
    // 'theme' goes through the merge below instead, so that the other settings in that document
    // survive.
    const isNew = operation === 'add' && !shared.includes(type);
    const message = isNew
      ? "This entire document will be deleted if you click on 'revert'"
      : 'What this change has changed goes back to how it was before.';
    // Asked for before the dialog opens, so that the warnings stand in the same question. The
    // empty string in the list below sets them off with a blank line.
    const more = await this.toldOfMerge({ operation, path, old, new: now });
    if (!(await this.overlays.confirm('Revert', [message, ...(more.length ? ['', ...more] : [])].join('\n'), 'Revert'))) return;
    // Works out the record as it would be after the revert, for the check of dates; null means
    // deleted. The state after the change is the base of the merge. If the change took a price
    // from 10 to 12 and somebody has since renamed the record, the price returns to 10 and the new
    // name stays.
    const changed = (stored: Data) => (isNew ? null : (threeWayMerge(now ?? {}, old, stored, weekLists) as BookableRecord));
    // Has to come before the write, while the stored record still has the dates that would go.
    if (path.startsWith(`${bookablesPath}/`) && !(await this.mayTakeBack(path, changed))) return;
    // A function, so that the transaction starts only when it is called under the busy overlay.
    const write = () =>
      this.database.transaction(async (transaction) => {
        if (isNew) return void transaction.delete(path);
        // A record that is gone is written back whole. One that exists is edited from the state
        // after the change to the one before it, and if the entry has no later state, as there is
        // nothing to undo in it, the transaction fails with a message.
        if (!(await transaction.get(path))) {
          // the backend takes out of the other one what it got by the merge, and brings the people back
          const isAwaited = operation === 'merged' || haveEnds.some((collection) => path.startsWith(`${collection}/`));
          transaction.set(path, isAwaited ? { ...old, broughtBack: true } : old);
        } else if (now) transaction.edit(path, now, old, weekLists);
        // Somebody has brought it back and gone on with it
        else throw new Error('This is there again already. Nothing has changed.');
        // The two states are handed over in reverse, now before old, since the revert leads from
        // the one to the other. It goes through the same transaction as the write, so neither is
        // stored without the other.
        this.analytics.noteChange(transaction, type, path, 'revert', now, old);
      });
    // A write that didn't succeed ends here, with no word of success and no change of page.
    if (!(await this.overlays.busy(() => this.feedback.saved(write())))) return;
    if (isNew) return void this.router.navigateByUrl('/trackedChanges');
    // The type is read from the record here; the variable of that name is the type of the history
    // entry.
    const isEndpoint = operation === 'delete' && path.startsWith(`${webhooksPath}/`) && old['type'] === 'endpoint';
    // The history has no keys
    if (isEndpoint)
      await this.feedback.presentAlert('Reverted', null, 'The endpoint needs its password again. Until then nothing comes in.');
    else await this.feedback.presentToast('Reverted', 1000);
  }

  /** What doesn't come along with a merged record, or which of the two has to come back first. */
  private async toldOfMerge({ operation, path, old, new: now }: Pick<TrackedChangeRecord, 'operation' | 'path' | 'old' | 'new'>) {
    // This entry belongs to the record that was merged away, so the answer tells what stays behind
    // when it returns. The case below is the record that took the other one in.
    if (operation === 'merged') {
      const stays = await this.overlays.busy(() => this.returning(path, `"${nameIn(old) ?? 'It'}"`));
      return ['What people had of it comes back with it.', ...stays];
    }
    const from: unknown = operation === 'merge' && now?.['mergedFrom'];
    if (!from) return [];
    // Both records of a merge are looked for in the same collection; only the id differs.
    const other = this.database.doc(`${splitPath(path).collection}/${from}`);
    // A read that fails counts as being back. The warning is then left out, and the revert can
    // still be confirmed.
    const isBack = await this.overlays.busy(() => other.get().catch(() => true));
    return isBack ? [] : ['What was merged into it is still gone. Please revert that first, so that its people go back with it.'];
  }

  /** Dates may go with it that people have booked. */
  private async mayTakeBack(path: string, changed: (stored: Data) => BookableRecord | null): Promise<boolean> {
    let stored: BookableRecord | null = null;
    // The record is kept in the outer variable, as the result of the busy call only tells whether
    // the read worked.
    const read = async () => void (stored = await this.database.doc<BookableRecord>(path).get());
    if (!(await this.overlays.busy(() => this.feedback.saved(read())))) return false;
    // With no stored record, no dates can be lost by writing the old one back, so the revert may
    // go on.
    if (!stored) return true;
    // The type is written out because TypeScript doesn't follow the assignment inside read and
    // still takes the variable for null here.
    const { availableAt }: BookableRecord = stored;
    const after = changed(stored);
    const zone = knownZone(this.locations.returnTimeZone(this.locations.standing(availableAt)));
    // After is null when the whole bookable is to be deleted, and that null is passed on in place
    // of the dates called off. A falsy answer stops the revert.
    return !!(await this.callOff(stored, after && calledOff(stored, after), zone));
  }
}
