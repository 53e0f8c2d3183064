/** Whether a write, an upload or a call failed because there is no connection: whatever comes next would only wait for the same. */
export function isOffline(failure: unknown): boolean {
  const { status, code } = (failure ?? {}) as { status?: number; code?: string };
  return status === 0 || code === 'offline';
}
