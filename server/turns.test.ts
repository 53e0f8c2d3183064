import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inTurn } from './turns.ts';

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
  await assert.rejects(
    inTurn('anna', () => {
      throw new Error('refused');
    }),
    /refused/,
  );
});
