/** Single flight: simultaneous calls with the same key share one run and its result. */
export function singleFlight<T>() {
  const running = new Map<string, Promise<T>>();
  return (key: string, make: () => Promise<T>): Promise<T> => {
    let work = running.get(key);
    if (!work) {
      work = make().finally(() => running.delete(key));
      running.set(key, work);
    }
    return work;
  };
}
