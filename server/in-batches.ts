/** Everybody else gets their turn after so many milliseconds. */
const longest = 5;

/** Works through all of it a portion at a time, so that nobody has to wait for the end. */
export async function inBatches<T>(items: Iterable<T>, work: (item: T) => void): Promise<void> {
  let began = performance.now();
  for (const item of items) {
    work(item);
    if (performance.now() - began < longest) continue;
    await new Promise(setImmediate);
    began = performance.now();
  }
}
