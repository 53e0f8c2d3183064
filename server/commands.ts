import { randomBytes, timingSafeEqual } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Data } from '#domain/documents';
import { type Business, CallError } from './business.ts';

/** A file in the data folder with the address and secret for commands. Whoever can read the folder may give them. */
export const commandFile = 'answer.json';

/** What the running app does for a command beside it, as `npm run answer`. The scripts say it with `tellApp`. */
export interface Commands {
  add(name: string, run: (body: Data) => unknown): void;
}

export function createCommands({ functions, http, settings }: Pick<Business, 'functions' | 'http' | 'settings'>): Commands {
  // Without a folder, nobody can prove that they may
  if (!settings.dataDir) return { add() {} };
  const file = join(settings.dataDir, commandFile);
  const key = randomBytes(32).toString('hex');
  http.addHook('onListen', async () => {
    const { address, family, port } = http.server.address() as AddressInfo;
    // With HOST, it may answer at that address alone
    const host = ['::', '0.0.0.0'].includes(address) ? 'localhost' : family === 'IPv6' ? `[${address}]` : address;
    // An older one may be open to others
    rmSync(file, { force: true });
    writeFileSync(file, JSON.stringify({ url: `http://${host}:${port}/functions/app/answer`, key }), { mode: 0o600 });
  });
  http.addHook('onClose', async () => rmSync(file, { force: true }));
  return {
    add: (name, run) =>
      functions.add({
        path: `app/${name}`,
        who: 'anyone',
        run({ body }) {
          const given = Buffer.from(String(body['key']));
          if (given.length !== key.length || !timingSafeEqual(given, Buffer.from(key)))
            throw new CallError(403, 'Only who runs this app may do this.');
          return run(body);
        },
      }),
  };
}
