/** Loaded before the business: its clock is ahead by as many milliseconds as the file in `CLOCK_AHEAD` says at any moment. */

import { readFileSync } from 'node:fs';

const { Date: Real } = globalThis;
const now = () => Real.now() + Number(readFileSync(process.env.CLOCK_AHEAD, 'utf8'));

globalThis.Date = new Proxy(Real, {
  construct: (target, given, made) => Reflect.construct(target, given.length ? given : [now()], made),
  get: (target, name) => (name === 'now' ? now : Reflect.get(target, name)),
});
