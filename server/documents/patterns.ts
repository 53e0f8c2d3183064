/** Path patterns (routing): "users/{uid}" matches every user's path and returns the `uid`. An unknown part matches only a placeholder. */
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

/** Values registered by pattern. */
export class ByPattern<T> {
  /** By the collection's name, so that only few patterns are tried. */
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
