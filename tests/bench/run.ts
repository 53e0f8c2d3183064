/** Prints what the app and its backend can do on this machine. The figures are there to be compared; none of them fails. */
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';

const others = ['run.ts', 'figure.ts', 'list.ts', 'slow-phone.ts'];
// One after the other, so that none is slowed down by another.
for (const file of readdirSync(import.meta.dirname).filter((name) => name.endsWith('.ts') && !others.includes(name))) {
  spawnSync(process.execPath, [join(import.meta.dirname, file)], { stdio: 'inherit' });
}
