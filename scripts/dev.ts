/** The backend and the app, each starting afresh when its files change. One Ctrl-C ends both. */
import { spawn } from 'node:child_process';
import { join } from 'node:path';

const root = join(import.meta.dirname, '..');
const port = process.env['PORT'] || '4600';
const appPort = process.env['APP_PORT'] || '4200';
const run = (args: string[], settings: NodeJS.ProcessEnv) =>
  spawn(process.execPath, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...settings } });

const parts = [
  // It doesn't build the app itself when it is told where one is.
  run(['--watch', '--watch-preserve-output', 'server/start.ts'], {
    PORT: port,
    APP_DIR: 'dist/app',
    DEV_URL: `http://localhost:${appPort}`,
  }),
  run(['node_modules/@angular/cli/bin/ng.js', 'serve'], { PORT: appPort, BACKEND: `http://localhost:${port}` }),
];
const end = () => parts.forEach((part) => part.kill());
for (const part of parts) part.on('exit', end);
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, end);
