/*
 * Answers searches in a worker thread, over read-only connections of its own. Each question waits
 * in its asker's list, and a loop takes the first one of up to 16 askers a step further per round.
 * A search is a generator that pauses between steps, so long ones take turns with short ones. Its
 * result or error goes back under the number the question came with.
 */
import { DatabaseSync } from 'node:sqlite';
import { parentPort, workerData } from 'node:worker_threads';
import { DocumentError, type QuerySpec } from '#domain/documents';
import type { DatabaseName } from '#domain/messages';
import { splitPath } from '#domain/paths';
import { encode } from '#domain/values';
import { businessRows, makerRows, secretFields } from './access.ts';
import { Gate } from './gate.ts';
import { Reader, tables } from './reader.ts';
import type { Finding, Order, Question, Told } from './searcher.ts';
import { recordList } from './stored.ts';

/** So many people are answered at the same time; the others wait until one of them has their answer. */
const atOnce = 16;

interface Task {
  n: number;
  question: Question;
  run: Generator<void, Finding> | null;
}

/** Everybody has the same share of this thread's time, however much they ask. */
const askers = new Map<string, Task[]>();
let working = false;
const whoAsks = ({ caller }: Question) => caller?.uid ?? '';

parentPort?.on('message', ({ n, question }: Order) => {
  if (!question) return stop(n);
  const who = whoAsks(question);
  const others = askers.get(who);
  if (others) others.push({ n, question, run: null });
  else askers.set(who, [{ n, question, run: null }]);
  if (!working) void work();
});

async function work() {
  working = true;
  while (askers.size > 0) {
    // Works on a copy, since finished askers are taken out and put back at the end of the map.
    // With 17 askers, the last moves up as soon as one of the first 16 has an answer.
    for (const [who, tasks] of [...askers].slice(0, atOnce)) {
      const [task] = tasks;
      if (!task || !step(task)) continue;
      tasks.shift();
      askers.delete(who);
      if (tasks.length > 0) askers.set(who, tasks);
    }
    // Lets waiting messages in between two rounds. Without it, new questions and stops would be
    // heard only after all work is done.
    await new Promise(setImmediate);
  }
  working = false;
}

function stop(n: number) {
  for (const [who, tasks] of askers) {
    const index = tasks.findIndex((task) => task.n === n);
    if (index < 0) continue;
    // Ending a begun search runs its `finally`, which gives back the connection. One that hasn't
    // begun holds none.
    tasks.splice(index, 1)[0]?.run?.return(undefined as never);
    if (tasks.length === 0) askers.delete(who);
  }
}

/** True when it is done. */
function step(task: Task): boolean {
  const tell = (told: Told, parts: ArrayBuffer[] = []) => parentPort?.postMessage(told, parts);
  const { n } = task;
  try {
    // Begun only when its turn comes, so waiting questions hold no connection or transaction.
    task.run ??= answer(task.question);
    const { done, value } = task.run.next();
    if (!done) return false;
    tell({ n, finding: value }, [value.message.buffer, value.paths.buffer] as ArrayBuffer[]);
  } catch (error) {
    if (!(error instanceof DocumentError)) console.error('A search failed:', error);
    const { code, message } =
      error instanceof DocumentError ? error : { code: 'failed' as const, message: 'Something went wrong on our side. Please try again.' };
    tell({ n, error: { code, message } });
  }
  return true;
}

/**
 * A connection can have only one transaction open, so each search under way needs a desk to
 * itself.
 */
interface Desk {
  db: DatabaseSync;
  readers: Record<DatabaseName, Reader>;
}

const free: Desk[] = [];

/** Never part of a larger buffer, so that they can be handed over instead of copied. */
const bytes = (text: string) => Buffer.from(new TextEncoder().encode(text).buffer);

function newDesk(): Desk {
  const db = new DatabaseSync(workerData as string, { readOnly: true });
  return { db, readers: { business: new Reader(db, tables.business), maker: new Reader(db, tables.maker) } };
}

function* answer({ db: name, caller, what, head }: Question): Generator<void, Finding> {
  const desk = free.pop() ?? newDesk();
  const reader = desk.readers[name];
  // Everything is seen as it is at this moment.
  desk.db.exec('BEGIN');
  try {
    // The gate reads through the same connection, so rights are judged by the same state of the
    // data as the records.
    const gate = name === 'business' ? new Gate(businessRows, secretFields, reader) : new Gate(makerRows, {}, reader);
    const view = gate.view(caller, what);
    const spec = view.what as QuerySpec;
    const { records, looked } = yield* reader.search(spec, reader.indexFor(spec), view.allows);
    // With a limit of 5 and 5 found, this is the fifth, or the first when counted from the end.
    // Without a limit there is none.
    const edge = records.length === spec.limit ? records.at(spec.fromEnd ? 0 : -1) : undefined;
    return {
      message: bytes(`${head}${recordList(records, view)}}`),
      count: records.length,
      looked,
      edge: edge ? { ...splitPath(edge.path), version: edge.version, data: edge.text } : null,
      paths: bytes(records.map(({ path }) => encode(path)).join('\n')),
    };
  } finally {
    desk.db.exec('COMMIT');
    free.push(desk);
  }
}
