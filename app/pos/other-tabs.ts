import { newId } from '#domain/documents';

const tab = newId();
const nameOf = (saleId: string, owner: string) => `sale ${saleId} ${owner}`;

/** Says that this tab has the sale, until the returned function is called. The browser knows when the tab is gone. */
export function hold(saleId: string): () => void {
  let release!: () => void;
  const released = new Promise<void>((resolve) => (release = resolve));
  if (navigator.locks) void navigator.locks.request(nameOf(saleId, tab), () => released);
  return release;
}

/** Also where the browser can't tell. */
export async function mayBeElsewhere(saleId: string): Promise<boolean> {
  if (!navigator.locks) return true;
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name = '' }) => name.startsWith(nameOf(saleId, '')) && name !== nameOf(saleId, tab));
}
