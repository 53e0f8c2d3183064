/*
 * Starts WebKit's driver on a free port and turns what an engine is asked into HTTP requests to a
 * single session. The driver needs a moment before it listens, so the first request is repeated,
 * and the session id it brings is part of the later paths. The pointer and key actions made here
 * have a form that Firefox's protocol takes too.
 */
import { createServer } from 'node:net';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { type Engine, program } from './engine.ts';

/** The engine of every browser on iPhones, by its WebDriver. */
export async function webkit(): Promise<Engine> {
  const port = await freePort();
  const driver = await program('WebKitWebDriver', () => [`--port=${port}`]);
  const ask = async (method: string, path: string, body?: object) => {
    const answer = await fetch(`http://127.0.0.1:${port}/session${path}`, { method, body: body && JSON.stringify(body) });
    const { value } = await answer.json();
    if (!answer.ok) throw new Error(`${value.error}: ${value.message}`);
    return value;
  };
  const start = async () => {
    for (let tries = 0; ; tries++) {
      try {
        return await ask('POST', '', { capabilities: {} });
      } catch (error) {
        // fetch throws a TypeError while nobody listens, and only that is worth another try, for
        // about five seconds. What the driver itself answers is a plain Error and ends this at
        // once.
        if (tries > 50 || !(error instanceof TypeError)) throw error;
        await pause(100);
      }
    }
  };
  // A driver that isn't installed is reported straight away, not after the last try.
  const { sessionId } = await Promise.race([start(), driver.failed]);
  const at = `/${sessionId}`;
  await ask('POST', `${at}/window/rect`, { width: 400, height: 860 });
  const act = (...actions: object[]) => ask('POST', `${at}/actions`, { actions });
  return {
    open: (url) => ask('POST', `${at}/url`, { url }),
    // WebDriver waits for a promise that the script returns, so the function may be async.
    run: (work, ...args) => ask('POST', `${at}/execute/sync`, { script: `return (${work})(...arguments)`, args }),
    press: (x, y) => act(pressing(x, y)),
    type: (text) => act(typing(text)),
    picture: async () => Buffer.from(await ask('GET', `${at}/screenshot`), 'base64'),
    async close() {
      await ask('DELETE', at);
      await driver.end();
    },
  };
}

export const pressing = (x: number, y: number) => ({
  type: 'pointer',
  id: 'mouse',
  parameters: { pointerType: 'mouse' },
  actions: [
    { type: 'pointerMove', x: Math.round(x), y: Math.round(y), duration: 0 },
    { type: 'pointerDown', button: 0 },
    { type: 'pointerUp', button: 0 },
  ],
});

/**
 * Split by characters, not by UTF-16 units, so an emoji stays one key. "ab" gives a down, a up, b
 * down, b up.
 */
export const typing = (text: string) => ({
  type: 'key',
  id: 'keys',
  actions: [...text].flatMap((value) => ['keyDown', 'keyUp'].map((type) => ({ type, value }))),
});

function freePort(): Promise<number> {
  return new Promise((done) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const { port } = server.address() as AddressInfo;
      // Only once it is closed can the driver have the port.
      server.close(() => done(port));
    });
  });
}
