import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createFiles } from './client.ts';

test('an upload goes on for as long as it makes progress, and is given up a minute after', async (context) => {
  context.mock.timers.enable({ apis: ['setTimeout'] });
  /** A browser's request, whose connection the test holds. */
  class Request {
    static last: Request;
    upload: { onprogress?: (progress: { loaded: number; total: number }) => void } = {};
    onabort?: () => void;
    onload?: () => void;
    status = 504;
    response = null;
    open = () => {};
    setRequestHeader = () => {};
    send = () => void (Request.last = this);
    abort = () => this.onabort?.();
  }
  Object.assign(globalThis, { XMLHttpRequest: Request });
  context.after(() => Reflect.deleteProperty(globalThis, 'XMLHttpRequest'));

  const seen: number[] = [];
  const files = createFiles({ baseUrl: '', token: async () => null });
  let end: Error | undefined;
  const upload = files.upload('film', new Blob(['…']), (part) => seen.push(part)).catch((error: Error) => (end = error));
  // Only `setTimeout` is mocked, so this still runs for real. It lets the awaited token arrive,
  // after which `send` sets `Request.last`.
  await new Promise(setImmediate);
  // Each report comes 1 second before the limit and starts it again, so 177 seconds pass without
  // an abort.
  for (const loaded of [1, 2, 3]) {
    context.mock.timers.tick(59_000);
    Request.last.upload.onprogress!({ loaded, total: 4 });
  }
  context.mock.timers.tick(59_000);
  await new Promise(setImmediate);
  assert.deepEqual([seen, end], [[0.25, 0.5, 0.75], undefined]);
  // 59,000 + 1,000 makes the full 60,000 since the last progress.
  context.mock.timers.tick(1000);
  await upload;
  assert.match(end!.message, /too slow/);

  // What the service worker answers in place of the backend
  const unheard = files.upload('film', new Blob(['…'])).catch((error: Error) => error.message);
  await new Promise(setImmediate);
  Request.last.onload!();
  assert.equal(await unheard, 'There is no connection.');
});
