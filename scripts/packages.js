/** Looks whether `npm install` has come to its end. In plain JavaScript, for whatever Node is there until then. */
import { existsSync, readFileSync } from 'node:fs';

const { dependencies, devDependencies } = JSON.parse(readFileSync('package.json', 'utf8'));
const needed = ['.bin/node', ...Object.keys({ ...dependencies, ...devDependencies }).map((name) => `${name}/package.json`)];
if (!needed.every((file) => existsSync(`node_modules/${file}`))) {
  console.error('Packages are missing. Run `npm install` here first. Where that is "Killed", README.md says how to give it more memory.');
  process.exitCode = 1;
}
