import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable } from 'node:stream';

/** What a journey needs of a browser. */
export interface Engine {
  open(address: string): Promise<void>;
  /** Runs a function in the page, and gives what it returns. */
  run<A extends unknown[], R>(work: (...args: A) => R, ...args: A): Promise<Awaited<R>>;
  /** Presses this place as a finger or mouse would, which is what browsers ask for before they open something. */
  press(x: number, y: number): Promise<void>;
  type(text: string): Promise<void>;
  /** A picture of the screen, as PNG. */
  picture(): Promise<Buffer>;
  close(): Promise<void>;
}

/** A program with a folder of its own, which goes with it. */
export async function program(name: string, args: (folder: string) => string[], env: NodeJS.ProcessEnv = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'engine-'));
  const running = spawn(name, args(folder), { env: { ...process.env, HOME: folder, ...env }, stdio: ['ignore', 'ignore', 'pipe'] });
  const failed = new Promise<never>((_, fail) => running.on('error', () => fail(new Error(`${name} isn’t installed here.`))));
  failed.catch(() => undefined);
  return {
    failed,
    /** The first thing it says that looks like this. */
    says: (what: RegExp) => Promise.race([heard(running.stderr, what), failed]),
    async end() {
      await ended(running);
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

function heard(output: Readable, what: RegExp): Promise<string> {
  let text = '';
  return new Promise((done, fail) => {
    output.on('data', (more) => {
      const found = what.exec((text += more));
      if (found) done(found[1] ?? found[0]);
    });
    output.on('end', () => fail(new Error(`It ended without a word of ${what}:\n${text}`)));
  });
}

function ended(running: ChildProcess): Promise<void> {
  return new Promise((done) => {
    if (running.exitCode !== null || !running.pid) return done();
    running.on('exit', () => done());
    running.kill();
  });
}
