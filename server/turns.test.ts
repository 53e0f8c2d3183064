/*
 * Checks with real time on one thread that long work of one person doesn't hold up the others, and
 * that work once begun gets finished. The work is a busy loop, as only time that blocks the thread
 * counts towards a turn.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { askerOf, inTurn } from './turns.ts';

const work = (milliseconds: number) => {
  for (const end = performance.now() + milliseconds; performance.now() < end;);
};

test('whoever asks for a lot waits for those who ask for little', async () => {
  const done: string[] = [];
  const ask = (who: string, milliseconds: number) => inTurn(who, () => work(milliseconds)).then(() => done.push(who));
  const much = Array.from({ length: 20 }, () => ask('greedy', 15));
  await Promise.all(['anna', 'ben', 'carla'].map((who) => ask(who, 1)));
  assert.ok(done.filter((who) => who === 'greedy').length <= 3, done.join());
  await Promise.all(much);
  assert.equal(done.length, 23);

  // Whoever goes on with long work gets a small share, but staff with a long list get on
  const others = setInterval(() => void ask('anna', 0), 5);
  // Each piece of 40 ms counts as long work. After about seven, 280 ms are owed, 30 more than
  // allowed at first, which at a share of 0.01 means a rest of some 3000 ms, beyond the end of
  // this test. Staff rest only about 40 ms. Rests hold only while others are active, hence the
  // interval.
  const end = performance.now() + 1500;
  let [attacks, lists] = [0, 0];
  const goOn = async (who: string, count: () => void) => {
    while (performance.now() < end) await inTurn(who, () => work(40)).then(count);
  };
  void goOn('attacker', () => attacks++);
  await goOn(askerOf({ uid: 'sam', roles: ['staff'] }, ''), () => lists++);
  clearInterval(others);
  assert.ok(attacks < lists, `${attacks} pieces of an attacker, ${lists} of staff`);
  await assert.rejects(
    inTurn('anna', () => {
      throw new Error('refused');
    }),
    /refused/,
  );
});

test('who has begun is done before all others have begun', async () => {
  const begun = new Set<string>();
  const asked = Array.from({ length: 60 }, async (_, n) => {
    const who = `person ${n}`;
    // reads what is free, and books it
    for (let step = 0; step < 3; step++) await inTurn(who, () => (begun.add(who), work(1)));
    return begun.size;
  });
  const begunUntilDone = await Promise.race(asked);
  assert.ok(begunUntilDone < 30, `${begunUntilDone} had begun before one was done`);
  await Promise.all(asked);
});
