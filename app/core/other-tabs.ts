import { newId } from '#domain/documents';

const tab = newId();
const nameOf = (what: string, owner: string) => `${what} ${owner}`;

/** Says that this tab has something, until the returned function is called. The browser knows when the tab is gone. */
export function hold(what: string): () => void {
  let release!: () => void;
  const released = new Promise<void>((resolve) => (release = resolve));
  if (navigator.locks) void navigator.locks.request(nameOf(what, tab), () => released);
  return release;
}

/** Also where the browser can't tell. */
export async function mayBeElsewhere(what: string): Promise<boolean> {
  if (!navigator.locks) return true;
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name = '' }) => name.startsWith(nameOf(what, '')) && name !== nameOf(what, tab));
}
