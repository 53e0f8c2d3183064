/** Keeps the screen on until the answer is called. A device that can't, or has to save its battery, goes to sleep as always. */
export function stayAwake(): () => void {
  const end = new AbortController();
  const { signal } = end;
  const ask = async () => {
    if (document.hidden) return;
    const lock = await navigator.wakeLock?.request('screen').catch(() => null);
    if (signal.aborted) void lock?.release();
    else signal.addEventListener('abort', () => void lock?.release());
  };
  // It is over whenever people look at something else
  document.addEventListener('visibilitychange', ask, { signal });
  void ask();
  return () => end.abort();
}
