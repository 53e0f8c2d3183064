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
