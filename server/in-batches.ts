/** Length of a time slice in milliseconds. */
const longest = 3;

/** Processes a long list in time slices, so that it doesn't block the process. */
export async function inBatches<T>(items: Iterable<T>, work: (item: T) => void): Promise<void> {
  let began = performance.now();
  for (const item of items) {
    work(item);
    if (performance.now() - began < longest) continue;
    await new Promise(setImmediate);
    began = performance.now();
  }
}
