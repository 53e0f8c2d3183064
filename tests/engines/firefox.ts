/*
 * Starts Firefox with a profile of its own and steers it through one WebSocket. Each command
 * carries a number, and the answer with that number settles it, so several can be under way at
 * once. The session has to be opened before anything else; then the first tab is looked up, and
 * pages, scripts and input go to that one.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { WebSocket } from 'ws';
import type { Data } from '#domain/documents';
import { type Engine, program } from './engine.ts';
import { pressing, typing } from './webkit.ts';

/** Firefox, by its own WebDriver BiDi, with these of its `about:config`. */
export async function firefox(settings: Record<string, boolean | number> = {}): Promise<Engine> {
  const args = (profile: string) => {
    // Written before the program starts, because Firefox reads this file only then. Without its
    // brackets, the JSON of a pair is just what the call takes: ["a.b",true] becomes
    // user_pref("a.b",true);
    writeFileSync(
      join(profile, 'user.js'),
      Object.entries(settings)
        .map((setting) => `user_pref(${JSON.stringify(setting).slice(1, -1)});`)
        .join('\n'),
    );
    return ['--headless', '--no-remote', '--profile', profile, '--remote-debugging-port=0', 'about:blank'];
  };
  const browser = await program('firefox-esr', args);
  // Port 0 lets the system choose, so the address is known only from what Firefox says.
  const socket = new WebSocket(`${await browser.says(/BiDi listening on (\S+)/)}/session`);
  await new Promise((done, fail) => socket.on('open', done).on('error', fail));
  const waiting = new Map<number, (answer: Data) => void>();
  socket.on('message', (text) => {
    const answer = JSON.parse(String(text));
    // Events have no id that anybody waits for, and are passed over.
    waiting.get(answer.id)?.(answer);
  });
  let asked = 0;
  const ask = async (method: string, params: object) => {
    const id = ++asked;
    const answer = await new Promise<Data>((done) => {
      // Before it is sent, so that no answer can come too early.
      waiting.set(id, done);
      socket.send(JSON.stringify({ id, method, params }));
    });
    waiting.delete(id);
    if (answer['type'] === 'error') throw new Error(`${answer['error']}: ${answer['message']}`);
    return answer['result'];
  };
  await ask('session.new', { capabilities: {} });
  const { contexts } = await ask('browsingContext.getTree', {});
  const context = contexts[0].context;
  await ask('browsingContext.setViewport', { context, viewport: { width: 400, height: 780 } });
  const act = (...actions: object[]) => ask('input.performActions', { context, actions });
  return {
    async open(url) {
      // What has opened above it would keep this page waiting
      const { contexts: tabs } = await ask('browsingContext.getTree', {});
      for (const tab of tabs) if (tab.context !== context) await ask('browsingContext.close', { context: tab.context });
      await ask('browsingContext.navigate', { context, url, wait: 'complete' });
    },
    async run(work, ...args) {
      // As text, since the answer would come in a language of its own
      const expression = `(async () => JSON.stringify(await (${work})(...${JSON.stringify(args)})))()`;
      const answer = await ask('script.evaluate', { expression, target: { context }, awaitPromise: true });
      // An error thrown in the page is still a successful answer to the command, so `ask` doesn't
      // throw for it.
      if (answer['type'] === 'exception') throw new Error(answer.exceptionDetails.text);
      // JSON has no text for undefined, so a function that returns nothing leaves no value to
      // parse.
      return answer.result.value === undefined ? undefined : JSON.parse(answer.result.value);
    },
    press: (x, y) => act(pressing(x, y)),
    type: (text) => act(typing(text)),
    picture: async () => Buffer.from((await ask('browsingContext.captureScreenshot', { context })).data, 'base64'),
    async close() {
      socket.close();
      await browser.end();
    },
  };
}
