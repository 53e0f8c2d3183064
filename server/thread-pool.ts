/** Makes room for as many background threads as there are cores. Imported before everything that uses one: their number is read only once. */

import { availableParallelism } from 'node:os';

process.env['UV_THREADPOOL_SIZE'] ??= String(Math.max(4, availableParallelism() + 1));
