/*
 * Plays sequences against a made-up clock and compares what a person would see and hear with what
 * is expected. The helpers build short intervals, and play feeds looks and presses into the state
 * machine, handing each returned run to the next call. Times are in seconds after a fixed start,
 * so no test waits for real time.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Happening, type Press, type SequenceRun, goOn, highestLimit, resumeRun, startRun } from './sequence-run.ts';
import { type SequenceInterval, newInterval, newSequence } from './sequences.ts';

const start = new Date('2030-01-01T10:00Z').getTime();

/**
 * The sound is named after the length, so "clear,4s" in a result tells that the interval of four
 * seconds has begun.
 */
const timer = (length: number, more: Partial<SequenceInterval> = {}): SequenceInterval => ({
  ...newInterval(''),
  length,
  sound: `${length}s`,
  ...more,
});
const triggered = (more: Partial<SequenceInterval> = {}): SequenceInterval => timer(0, { type: 'triggered', sound: 'wait', ...more });
const alert = (length: number, more: Partial<SequenceInterval> = {}) =>
  timer(length, { displayMessage: 'alert', toastMessage: 'Breathe', ...more });

/**
 * Shortens a happening to a word, so that a whole step can be compared as one joined string.
 */
const told = (happening: Happening) =>
  happening.does === 'sound' ? happening.key : happening.does === 'toggle' ? `${happening.menu} menu` : happening.does;

/** Somebody who starts a sequence, and looks at these seconds after that, or presses something then. */
function play(intervals: SequenceInterval[], looks: (number | [at: number, ...Press[]])[], shown: number | null = 0) {
  let { run, happens } = startRun({ ...newSequence(), intervals }, start, shown)!;
  const seen = [{ at: 0, countdown: run.countdown, index: run.index, happens: happens.map(told) }];
  for (const look of looks) {
    const [at, ...presses] = typeof look === 'number' ? [look] : look;
    // A bare look still needs one call without a press. Several presses at one time get a call
    // each, and each call adds its own entry to seen.
    for (const press of presses.length ? presses : [undefined]) {
      ({ run, happens } = goOn(run, start + at * 1000, press));
      seen.push({ at, countdown: run.countdown, index: run.index, happens: happens.map(told) });
    }
  }
  return { run, seen, last: seen.at(-1)! };
}

const every = (seconds: number) => Array.from({ length: seconds }, (_, i) => i + 1);
/**
 * Seconds from the start to the end of each interval, or false for one that was not completed. A
 * stopped interval stays false too, although the run has an end.
 */
const endsOf = ({ sequence }: SequenceRun) =>
  sequence.intervals.map(({ complete, completeTime }) => complete && (completeTime!.getTime() - start) / 1000);

// The first interval takes its length plus one tick, since 00:00 is shown for a second before it
// is left: 3 ends at 4. Later ones begin with one second more and take two extra ticks, so the
// second ends at 4 + 5 = 9.
test('each second of a run is shown, and the last one of an interval twice', () => {
  const { run, seen } = play([timer(3), timer(3, { countdownToEnd: 2, countdownSound: 'beep', utilityToggleTimes: [1] })], every(9));
  assert.deepEqual(
    seen.map(({ countdown }) => countdown),
    ['00:03', '00:02', '00:01', '00:00', '00:00', '00:03', '00:02', '00:01', '00:00', '00:00'],
  );
  // The beeps come with 2 and 1 seconds remaining before the tick is counted, not with 0.
  assert.deepEqual(
    seen.map(({ happens }) => happens.join()),
    ['3s', '', '', '', 'clear,3s', '', '', 'end menu,beep', 'beep', 'clear,completed'],
  );
  assert.deepEqual(endsOf(run), [4, 9]);
  assert.equal(run.end?.getTime(), start + 9000);
  assert.equal(play([timer(3600)], []).last.countdown, '60:00');
  // Part of a second is rounded up for display: 2.5 less 1 leaves 1.5, shown as 2.
  assert.equal(play([timer(2.5)], [1]).last.countdown, '00:02');
  assert.equal(startRun(newSequence(), start, 0), null, 'there is nothing to start');
});

test('a run goes by the clock, whatever happens meanwhile', () => {
  const waits = triggered({ countdownToEnd: 0 });
  // Within one look, a menu toggled twice cancels out. The end menu is due at 1 and 2 and so is
  // not reported, while the start menu, due once, is.
  const twoSides = { utilityToggleTimes: [1, 2], featureToggleTimes: [1] };
  // The last column holds only what the final call gave, so an empty string may follow earlier
  // happenings. In the pause, ticks up to 100 pass without counting; 101 brings the first interval
  // to zero and 102 ends it. Presses less than 300 ms apart skip one interval, even if a tick
  // falls between them, as with 1.9 and 2.1.
  const cases: [name: string, SequenceInterval[], looks: (number | [number, ...Press[]])[], ends: (number | false)[], index: number, happens: string][] = [
    ['sleep within an interval', [timer(60)], [1, 31], [false], 0, ''],
    ['menus that were opened and closed meanwhile', [timer(60, twoSides)], [30], [false], 0, 'start menu'],
    ['sleep over several', [timer(3), timer(4), timer(60)], [1, 20], [4, 10, false], 2, 'clear,60s'],
    ['sleep over the end', [timer(3), timer(4)], [1, 3600], [4, 10], 1, 'clear,completed'],
    ['sleep into a triggered one', [timer(3), waits, timer(4)], [3600], [4, false, false], 1, 'clear,wait'],
    ['sleep into an alert', [timer(3), alert(5), timer(4)], [3600], [4, false, false], 1, 'clear,5s,alert'],
    ['an alert that is closed after the sleep', [timer(3), alert(5), timer(4)], [3600, [3700, 'resume'], 3706, 3707], [4, 3707, false], 2, 'clear,4s'],
    ['a pause', [timer(3), timer(4)], [[2, 'hold'], 100, [100.5, 'resume'], 101, 102, 103], [102, false], 1, ''],
    ['a question on top of another', [timer(3)], [[1, 'hold', 'hold', 'resume'], 100], [false], 0, ''],
    ['a press while it is held up', [timer(60), timer(4)], [[1, 'hold'], [2, 'next'], 10, [10, 'resume'], 11], [11, false], 1, 'clear,4s'],
    ['a skip', [timer(60), timer(4)], [[1.5, 'next'], 2], [2, false], 1, 'clear,4s'],
    ['two quick presses', [timer(60), timer(50), timer(4)], [[1.5, 'next', 'next'], 2, 3], [2, false, false], 1, ''],
    ['a tap that comes twice, around a tick', [timer(60), timer(50), timer(4)], [[1.9, 'next'], [2.1, 'next'], 3], [2, false, false], 1, ''],
    ['two presses that are meant', [timer(60), timer(50), timer(4)], [[1.5, 'next'], [2.5, 'next'], 3], [2, 3, false], 2, 'clear,4s'],
    ['a triggered one that is done', [waits, timer(4)], [90, [90, 'next'], 91], [91, false], 1, 'clear,4s'],
    ['a stop', [timer(60)], [[1.5, 'stop'], 2], [false], 0, 'clear,stopped'],
    ['a stop while it is held up', [timer(60)], [[1, 'hold'], [1.5, 'stop'], 2], [false], 0, 'clear,stopped'],
    ['whatever comes after the end', [timer(3)], [4, [5, 'next', 'stop', 'resume'], 60], [4], 0, ''],
    ['a clock that is put back', [timer(3)], [1, -3600, -3597], [-3597], 0, 'clear,completed'],
  ]; // prettier-ignore
  for (const [name, intervals, looks, ends, index, happens] of cases) {
    const { run, last } = play(intervals, looks);
    assert.deepEqual([endsOf(run), run.index, last.happens.join()], [ends, index, happens], name);
  }
});

test('a message is shown as often as staff want', () => {
  const hint = (limit: number | null) => timer(9, { sound: null, displayMessage: 'toast', displayMessageOnlyXTimes: limit });
  // Gives the times at which the toast came up, not how many there were. The second interval gives
  // a skip somewhere to go.
  const shownAt = (interval: SequenceInterval, shown: number | null, looks: (number | [number, ...Press[]])[] = []) =>
    play([interval, timer(9, { sound: null })], looks, shown).seen.flatMap(({ at, happens }) => (happens.includes('toast') ? [at] : []));
  // Neither null nor 0 sets a limit. With a limit of 3, two earlier completions still show the
  // message and three no longer do.
  assert.deepEqual([shownAt(hint(null), null), shownAt(hint(0), 99), shownAt(hint(3), 2), shownAt(hint(3), 3)], [[0], [0], [0], []]);
  assert.deepEqual(shownAt(hint(3), null, [1, [2, { shown: 2 }], 3]), [2], 'it waits until that is known');
  // The skip takes effect at second 2 and leaving the interval drops the waiting message, so the
  // number that arrives at 3 finds nothing to show.
  assert.deepEqual(shownAt(hint(3), null, [[1, 'next'], 2, [3, { shown: 2 }]]), [], 'but not beyond its interval');
  assert.equal(highestLimit({ ...newSequence(), intervals: [hint(3), hint(null), hint(8), hint(5)] }), 8);
});

test('a run goes on after the app was closed on it, and does without the night between', () => {
  const toast = { displayMessage: 'toast', toastMessage: 'Ten, slowly' } as const;
  const intervals = [timer(60, toast), alert(60), triggered(toast)];
  // The app is last looked at `closed` seconds after the start and opened again `seconds` later.
  const after = (seconds: number, closed = 10) => {
    const { run } = play(intervals, [closed]);
    const step = resumeRun(run, start + (closed + seconds) * 1000);
    return [step.run.index, step.run.countdown, step.run.holds, step.happens.map(told).join()];
  };
  assert.deepEqual(after(0), [0, '00:50', 0, 'toast']);
  assert.deepEqual(after(30), [0, '00:20', 0, 'toast']);
  // Five minutes away still count, so the first interval ends at 61 and the alert then holds the
  // run. The countdown stays at 00:00, as no second of the new interval has been counted.
  assert.deepEqual(after(300), [1, '00:00', 1, 'clear,60s,alert']);
  // Eight hours are beyond the ten minutes that count, so the run stands where it was at second
  // 10.
  assert.deepEqual(after(8 * 3600), [0, '00:50', 0, 'toast']);
  // The alert opened at 61, before the app was closed at 70. Resuming clears its hold and shows it
  // again, which brings holds back to 1 rather than 2.
  assert.deepEqual(after(30, 70), [1, '00:00', 1, 'alert'], 'an open question holds it up, also while the app is closed');
});
