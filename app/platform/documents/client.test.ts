import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createDatabase } from './client.ts';

const second = 1000;

/** A line that can die without a word: nothing arrives any more, and nobody is told. */
class Line {
  static readonly OPEN = 1;
  static opened: Line[] = [];
  /** How long an answer takes; infinite while the network is gone. */
  static delay = 10;
  readyState = 0;
  bufferedAmount = 0;
  dead = false;
  pings = 0;
  onopen?: () => void;
  onmessage?: (event: { data: string }) => void;

  constructor() {
    Line.opened.push(this);
    this.after(() => {
      this.readyState = Line.OPEN;
      this.onopen?.();
    });
  }

  send(text: string) {
    if (!text.includes('"ping"')) return;
    this.pings++;
    this.after(() => this.onmessage?.({ data: '{"pong":true}' }));
  }

  close() {
    this.readyState = 3;
  }

  private after(run: () => void) {
    if (Line.delay < Infinity) setTimeout(() => !this.dead && run(), Line.delay);
  }
}

test('an app that stays open finds out soon that its line is dead, however often that has happened', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout', 'setInterval', 'Date'] });
  t.mock.property(globalThis, 'WebSocket', Line as never);
  const pass = async (seconds: number) => {
    for (let i = 0; i < seconds * 4; i++) {
      t.mock.timers.tick(second / 4);
      await Promise.resolve();
      await Promise.resolve();
    }
  };
  /** In seconds, from the death of the line until the next one is there. */
  const untilNoticed = async () => {
    const { length } = Line.opened;
    Line.opened.at(-1)!.dead = true;
    for (let waited = 0; ; waited++, await pass(1)) if (Line.opened.length > length) return waited;
  };
  const sleep = () => t.mock.timers.setTime(Date.now() + 3600 * second);

  const connection = createDatabase({ url: 'http://here' });
  await pass(5);
  const usual = await untilNoticed();
  assert.ok(usual <= 35, `noticed after ${usual} s`);
  await pass(60);

  for (let night = 0; night < 6; night++) {
    sleep();
    const waited = await untilNoticed();
    assert.ok(waited <= 8, `after a night: noticed after ${waited} s`);
    await pass(40);
  }
  assert.ok((await untilNoticed()) <= 35);

  // A slow line is given more time, so that it isn't cut again and again
  Line.delay = 20 * second;
  await pass(600);
  const { length } = Line.opened;
  await pass(600);
  assert.equal(Line.opened.length, length, 'the slow line holds');
  Line.delay = 10;
  await pass(900);
  assert.equal(Line.opened.length, length);
  assert.ok((await untilNoticed()) <= 35, 'it is quick again');
  connection.close();
});
