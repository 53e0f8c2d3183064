/** The state machine of a running sequence (workout timer). */

import { type SequenceInterval, type SequenceRecord, newInterval } from './sequences.ts';

/** A sequence that somebody goes through. It is never changed: each step gives the next one. */
export interface SequenceRun {
  /** As it was at the start. Its intervals get to know when they ended. */
  readonly sequence: SequenceRecord;
  readonly start: Date;
  /** The place of the current interval. */
  readonly index: number;
  /** In seconds; below zero while a triggered interval waits. */
  readonly remaining: number;
  /** The time left, as people read it: "mm:ss". */
  readonly countdown: string;
  /** The time of the last tick. Later ones are still to be counted, however late somebody looks. */
  readonly ticked: number;
  /** How many questions are open that hold it up. */
  readonly holds: number;
  readonly next: boolean;
  readonly stop: boolean;
  readonly pressed: number;
  /** How often this person has completed the sequence before; null until that is known. */
  readonly shown: number | null;
  /** The message of this interval can't be shown before that is known. */
  readonly messageWaits: boolean;
  readonly end: Date | null;
}

export type Press = 'next' | 'stop' | 'hold' | 'resume' | { shown: number };

export type Happening =
  | { does: 'sound'; key: string }
  | { does: 'vibrate'; time: number }
  | { does: 'open'; route: string }
  | { does: 'toggle'; menu: 'start' | 'end' }
  /** An alert holds the run up until it is closed. */
  | { does: 'toast' | 'alert'; interval: SequenceInterval }
  | { does: 'clear' | 'stopped' | 'completed' };

export interface Step {
  run: SequenceRun;
  happens: Happening[];
}

const second = 1000;
/** Whoever taps twice, in a hurry, means one interval. */
const doubleTap = 300;
/** How long somebody may be away from the app while a run counts on, in milliseconds. */
const counted = 10 * 60 * second;

function asCountdown(seconds: number): string {
  const left = Math.max(0, Math.ceil(seconds));
  return [Math.floor(left / 60), left % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

/** A sequence without intervals has nothing to begin with. */
export function startRun(of: SequenceRecord, now: number, shown: number | null): Step | null {
  // What was brought in from elsewhere may lack fields
  const intervals = of.intervals.map((interval) => ({ ...newInterval(interval.id), ...interval, complete: false, completeTime: null }));
  const [first] = intervals;
  if (!first) return null;
  const run: SequenceRun = {
    sequence: { ...of, intervals },
    start: new Date(now),
    index: 0,
    remaining: first.length,
    countdown: asCountdown(first.length),
    ticked: now,
    holds: 0,
    next: false,
    stop: false,
    pressed: 0,
    shown,
    messageWaits: false,
    end: null,
  };
  return begin(run);
}

/** How often a person has to be known to have completed it, to tell which messages they still get; 0 when that doesn't matter. */
export const highestLimit = ({ intervals }: SequenceRecord) =>
  Math.max(0, ...intervals.map(({ displayMessageOnlyXTimes }) => displayMessageOnlyXTimes ?? 0));

/**
 * Counts every second until `now`, then takes in what was pressed. After a phone has slept there are many: intervals have
 * ended at their times, and what happens is what the current one begins with.
 */
export function goOn(was: SequenceRun, now: number, press?: Press): Step {
  // A clock that was put back must not stop the time
  let run = now < was.ticked ? { ...was, ticked: now } : was;
  const toggled = new Set<'start' | 'end'>();
  let counted: Happening[] = [];
  let begun: Happening[] = [];
  while (!run.end && run.ticked + second <= now) {
    run = { ...run, ticked: run.ticked + second };
    if (run.stop) {
      run = { ...run, end: new Date(run.ticked) };
      begun = [{ does: 'clear' }, { does: 'stopped' }];
    } else if (!run.holds) {
      for (const menu of togglesAt(run)) if (!toggled.delete(menu)) toggled.add(menu);
      counted = countdownAt(run);
      const step = count(run);
      run = step.run;
      if (step.happens.length) begun = step.happens;
    }
  }
  const toggles = [...toggled].map((menu): Happening => ({ does: 'toggle', menu }));
  const pressed = press && !run.end ? take(run, now, press) : { run, happens: [] };
  return { run: pressed.run, happens: [...toggles, ...counted, ...begun, ...pressed.happens] };
}

/**
 * Takes a run up again that the app was closed on. A short time away counts, as on a phone that sleeps; after a longer one people go on
 * where they were. Questions have gone from the screen, so the message of the interval comes again.
 */
export function resumeRun(was: SequenceRun, now: number): Step {
  const stoodStill = was.holds > 0 || now - was.ticked > counted;
  const ticked = stoodStill ? now : was.ticked;
  const { run, happens } = goOn({ ...was, holds: 0, ticked }, now);
  const isToldAgain = run.end || run.messageWaits || happens.some(({ does }) => does === 'toast' || does === 'alert');
  if (isToldAgain) return { run, happens };
  const told = message(run);
  return { run: told.run, happens: [...happens, ...told.happens] };
}

function take(run: SequenceRun, now: number, press: Press): Step {
  const taken = (change: Partial<SequenceRun>): Step => ({ run: { ...run, ...change }, happens: [] });
  if (press === 'next') return taken({ next: run.next || Math.abs(now - run.pressed) >= doubleTap, pressed: now });
  if (press === 'stop') return taken({ stop: true });
  if (press === 'hold') return taken({ holds: run.holds + 1 });
  if (press === 'resume') return taken({ holds: Math.max(0, run.holds - 1) });
  const known = { ...run, shown: press.shown, messageWaits: false };
  return run.messageWaits ? message(known) : { run: known, happens: [] };
}

const current = ({ sequence, index }: SequenceRun) => sequence.intervals[index]!;

function togglesAt(run: SequenceRun): ('start' | 'end')[] {
  const { length, utilityToggleTimes, featureToggleTimes } = current(run);
  const elapsed = length - run.remaining;
  return [
    ...(utilityToggleTimes.includes(elapsed) ? (['end'] as const) : []),
    ...(featureToggleTimes.includes(elapsed) ? (['start'] as const) : []),
  ];
}

function countdownAt(run: SequenceRun): Happening[] {
  const { countdownToEnd, countdownSound, countdownVibration } = current(run);
  return run.remaining !== 0 && run.remaining <= countdownToEnd ? signals(countdownSound, countdownVibration) : [];
}

const signals = (sound: string | null, vibration: boolean): Happening[] => [
  ...(sound ? [{ does: 'sound', key: sound } as const] : []),
  ...(vibration ? [{ does: 'vibrate', time: 500 } as const] : []),
];

/** One second of the current interval. */
function count(run: SequenceRun): Step {
  const { type } = current(run);
  const isTimer = type === 'timer';
  if (isTimer && (run.next || run.remaining <= 0)) return leave(run);
  const remaining = run.remaining - 1;
  if (type === 'triggered') return run.next ? leave(run) : { run: { ...run, remaining }, happens: [] };
  return { run: { ...run, remaining, countdown: asCountdown(remaining) }, happens: [] };
}

function leave(run: SequenceRun): Step {
  const ended = new Date(run.ticked);
  const intervals = run.sequence.intervals.with(run.index, { ...current(run), complete: true, completeTime: ended });
  const left = { ...run, sequence: { ...run.sequence, intervals }, next: false, messageWaits: false };
  const following = intervals[run.index + 1];
  if (!following) return { run: { ...left, end: ended }, happens: [{ does: 'clear' }, { does: 'completed' }] };
  // One more, as the next second shows all of it
  const step = begin({ ...left, index: run.index + 1, remaining: following.length + 1 });
  return { ...step, happens: [{ does: 'clear' }, ...step.happens] };
}

function begin(run: SequenceRun): Step {
  const { sound, vibration, onStartRoute } = current(run);
  const told = message(run);
  const opens: Happening[] = onStartRoute ? [{ does: 'open', route: onStartRoute }] : [];
  return { run: told.run, happens: [...signals(sound, vibration), ...opens, ...told.happens] };
}

function message(run: SequenceRun): Step {
  const interval = current(run);
  const { displayMessage, displayMessageOnlyXTimes: limit } = interval;
  if (displayMessage !== 'toast' && displayMessage !== 'alert') return { run, happens: [] };
  if (limit && run.shown === null) return { run: { ...run, messageWaits: true }, happens: [] };
  if (limit && run.shown! >= limit) return { run, happens: [] };
  return { run: { ...run, holds: run.holds + (displayMessage === 'alert' ? 1 : 0) }, happens: [{ does: displayMessage, interval }] };
}
