/*
 * Lets staff add one person by a form, or many from a CSV file. A chosen file is decoded, cut into
 * rows and kept in `table`; choosing columns, splitting names and repairing phone numbers each put
 * a changed copy in its place. The import then takes the rows one after the other, and keeps what
 * became of each under its place in the list. Roles found on the way are gathered and given
 * together at the end, so that the password is asked for once. A file has to be loaded before
 * phones are repaired or the import starts, as both take the table for granted.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { firstValueFrom } from 'rxjs';
import type { CatalogueGroup } from '#domain/groups';
import { newSegment, segmentsPath } from '#domain/segments';
import { isGarbled } from '#domain/people-search';
import type { UserRecord } from '#domain/user-records';
import { asTitle } from '#domain/users';
import type { ApiError } from '../../core/cloud-api';
import { AuthService } from '../../core/auth.service';
import type { GivenRole } from '../../core/cloud-operations';
import { GroupsService } from '../../core/groups.service';
import { LocationService } from '../../core/location.service';
import { PaymentService } from '../../core/payment.service';
import { isOffline } from '../../core/is-offline';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { EmptyComponent } from '../../kit/empty.component';
import { type FieldRow, rulesOf } from '../../kit/field-rows';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { chooseFile } from '../../platform/files/device-files';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { devicePlatforms } from '../../platform/phone/device';
import { TroublesComponent } from '../../notifications/troubles.component';
import { wayOut } from '../../notifications/troubles';
import { type NewUser, accountFor, newImportUser } from '../account-for';
import { parseCSV } from './csv';
import { listRoleGiver } from './list-roles';
import { listText } from './list-text';
import { peopleImport } from './people-import';
import {
  type ColumnKey,
  type PeopleTable,
  columnKeys,
  groupKey,
  keyOf,
  patternOf,
  personIn,
  withRepairedPhones,
  withSplitNames,
} from './people-table';

/** What became of a row. */
const outcomes = {
  imported: { icon: 'checkmark-circle', color: 'success', label: 'Imported' },
  existing: { icon: 'person', color: 'medium', label: 'Was here already' },
  failed: { icon: 'close-circle', color: 'danger', label: 'Failed' },
  empty: { icon: 'remove-circle-outline', color: 'medium', label: 'Empty' },
};

/** Whoever knows an address can sign up with it. */
const unconfirmed =
  'This address has an account already, but nobody has confirmed that it is theirs. Make sure that it is the right person before you add anything for them.';

const lettersMissing = (cell: string) =>
  `This file has lost some, as in “${cell}”. Take the list out of your last system once more. If you are asked for a format, choose “CSV UTF-8”.`;

/**
 * `is` picks the icon and label from `outcomes`. The other two come with a failure, and `offline`
 * is what stops the whole import.
 */
interface Outcome {
  is: keyof typeof outcomes;
  reason?: string;
  offline?: boolean;
}

/**
 * The cast lets an id be put in later: without it, `Options`, which is derived from here, would
 * allow nothing but null.
 */
const newOptions = () => ({
  addAllToGroup: null as string | null,
  newGroupAllName: '',
  updateExisting: true,
  firstNameSplittingTemplate: '',
  lastNameSplittingTemplate: '',
});

type Options = ReturnType<typeof newOptions>;

/** Staff add people who haven't come by themselves: one, or the list that the business brings from elsewhere. */
@Component({
  selector: 'user-importer',
  imports: [
    ChoiceFieldComponent,
    EmptyComponent,
    FieldRowsComponent,
    IonButton,
    IonFooter,
    IonIcon,
    IonProgressBar,
    IonSpinner,
    IonToolbar,
    StaffPageComponent,
    TroublesComponent,
  ],
  host: { '[class.grid]': "segment() === 'multiple'" },
  templateUrl: './user-importer.page.html',
  styleUrl: './user-importer.page.css',
})
export class UserImporter {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = inject(GroupsService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);
  /**
   * This and the next are made while the page is, because both call `inject`, which throws when it
   * is called later from a handler.
   */
  private readonly addUser = peopleImport();
  private readonly giveRoles = listRoleGiver();

  /** Who is added alone is told by email. */
  protected readonly mails = wayOut(() => 'email');

  protected readonly outcomes = outcomes;
  protected readonly help = { heading: 'Import users', paragraphs: [], lessons: 'users' };
  /**
   * Anywhere but on a desktop there is no tab to leave “single” by, which `segment` starts with.
   */
  protected readonly tabs = devicePlatforms().includes('desktop')
    ? [
        { value: 'single', label: 'Single' },
        { value: 'multiple', label: 'Multiple' },
      ]
    : [];
  protected readonly segment = signal<string | undefined>('single');
  protected readonly loading = signal(false);

  protected readonly singleRows: readonly FieldRow<NewUser>[] = [
    { label: 'Email', key: 'email', control: 'email', required: true },
    { label: 'Display name', key: 'displayName', control: 'text' },
    { label: 'Phone number', key: 'phoneNumber', control: 'tel' },
    { label: 'Password', key: 'password', control: 'password' },
  ];
  protected readonly subjectUserImport = signal(newImportUser());
  protected readonly single = form(this.subjectUserImport, rulesOf(this.singleRows));

  protected readonly table = signal<PeopleTable | null>(null);
  /**
   * Reads the signal at each call, so a computed value that asks here follows the table.
   */
  protected readonly has = (key: ColumnKey) => !!this.table()?.headingKeys.includes(key);

  /**
   * Bridges the time between saving a new segment and its arrival in the groups. Without it,
   * `importRow` wouldn't find the segment and the first rows would go without.
   */
  private readonly groupMade = signal<CatalogueGroup | null>(null);
  /** Roles are for those who may give them. */
  private readonly allgroups = computed(() => {
    const { allgroups, reserveddefaults } = this.groups;
    const groups = allgroups();
    // One that was made for this list takes a moment to arrive
    const made = groups.some(({ id }) => id === this.groupMade()?.id) ? null : this.groupMade();
    const all = made ? [made, ...groups] : groups;
    // This decides more than what is shown: `importRow` picks from the same list, so a group that
    // is left out here isn't given either. The comparison is by object, not by id.
    return this.auth.manager() || this.auth.director() ? all : all.filter((group) => !reserveddefaults.includes(group));
  });
  /**
   * Null means that the groups are still loading. The column choices then go without them, while
   * “Group all” passes the null on.
   */
  private readonly groupChoices = () =>
    this.groups.loading() ? null : this.allgroups().map(({ id, name }) => ({ value: id, label: asTitle(name) || id }));
  /**
   * A group with the id “abc” becomes the key “group:abc”, which `personIn` takes apart again. The
   * null at the end is for a column that isn't to be read.
   */
  protected readonly keyChoices = computed(() => [
    ...columnKeys,
    ...(this.groupChoices() ?? []).map(({ value, label }) => ({ value: groupKey(value), label: `"${label}" grouper`, short: label })),
    { value: null, label: 'None', short: '' },
  ]);

  protected readonly showAllGroup = signal(false);
  protected readonly options = signal(newOptions());
  /**
   * Turns false by itself after a split, since that adds a column with the key “firstName”.
   */
  private readonly splitsNames = () => this.has('fullName') && !this.has('firstName');
  protected readonly optionRows: readonly FieldRow<Options>[] = [
    {
      label: 'Group all',
      key: 'addAllToGroup',
      control: 'choice',
      search: true,
      placeholder: 'Choose',
      choices: () => {
        const choices = this.groupChoices();
        return choices && [...choices, { value: null, label: 'None', short: '' }];
      },
      // This and the next row lock each other, so that there is one segment for all: either a
      // chosen one or a new name.
      locked: ({ newGroupAllName }) => !!newGroupAllName,
    },
    { label: 'New group all', key: 'newGroupAllName', control: 'text', locked: ({ addAllToGroup }) => !!addAllToGroup },
    { label: 'Update existing', key: 'updateExisting', control: 'toggle' },
    { label: 'First name regex', key: 'firstNameSplittingTemplate', control: 'text', placeholder: '/xxx/g', when: this.splitsNames },
    { label: 'Last name regex', key: 'lastNameSplittingTemplate', control: 'text', placeholder: '/xxx/g', when: this.splitsNames },
  ];
  protected readonly optionsForm = form(this.options, rulesOf(this.optionRows));
  /**
   * Null until both patterns can be used and there is a full name to split. While somebody is
   * still typing, “(” is no pattern yet, and `splitNameColumn` does nothing.
   */
  protected readonly patterns = computed(() => {
    const { firstNameSplittingTemplate, lastNameSplittingTemplate } = this.options();
    const [first, last] = [patternOf(firstNameSplittingTemplate), patternOf(lastNameSplittingTemplate)];
    return this.has('fullName') && first && last ? { first, last } : null;
  });

  /** By the row's place in the list. */
  protected readonly results = signal<ReadonlyMap<number, Outcome>>(new Map());
  /**
   * Counts the rows that are done, from 1. It is 0 when no import runs.
   */
  protected readonly importIndex = signal(0);

  protected async importSingle() {
    this.single().markAsTouched();
    if (this.single().invalid()) return;
    try {
      const { uid, isNew } = await this.overlays.busy(() => {
        const activeLocation = this.auth.getCurrentActiveLocationLid();
        return accountFor(this.payments, { ...this.subjectUserImport(), activeLocation }, 'import');
      });
      // Comes before the way splits, so the form is empty again for a new account and for one that
      // was found.
      this.single().reset(newImportUser());
      // After a new account staff stay here and can add the next person. One that was there
      // already is opened instead.
      if (isNew) return;
      await this.router.navigateByUrl(`/controls/users/${uid}`);
      // Read after the page has changed, so the warning stands over the person it is about.
      // Without a record there is no warning.
      const known = await this.database.doc<UserRecord>(`users/${uid}`).get();
      if (known && !known.validatedEmail) await this.feedback.presentAlert('Address not confirmed', null, unconfirmed);
    } catch (error) {
      console.error(error);
      await this.feedback.presentToast(`An error occurred. ${(error as ApiError).message}`, 4000);
    }
  }

  protected async getCsv() {
    const file = await chooseFile('.csv');
    if (file) await this.fileEvent(file);
  }

  private async fileEvent(file: File) {
    this.loading.set(true);
    try {
      // Merely helps `listText` to choose an encoding. Without a location it is undefined, and the
      // general encodings are tried.
      const country = this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid())?.address.country;
      const rows = parseCSV(listText(new Uint8Array(await file.arrayBuffer()), country));
      // One such cell turns the whole file down, and a table from before stays. What was lost
      // can't be won back from the file.
      const garbled = rows.flat().find(isGarbled);
      if (garbled) return await this.feedback.presentAlert('Letters are missing', null, lettersMissing(garbled));
      const [headings, ...dataArrays] = rows;
      // An empty file has no first row and changes nothing. Headings have to match to the letter:
      // “email” gets its key at once, “Email” gets null until somebody chooses.
      if (headings) this.table.set({ headings, headingKeys: headings.map(keyOf), dataArrays });
    } finally {
      this.loading.set(false);
    }
  }

  protected setKey(column: number, key: unknown) {
    // `with` copies the keys, so the signal sees a new table. It throws for a column that the
    // table doesn't have.
    this.table.update((table) => table && { ...table, headingKeys: table.headingKeys.with(column, key as ColumnKey | null) });
  }

  protected splitNameColumn() {
    const patterns = this.patterns();
    if (patterns) this.table.update((table) => table && withSplitNames(table, patterns.first, patterns.last));
  }

  protected async attemptPhoneValidation() {
    const location = this.auth.getCurrentActiveLocationLid();
    const read = (phones: readonly string[]) => firstValueFrom(this.payments.internationalPhones(phones, location));
    try {
      // The table is replaced once all answers are in. If the request fails, it stays as it was.
      this.table.set(await this.overlays.busy(() => withRepairedPhones(this.table()!, read)));
    } catch (error) {
      console.error(error);
      await this.feedback.presentToast((error as ApiError).message, 4000);
    }
  }

  protected async import() {
    // Held on to for the whole import, while options and groups are read anew for each row.
    const table = this.table()!;
    const newGroupAllName = this.options().newGroupAllName.trim();
    this.showAllGroup.set(false);
    // Has to be done before the first row, because the rows find the segment through the options.
    // If it isn't saved, nobody is imported.
    if (newGroupAllName && !(await this.feedback.saved(this.makeGroupAll(newGroupAllName)))) return;
    // Shown together at the end: a long table takes a while to be drawn again
    const results = new Map<number, Outcome>();
    // Passed down with each row. The importer adds to it whenever a group turns out to be a role.
    const given: GivenRole[] = [];
    this.results.set(new Map());
    const { length: total } = table.dataArrays;
    // Becomes true when a lost connection has ended the loop early. The rows after that have no
    // outcome.
    const offline = await this.overlays.busy(async (say) => {
      for (const [at, cells] of table.dataArrays.entries()) {
        // One at a time, so a later row about the same person can find what an earlier one has
        // written.
        const outcome = await this.importRow(table, cells, given);
        results.set(at, outcome);
        this.importIndex.set(at + 1);
        say(`${at + 1}/${total}`);
        // All others would only wait for the same
        if (outcome.offline) return true;
      }
      return false;
    }, `0/${total}`);
    this.importIndex.set(0);
    this.results.set(results);
    // Also done after a stop, for the rows that came through. A list without roles doesn't ask for
    // a password.
    if (given.length && !(await this.giveRoles(given))) {
      await this.feedback.presentAlert('No roles given', null, 'The people of this list are here, but none of them has become staff.');
    }
    // Importing again does no harm to the rows that are done: they are found as existing. The row
    // that was cut off is remembered by the importer, which then finishes it.
    if (offline) {
      return this.feedback.presentAlert('Import stopped', null, 'There is no connection. Import the list again when it is back.');
    }
    // Empty rows aren't failures but do count in the total: with 40 rows, 3 of them empty and 2
    // failed, it says “2 of 40”.
    const failed = [...results.values()].filter((outcome) => outcome.is === 'failed').length;
    await this.feedback.presentAlert('Import complete', null, failed ? `${failed} of ${total} rows failed. Each of them says why.` : '');
  }

  /** The next import of the same list goes on with this segment. */
  private async makeGroupAll(name: string) {
    const id = this.database.newId();
    const description = 'Automatically created by user import';
    const segment = newSegment({ id, name, description, index: 99, publiclyVisible: false });
    // Comes first: if it fails, the options still have the name, and the next try starts from
    // there.
    await this.database.doc(`${segmentsPath}/${id}`).set(segment);
    this.groupMade.set({ ...segment, id, name });
    // Clearing the name keeps the next import from making a second segment.
    this.options.update((options) => ({ ...options, addAllToGroup: id, newGroupAllName: '' }));
  }

  private async importRow(table: PeopleTable, cells: readonly string[], given: GivenRole[]): Promise<Outcome> {
    const person = personIn(table, cells);
    // A row that has nothing but ticked groups ends here, too.
    if (!person) return { is: 'empty' };
    const { addAllToGroup, updateExisting } = this.options();
    // Filtering the known groups, rather than joining two lists, gives a group once even if it is
    // both ticked in the row and chosen for all. Ids that aren't in the list drop out.
    const groups = this.allgroups().filter(({ id }) => id === addAllToGroup || person.groups.includes(id));
    try {
      return { is: await this.addUser(person, { updateExisting, groups, given }) };
    } catch (failure) {
      console.error(failure);
      // Returned, not thrown, so that one bad row doesn't end the import. The loop itself decides
      // what being offline means.
      return { is: 'failed', reason: (failure as Error).message, offline: isOffline(failure) };
    }
  }
}
