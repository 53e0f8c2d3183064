/*
 * Checks how a run logged by hand is timed and how finished runs add up by note. Runs start at one
 * fixed noon, so the minutes given decide the expected times and shares.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newNote } from './notes.ts';
import { completionFigures, exactMinutes, newCompletion, noted, retimed, wholeMinutes } from './sequence-completions.ts';
import { newInterval, newSequence } from './sequences.ts';

const noon = new Date('2030-01-01T12:00Z');
const after = (minutes: number) => new Date(noon.getTime() + minutes * 60_000);
/**
 * The note fields are spread last, as newCompletion has already set them to null.
 */
const run = (minutes: number, note?: string) => ({
  ...newCompletion('', { ...newSequence(), id: 'run' }, noon, after(minutes)),
  ...noted(note ? newNote({ id: note, title: `Note ${note}` }) : null),
});

test('a run that is logged by hand spreads its intervals over its time', () => {
  const sequence = { ...newSequence(), id: 'run', intervals: ['a', 'b', 'c'].map(newInterval) };
  const timesOf = (minutes: number) => {
    const { end, sequence: its } = retimed(newCompletion('', sequence, noon, noon), noon, minutes);
    return [...its.intervals.map(({ completeTime }) => completeTime), end];
  };
  assert.deepEqual(timesOf(60), [after(20), after(40), after(60), after(60)]);
  assert.deepEqual(timesOf(0), [noon, noon, noon, noon]);
  // Halves round up: 0.5 counts as 1 and 1.5 as 2, while 89 seconds stay at 1.
  assert.deepEqual([0.5, 89 / 60, 1.5].map((minutes) => wholeMinutes(run(minutes))), [1, 1, 2]); // prettier-ignore
  assert.equal(exactMinutes(run(12.5)), 12.5);
});

test('figures tell how much of the time belongs to which note', () => {
  const { total, notes, noNote, end } = completionFigures([run(10, 'a'), run(30), run(20, 'a')]);
  assert.deepEqual([total, end], [{ number: 3, length: 60 }, after(30)]);
  assert.deepEqual(notes, [{ id: 'a', title: 'Note a', number: 2, length: 30, numberShare: '67%', lengthShare: '50%' }]);
  assert.deepEqual(noNote, { number: 1, length: 30, numberShare: '33%', lengthShare: '50%' });
  // Six seconds round to 0 whole minutes, so there is no total length to divide by. The count of
  // runs is 1, which makes 0 of 1 a normal 0%.
  const short = completionFigures([run(0.1, 'a')]);
  assert.deepEqual([short.notes[0]!.lengthShare, short.noNote.numberShare], ['%', '0%'], 'no share of nothing');
});
