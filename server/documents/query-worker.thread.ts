/** The worker thread of `query-worker.ts`: runs slow queries in turns, and checkpoints the write-ahead log. */

import { DatabaseSync } from 'node:sqlite';
import { parentPort, workerData } from 'node:worker_threads';
import { DocumentError, type QuerySpec } from '#domain/documents';
import type { DatabaseName } from '#domain/socket-protocol';
import { splitPath } from '#domain/paths';
import { isStaff } from '#domain/roles';
import { encode } from '#domain/encoding';
import { toLog } from '../disk-errors.ts';
import { partOfMemory } from '../memory.ts';
import { businessRows, makerRows, secretFields } from './access.ts';
import { AccessCheck, type View } from './access-check.ts';
import { findFileNames } from './file-names.ts';
import { largestAnswer, Reader, type Room, tables } from './reader.ts';
import type { Answer, Finding, Order, Question, Search, Told } from './query-worker.ts';
import { recordBytes, toBytes } from './stored.ts';
import { Sweep } from './sweep.ts';

/** How many people's queries run at the same time. */
const atOnce = 16;

/** How many characters all of them together may have found. Beyond that, the large ones go on one after the other. */
const mostFound = partOfMemory(1 / 32, 256 * 1024 * 1024);
/** What is small goes on in any case. */
const small = mostFound / atOnce;
let allFound = 0;

interface Task {
  n: number;
  question: Question;
  run: Generator<void, Answer> | null;
  /** In characters. */
  found: number;
}

/** Queries by person: everybody gets the same share of this thread, however much they ask. */
const askers = new Map<string, Task[]>();
let working = false;
/** When the write-ahead log has more pages than this, new queries wait until it has been checkpointed. Otherwise it could fill the disk. */
const longestLog = 10_000;
let logIsLong = false;
const whoAsks = (question: Question) => ('place' in question ? 'indexes' : question.who);

const isReading = () => [...askers.values()].some(([task]) => task?.run);

parentPort?.on('message', (order: Order) => {
  if ('logIsFinished' in order) return void (logIsLong = isFinishing = false);
  const { n, question } = order;
  if (!question) return stop(n);
  const who = whoAsks(question);
  const task: Task = { n, question, run: null, found: 0 };
  const others = askers.get(who);
  if (others) others.push(task);
  else askers.set(who, [task]);
  if (!working) void work();
});

async function work() {
  working = true;
  while (askers.size > 0) {
    const turns = [...askers].slice(0, atOnce);
    const firstLarge = turns.find(([, [task]]) => task && task.found > small)?.[1][0];
    for (const [who, tasks] of turns) {
      const [task] = tasks;
      if (!task || (logIsLong && !task.run)) continue;
      if (allFound > mostFound && task.found > small && task !== firstLarge) continue;
      if (!step(task)) continue;
      holds(task, 0);
      tasks.shift();
      askers.delete(who);
      if (tasks.length > 0) askers.set(who, tasks);
    }
    await new Promise((resolve) => (logIsLong && !isReading() ? setTimeout(resolve, 20) : setImmediate(resolve)));
  }
  working = false;
}

function holds(task: Task, found: number) {
  allFound += found - task.found;
  task.found = found;
}

function stop(n: number) {
  for (const [who, tasks] of askers) {
    const index = tasks.findIndex((task) => task.n === n);
    if (index < 0) continue;
    const [task] = tasks.splice(index, 1);
    task!.run?.return(undefined as never);
    holds(task!, 0);
    if (tasks.length === 0) askers.delete(who);
  }
}

/** Runs one time slice. True when the query is finished. */
function step(task: Task): boolean {
  const { n } = task;
  try {
    task.run ??= answer(task);
    const { done, value } = task.run.next();
    if (!done) return false;
    const parts = Object.values(value).filter((part) => part instanceof Uint8Array);
    parentPort?.postMessage(
      { n, found: value } satisfies Told,
      parts.map(({ buffer }) => buffer as ArrayBuffer),
    );
  } catch (error) {
    if (!(error instanceof DocumentError)) console.error('A search failed:', toLog(error));
    const { code, message } =
      error instanceof DocumentError ? error : { code: 'failed' as const, message: 'Something went wrong on our side. Please try again.' };
    parentPort?.postMessage({ n, error: { code, message } } satisfies Told);
  }
  return true;
}

interface Desk {
  db: DatabaseSync;
  readers: Record<DatabaseName, Reader>;
}

const free: Desk[] = [];

/**
 * SQLite writes to a log first (WAL). This thread copies it into the database, as that can take a while. The log can only start again
 * from its beginning when all of it is copied and nobody reads it, so the main thread copies the last part.
 */
const writer = new DatabaseSync(workerData as string);
const copy = writer.prepare('PRAGMA wal_checkpoint(PASSIVE)');
let finished = 0;
let isFinishing = false;

let hasFailed = false;

/** Null when the disk is full: all stays in the log, where searches find it, until there is room again. */
function copyMore() {
  try {
    const state = copy.get() as Record<'busy' | 'log' | 'checkpointed', number>;
    hasFailed = false;
    return state;
  } catch (error) {
    if (!hasFailed) console.error("The database can't take in its log:", (error as Error).message);
    hasFailed = true;
    return null;
  }
}

function copyLog() {
  if (isFinishing) return;
  const state = copyMore();
  // Nobody waits for room on the disk
  if (!state) return void (logIsLong = false);
  if (state.busy) return;
  const { log, checkpointed: copied } = state;
  logIsLong = log > longestLog && log !== finished;
  if (!logIsLong || isReading()) return;
  isFinishing = log - copied < longestLog / 20;
  if (!isFinishing) return void setImmediate(copyLog);
  finished = log;
  parentPort?.postMessage({ logIsLong } satisfies Told);
}
setInterval(copyLog, 500);

function newDesk(): Desk {
  const db = new DatabaseSync(workerData as string, { readOnly: true });
  const readerOf = (table: string) => new Reader(db, table, new Sweep(db, table));
  return { db, readers: { business: readerOf(tables.business), maker: readerOf(tables.maker) } };
}

function* answer(task: Task): Generator<void, Answer> {
  const { question } = task;
  const desk = free.pop() ?? newDesk();
  // A read transaction: a snapshot of this moment.
  desk.db.exec('BEGIN');
  try {
    if ('files' in question) return yield* findFileNames(desk.db, question.files);
    const reader = desk.readers[question.db];
    return 'place' in question
      ? yield* reader.entries(question.place, question.fields, question.from)
      : yield* search(question, reader, roomFor(task));
  } finally {
    desk.db.exec('COMMIT');
    free.push(desk);
  }
}

function roomFor(task: Task): Room {
  const { caller, what } = task.question as Search;
  return {
    // Staff's lists are read in parts, of whatever members have stored
    most: what.limit !== undefined && isStaff(caller?.roles ?? []) ? Infinity : largestAnswer,
    isTight(found) {
      holds(task, found);
      return allFound > mostFound && found > small;
    },
  };
}

function* search({ db, caller, groups, what, head }: Search, reader: Reader, room: Room): Generator<void, Finding> {
  // Whoever follows this came with these groups, even if one of them has left one since
  const documents = { read: (path: string) => reader.read(path), query: () => (groups ?? []).map((id) => ({ id })) };
  const access = db === 'business' ? new AccessCheck(businessRows, secretFields, documents) : new AccessCheck(makerRows, {}, documents);
  const view: Pick<View, 'what' | 'allows' | 'show'> = head === null ? { what } : access.view(caller, what);
  const spec = view.what as QuerySpec;
  const { records, looked } = yield* reader.search(spec, reader.indexFor(spec), view.allows, head === null, room);
  const edge = records.length === spec.limit ? records.at(spec.fromEnd ? 0 : -1) : undefined;
  return {
    message: head === null ? toBytes('') : recordBytes(head, records, view, '}'),
    count: records.length,
    looked,
    edge: edge ? { ...splitPath(edge.path), version: edge.version, data: edge.text } : null,
    paths: toBytes(records.map(({ path }) => encode(path)).join('\n')),
  };
}
