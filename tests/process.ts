import './connecting.ts';
import { spawn } from 'node:child_process';
import { join } from 'node:path';

/** The business as `npm start` runs it, in a process of its own. `APP_DIR` names an app that somebody else has built. */
export function startProcess(settings: NodeJS.ProcessEnv & { APP_DIR: string }, ...more: string[]) {
  const env = { PATH: process.env['PATH'], PORT: '0', ...settings };
  const child = spawn(process.execPath, [...more, join(import.meta.dirname, '../server/start.ts')], { env });
  let text = '';
  const ended = new Promise<number | string | null>((resolve) => child.on('exit', (code, signal) => resolve(signal ?? code)));
  const open = new Promise<string>((resolve, reject) => {
    const read = (part: Buffer) => {
      text += part;
      const url = /is open at (\S+)/.exec(text)?.[1];
      if (url) resolve(url);
    };
    child.stdout.on('data', read);
    child.stderr.on('data', read);
    void ended.then(() => reject(new Error(text)));
  });
  open.catch(() => {});
  return { open, ended, kill: (signal: NodeJS.Signals) => child.kill(signal), text: () => text };
}
