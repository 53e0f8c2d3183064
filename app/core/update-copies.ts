import { type Copied, type FieldsOf, type Owned, type RecordOf, copiesOf } from '#domain/copies';
import { type Data, DocumentError } from '#domain/documents';
import type { Database, Followable, Stop, Transaction, Writer } from '../platform/documents/database';

const isDenied = (error: unknown) => error instanceof DocumentError && error.code === 'denied';

/**
 * Writes both copies of a new record, or replaces them. The id is made before, and more can be written with it:
 *
 *     const batch = database.batch();
 *     for (const booking of bookings) setCopies(batch, 'bookings', { ...booking, id: database.newId() });
 *     await batch.commit();
 */
export function setCopies<K extends Copied>(writer: Writer, kind: K, record: Owned & FieldsOf<K>): void {
  const { business, member } = copiesOf(kind, record);
  // What somebody only saved, and some forms as a whole, are for the member alone
  const { form, submitted } = record as Partial<RecordOf<'formSubmissions'>>;
  const isPrivate = form?.noReview || (form && submitted === false);
  // a guest's has no other place
  if (!isPrivate || !member) writer.set(business, record);
  if (member) writer.set(member, record);
}

/**
 * Changes every copy that exists: the member may have deleted theirs, staff may have archived the record. Pass a function if the change
 * depends on the stored record: it may throw to cancel, and add writes to the same transaction.
 */
export function updateCopies<K extends Copied>(
  database: Database,
  kind: K,
  record: Owned,
  change: FieldsOf<K> | ((stored: RecordOf<K>, more: Writer) => FieldsOf<K>),
): Promise<void> {
  const { business, member, archive } = copiesOf(kind, record);
  const write = (blindly: boolean) =>
    database.transaction(async (transaction) => {
      const [current, own] = await Promise.all([read(transaction, business), read(transaction, member)]);
      const archived = !current && (await read(transaction, archive));
      const stored = current || archived || own;
      if (!stored) throw new DocumentError('missing', 'This has been deleted meanwhile.');
      const changes = typeof change === 'function' ? change(stored as RecordOf<K>, transaction) : change;
      if (current) transaction.update(business, changes);
      if (own) transaction.update(member!, changes);
      if (archived || (blindly && archived === undefined && own?.['archived'])) transaction.update(archive!, changes);
    });
  // Not all staff can read the archive, but their changes have to reach it.
  return write(true).catch((error: unknown) => {
    if (isDenied(error)) return write(false);
    throw error;
  });
}

/** Archives the stored record, or the member's copy if there is no other. If it is archived already, only marks the member's copy. */
export function archiveCopies<K extends Copied>(database: Database, kind: K, record: Owned, more?: FieldsOf<K>): Promise<void> {
  const { business, member, archive } = copiesOf(kind, record);
  return database.transaction(async (transaction) => {
    const [stored, own, kept] = await Promise.all([
      transaction.get(business, asStored),
      read(transaction, member, asStored),
      read(transaction, archive, asStored),
    ]);
    const last = stored ?? (kept || own?.['archived'] ? null : own);
    // Staff who can't read the archive must not overwrite a newer record there.
    if (last) transaction.delete(business)[stored || kept === null ? 'set' : 'merge'](archive!, { ...last, ...more, archived: true });
    if (own && !own['archived']) transaction.update(member!, { archived: true });
  });
}

export function restoreCopies(database: Database, kind: Copied, record: Owned): Promise<void> {
  const { business, member, archive } = copiesOf(kind, record);
  return database.transaction(async (transaction) => {
    const [stored, own] = await Promise.all([transaction.get(archive!, asStored), read(transaction, member)]);
    if (!stored) return;
    transaction.delete(archive!).set(business, { ...stored, archived: false });
    if (own) transaction.update(member!, { archived: false });
  });
}

const asStored = { asStored: true } as const;

/** Undefined where the person has no business. */
async function read(transaction: Transaction, path: string | null, asked?: typeof asStored): Promise<Data | null | undefined> {
  if (!path) return null;
  try {
    return await transaction.get(path, asked);
  } catch (error) {
    if (isDenied(error)) return undefined;
    throw error;
  }
}

/** What staff read of a form, the best first: its member may have changed the own copy since. Who comes from the archive reads that one. */
export function formPlaces(record: Owned & { archived?: unknown }): (string | null)[] {
  const { business, member, archive } = copiesOf('formSubmissions', record);
  return record.archived ? [archive, business, member] : [business, archive, member];
}

/**
 * For the pages that show one: the copy that staff work with and, once that is archived, the member's, but of forms as `formPlaces` says.
 * Where there is none that they may read, it stays as they saw it last.
 */
export function followCopies<T extends Data = Data>(
  database: Database,
  kind: Copied,
  record: Owned & { archived?: unknown },
): Followable<T | null> {
  const placesOf = (known: Data | null) => {
    // a link had the id alone
    const owned = { uid: record.uid, ...known, id: record.id };
    if (kind === 'formSubmissions') return formPlaces({ ...owned, archived: record.archived });
    const { business, member, archive } = copiesOf(kind, owned);
    return [business, member ?? archive];
  };
  const first = database.doc<T>(placesOf(null)[0]!);
  return {
    key: `${first.key} ${record.uid}`,
    subject: first.subject,
    follow(next, failed) {
      let last: T | null = null;
      const followFrom = (at: number): Stop => {
        const path = placesOf(last)[at];
        if (!path) {
          next(last && { ...last, archived: true });
          return () => undefined;
        }
        let stopOther: Stop | null = null;
        const followOther = () => void (stopOther ??= followFrom(at + 1));
        const stop = database.doc<T>(path).follow(
          (stored) => {
            if (!stored) return followOther();
            stopOther?.();
            stopOther = null;
            last = stored;
            next(stored);
          },
          (error) => (at && isDenied(error) ? followOther() : failed?.(error)),
        );
        return () => {
          stop();
          stopOther?.();
        };
      };
      return followFrom(0);
    },
  };
}
