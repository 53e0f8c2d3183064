/** "users/{uid}" fits every user's path, and tells whose it is. A part that isn't known fits only what the pattern leaves open. */
export function match<Part extends string | undefined>(pattern: readonly string[], parts: readonly Part[]): Record<string, Part> | null {
  if (pattern.length !== parts.length) return null;
  const params: Record<string, Part> = {};
  for (const [index, segment] of pattern.entries()) {
    const part = parts[index] as Part;
    if (segment.startsWith('{')) params[segment.slice(1, -1)] = part;
    else if (segment !== part) return null;
  }
  return params;
}

/** What has been registered for the documents that a pattern fits. */
export class ByPattern<T> {
  /** By the name of the collection, as most patterns concern one. */
  private readonly entries = new Map<string, { pattern: string[]; value: T }[]>();

  add(pattern: string, value: T) {
    const segments = pattern.split('/');
    const name = segments.at(-2)?.startsWith('{') ? open : (segments.at(-2) ?? '');
    this.entries.set(name, [...(this.entries.get(name) ?? []), { pattern: segments, value }]);
  }

  fitting(path: string): { value: T; params: Record<string, string> }[] {
    const parts = path.split('/');
    const found = [];
    for (const name of [parts.at(-2) ?? '', open]) {
      for (const { pattern, value } of this.entries.get(name) ?? []) {
        const params = match(pattern, parts);
        if (params) found.push({ value, params });
      }
    }
    return found;
  }

  all = () => [...this.entries.values()].flat().map(({ value }) => value);
}

const open = '{}';
