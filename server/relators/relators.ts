/*
 * Decides which changes to shared records and to the documents beneath them go through. Two guards
 * work out the caller's rights from the levels of the record's kind and refuse what these don't
 * cover; writes without a caller skip those checks. A reaction keeps the lists of people in step
 * when staff change the levels. Members can only shorten these lists by writing, so adding
 * somebody goes through a function that looks up the address, limits the tries and then writes
 * without a caller.
 */
import { type Data, arrayUnion, increment } from '#domain/documents';
import { type FormRecord, formsPath } from '#domain/forms/form';
import {
  type PermissionLetter,
  type RelatorPermission,
  type RelatorRecord,
  type SharedRights,
  answerKeys,
  assigneesField,
  holdOnly,
  implementationsPath,
  mayCreate,
  mayGive,
  mayTakeOff,
  objectKeys,
  peopleIn,
  rightsIn,
  withMember,
} from '#domain/relators';
import { compareValues } from '#domain/queries';
import { textOf } from '#domain/encoding';
import { Limits } from '../rate-limit.ts';
import { type Business, CallError, type Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { inBatches } from '../in-batches.ts';
import { hanging } from '../merging/hanging.ts';
import { rightsAt, rightsChangedPath, sharerOf } from '../documents/shared-records.ts';
import { leaveWithAccount } from './leave-with-account.ts';

/**
 * Words for refusals: "d" with "this" gives "You may not remove this here."
 */
const verbs = { c: 'add', r: 'see', u: 'change', d: 'remove' };
const goneMessage = 'This has been deleted meanwhile.';
/** Rate limit for guessing email addresses. Successful ones don't count. */
const guesses = { most: 20, minutes: 60 };
/** How often somebody is asked to confirm their address, whoever wants to share something with them. */
const confirmations = { most: 1, minutes: 24 * 60 };
const notConfirmed = 'Nobody has confirmed this address yet. We have sent a link to it. Add them again once they have pressed the link.';

/** Shared records: checks members' changes against their level. */
export function addRelators(business: Business) {
  leaveWithAccount(business);
  const { documents, functions, accounts, clock, outbox } = business;
  const { all, changeAll } = hanging(documents);
  const read = (path: string) => documents.read(path);
  // The path has the record's id but not its kind, so an id deleted under one kind can't be used
  // for a new record under another.
  const gonePath = (riid: string | undefined) => `relatorRights/gone-${riid}`;
  const formOf = (id: string | null | undefined) => (id ? (documents.read(`${formsPath}/${id}`) as FormRecord | null) : null);
  // Touches one common document whenever rights may have changed; increment keeps simultaneous
  // changes from overwriting each other's count.
  const tellOfRights = ({ write }: Guarded) => write({ type: 'merge', path: rightsChangedPath, data: { count: increment(1) } });

  documents.guard('relators/{rid}', (change) => {
    // Only these three parts bear on rights, so renaming a kind doesn't touch the count.
    const rules = (relator: Data | null) => textOf([relator?.['permissions'], relator?.['assignments'], relator?.['baseFormId']]);
    if (rules(change.before) !== rules(change.after)) tellOfRights(change);
  });

  documents.guard(`${implementationsPath('{rid}')}/{riid}`, (change) => {
    const { params, before, after, caller } = change;
    const relator = documents.read(`relators/${params['rid']}`) as RelatorRecord | null;
    const levels = relator?.permissions.map(({ id }) => id) ?? [];
    // A new record from a client is set up by begin() and skips the checks for changes below.
    if (!before && caller) return begin(change, relator);
    if (caller && !sharerOf(caller).staff) {
      if (!relator) refuse(goneMessage);
      const who = sharerOf(caller);
      const rights = rightsIn(relator, before!, who);
      const mayTake = (uid: string) => mayTakeOff(relator, before!, rights, uid, who);
      if (!after) need(rights, relator.baseFormId, 'd', 'this');
      const answers = answerKeys(formOf(relator.baseFormId), relator);
      // Levels come first and may only shrink, then answers need "u". Everything else, such as
      // `parent`, is closed to members. A deletion has no fields to check, as "d" was needed
      // above.
      for (const field of after ? changedFields(before!, after) : []) {
        if (levels.includes(field)) onlyFewer(before![field], after![field], mayTake);
        else if (answers.includes(field)) need(rights, relator.baseFormId, 'u', 'this');
        else refuse(`Nobody may change "${field}" here.`);
      }
    }
    if (!before) return;
    // Written for deletions by staff and by the server too, since begin() relies on it to refuse
    // the id later.
    if (!after) change.write({ type: 'set', path: gonePath(params['riid']), data: {} });
    // Changed answers alter nobody's rights. A new parent does, as rights can come from the record
    // above.
    if (!after || changedFields(before, after).some((field) => field === 'parent' || levels.includes(field))) tellOfRights(change);
  });

  /** Sets up a new shared record: its creator gets every level. */
  function begin({ params, after, caller, correct }: Guarded, relator: RelatorRecord | null) {
    const who = sharerOf(caller);
    const isIn = (group: string) => !!documents.read(`users/${who.uid}/groups/${group}`);
    if (!relator || !mayCreate(relator, who, isIn)) refuse('You may not make one of these.');
    if (documents.read(gonePath(params['riid']))) refuse(goneMessage);
    const lists = Object.fromEntries(relator.permissions.map(({ id }) => [id, [who.uid]]));
    const parent = (after!['parent'] as string | null) || null;
    // These values replace what the client sent, so lists naming other people have no effect. An
    // empty parent becomes null.
    correct({ ...lists, parent, ...(parent && above(params['rid']!, parent, caller)) });
  }

  /** The kind of the record above, and the form that leads from there to here. */
  function above(rid: string, parent: string, caller: Guarded['caller']) {
    const links = documents.query({
      collection: formsPath,
      where: [{ field: 'object_relevant_relator_id', op: '==', value: rid }],
      order: [],
    });
    for (const { id, object_parent_relator_id: parentRelator } of links) {
      // Several forms may lead here. The first whose parent record exists and where the caller may
      // read that form is taken.
      const its = parentRelator && rightsAt(read, parentRelator, parent, sharerOf(caller));
      if (its && its.rights.isPermissionAvailable(id, 'r')) return { parentRelator, parentForm: id };
    }
    return refuse('You may not make one of these there.');
  }

  documents.guard(`${implementationsPath('{rid}')}/{riid}/{form}/{id}`, (change) => {
    const { params, before, after, caller } = change;
    if (!caller) return;
    const who = sharerOf(caller);
    const its = rightsAt(read, params['rid'], params['riid'], who);
    // Only staff can change what is left of a deleted record.
    if (!its) return who.staff ? undefined : refuse(goneMessage);
    const { relator, shared, rights } = its;
    const form = params['form']!;
    if (!before) need(rights, form, 'c', 'this');
    // Deleting needs both letters, so a level with "d" alone isn't enough.
    if (!after) return ['u', 'd'].forEach((letter) => need(rights, form, letter as PermissionLetter, 'this'));
    const types = new Map(relator.assignments?.map((type) => [assigneesField(type), type]));
    const answers = ['index', ...objectKeys(formOf(form))];
    // For a new document every field sent counts as changed. Its answers need no "u", as "c" was
    // checked above.
    for (const field of changedFields(before ?? {}, after)) {
      const type = types.get(field);
      // Comes before the exception for staff, so they can't assign outsiders either, or by hand
      // what goes by itself.
      if (type) {
        if (type.noManualManagement) refuse(`Nobody is assigned as "${type.name}" by hand.`);
        const [old, now] = [peopleIn(before?.[field]), peopleIn(after[field])];
        // Null is let through and clears the assignment; a text such as "everybody" is not.
        if (after[field] != null && !Array.isArray(after[field])) refuse('Only people can be assigned.');
        // From [s] to [s, k] only k is added, which needs "c". From [s] to [] somebody goes, which
        // needs "d".
        const added = now.filter((uid) => !old.includes(uid));
        if (added.length) need(rights, 'assignments', 'c', 'assignments');
        if (old.some((uid) => !now.includes(uid))) need(rights, 'assignments', 'd', 'assignments');
        if (added.some((uid) => !relator.permissions.some(({ id }) => peopleIn(shared[id]).includes(uid)))) {
          refuse('Only people who share this can be assigned.');
        }
      } else if (who.staff) continue;
      else if (!answers.includes(field)) refuse(`Nobody may change "${field}" here.`);
      else if (before) need(rights, form, 'u', 'this');
    }
  });

  const levelsIn = (relator: Data | null) => (relator?.['permissions'] ?? []) as RelatorPermission[];
  const idsOf = (levels: readonly RelatorPermission[]) => levels.map(({ id }) => id);

  // Who holds a higher level is on the lists beneath it, whatever staff make of the levels.
  documents.react('levels of shared records', 'relators/{rid}', async ({ before, after, params }) => {
    const [was, is] = [before, after].map((relator) => idsOf(levelsIn(relator))) as [string[], string[]];
    // A new or deleted kind needs nothing here, nor does a change that keeps the same levels in
    // the same order.
    if (!before || !after || textOf(was) === textOf(is)) return;
    const gone = was.filter((id) => !is.includes(id));
    await changeAll(await all(implementationsPath(params['rid']!)), (shared, path) => {
      const above = new Set<string>();
      const changes: [string[], unknown][] = [];
      // Goes from the highest level down while `above` gathers everybody met so far. With keeps:
      // [k], sees: [s] and a new lowest level, the new one gets k and s.
      for (const { id, replaces = [] } of levelsIn(after).toReversed()) {
        const held = peopleIn(shared[id]);
        const replaced = gone.filter((one) => replaces.includes(one));
        // Holders of a level that has just gone join here if they have none of those that remain.
        // Lists of levels that went earlier are not in `gone` and bring nobody back.
        for (const uid of holdOnly(replaced, is, shared)) above.add(uid);
        const lacking = [...above].filter((uid) => !held.includes(uid));
        // Only adds people; this reaction takes nobody off a list.
        if (lacking.length) changes.push([[id], arrayUnion(...lacking)]);
        for (const uid of held) above.add(uid);
      }
      return changes.length ? [{ type: 'update', path, changes }] : [];
    });
  });

  functions.add({
    path: 'relators/levels/only',
    who: 'staff',
    /** How many people lose all that they share of this kind if these levels go. */
    async run({ body }) {
      const [rid, gone] = [String(body['rid']), (Array.isArray(body['levels']) ? body['levels'] : []).map(String)];
      const others = idsOf(levelsIn(read(`relators/${rid}`))).filter((id) => !gone.includes(id));
      // A set, so somebody who would lose several records counts once.
      const people = new Set<string>();
      await inBatches(await all(implementationsPath(rid)), (path) => {
        for (const uid of holdOnly(gone, others, read(path) ?? {})) people.add(uid);
      });
      return { people: people.size };
    },
  });

  // Serves two limits under separate keys: the uid of whoever adds, and "confirmation of" with the
  // uid of whoever is to be added.
  const tries = new Limits(clock);
  functions.add({
    path: 'relators/members/add',
    who: 'member',
    async run({ caller, body }) {
      const [rid, riid, level, email] = ['rid', 'riid', 'level', 'email'].map((name) => String(body[name] ?? ''));
      const who = sharerOf(caller);
      const its = rightsAt(read, rid, riid, who);
      if (!its || !mayGive(its.relator, its.rights, level!, who)) throw new CallError(403, 'You may not add anybody here.');
      // Taken before the lookup, so an unknown address costs a try. Calls refused for lack of
      // rights never get this far.
      if (!tries.take(who.uid!, guesses)) throw new CallError(429, 'These were many addresses. Please try again in an hour.');
      const account = accounts.find(email!);
      if (!account) return { added: false, message: 'User not found' };
      if (peopleIn(its.shared[level!]).includes(account.uid)) {
        tries.giveBack(who.uid!);
        return { added: false, message: 'User already in group' };
      }
      // Anybody can sign up with an address, and wait for what is meant for its owner
      if (account.hasPassword && !account.emailVerified && (await outbox.mailsLeave(account.email)) !== 'never') {
        // The refusal follows whether or not a mail goes out, and the try isn't given back.
        if (tries.take(`confirmation of ${account.uid}`, confirmations)) await accounts.sendVerification(account.uid);
        throw new CallError(409, notConfirmed);
      }
      tries.giveBack(who.uid!);
      // The chosen level may bring further lists with it, as "keeps" brings "sees". Only their
      // names are used; arrayUnion then adds the person without overwriting changes made
      // meanwhile.
      const lists = Object.keys(withMember(its.relator, its.shared, level!, account.uid));
      const changes = lists.map((id): [string[], unknown] => [[id], arrayUnion(account.uid)]);
      // Names no caller, so the guard that forbids longer lists lets it pass.
      await documents.write([{ type: 'update', path: `${implementationsPath(rid!)}/${riid}`, changes }]);
      return { added: true, message: 'Added user' };
    },
  });
}

/**
 * Looks at the fields of both sides, so one that was added or dropped counts as changed too. `id`
 * is left out.
 */
const changedFields = (before: Data, after: Data) =>
  [...new Set([...Object.keys(before), ...Object.keys(after)])].filter(
    (field) => field !== 'id' && compareValues(before[field], after[field]) !== 0,
  );

function need({ isPermissionAvailable }: SharedRights, entry: string | null, letter: PermissionLetter, what: string) {
  if (!isPermissionAvailable(entry, letter)) refuse(`You may not ${verbs[letter]} ${what} here.`);
}

/** Members can remove people from a level, but add them only by email address, through a cloud function. */
function onlyFewer(before: unknown, after: unknown, mayTake: (uid: string) => boolean) {
  const [old, now] = [peopleIn(before), peopleIn(after)];
  // Order doesn't matter, only who is on the list. Clearing the field counts as taking everybody
  // off, so each of them is checked next.
  if (now.some((uid) => !old.includes(uid)) || (after != null && !Array.isArray(after))) refuse('You may not add members here.');
  if (old.some((uid) => !now.includes(uid) && !mayTake(uid))) refuse('You may not remove them here.');
}
