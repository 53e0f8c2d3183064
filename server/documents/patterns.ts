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

/** What has been registered for the documents that a pattern fits, in its order. */
export class ByPattern<T> {
  private readonly entries = new Map<number, { pattern: string[]; value: T }[]>();

  add(pattern: string, value: T) {
    const segments = pattern.split('/');
    const others = this.entries.get(segments.length) ?? [];
    this.entries.set(segments.length, [...others, { pattern: segments, value }]);
  }

  fitting(path: string): { value: T; params: Record<string, string> }[] {
    const parts = path.split('/');
    return (this.entries.get(parts.length) ?? []).flatMap(({ pattern, value }) => {
      const params = match(pattern, parts);
      return params ? [{ value, params }] : [];
    });
  }

  all = () => [...this.entries.values()].flat().map(({ value }) => value);
}
