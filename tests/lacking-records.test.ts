import type { Data, Write } from '#domain/documents';
import { journey } from './browser.ts';
import { everywhere } from './everywhere.ts';
import { one } from './furnished.ts';

/** What says where a record belongs, and what it is. */
const kept = new Set(['id', 'uid', 'type']);

/** The same in a form that scripts and other systems may give it. */
function ofAnotherKind(value: unknown): unknown {
  if (typeof value === 'string') return !value || value.startsWith('data:') ? value : 7;
  if (typeof value === 'number' || typeof value === 'boolean') return String(value);
  if (value instanceof Date) return value.toISOString();
  return Array.isArray(value) ? { 0: value[0] ?? null } : [value];
}

const faults: Record<string, (value: unknown) => unknown> = {
  'lack something': () => undefined,
  'have values of another kind': ofAnotherKind,
};

for (const [fault, changed] of Object.entries(faults)) {
  /** One with a fault in each field, and for lists one more for each field, with a fault in that alone. */
  const change = (write: Write): Write[] => {
    if (write.type !== 'set' || !write.data['id']) return [write];
    const { path, data } = write;
    const fields = Object.keys(data).filter((key) => !kept.has(key));
    const withFaults = (names: string[]): Data => ({ ...data, ...Object.fromEntries(names.map((name) => [name, changed(data[name])])) });
    const others = path.endsWith(`/${one}`) ? fields : [];
    return [
      { ...write, data: withFaults(fields) },
      ...others.map((name) => ({ ...write, path: path.replace(/[^/]+$/, name), data: { ...withFaults([name]), id: name } })),
    ];
  };
  const party = { member: 3, staff: 4, manager: 1 };
  const also = async () => [];
  journey(
    `every page shows records that ${fault} as far as it goes`,
    (start) => everywhere(start, { party, width: 360, also, change }),
    {},
    400_000,
  );
}
