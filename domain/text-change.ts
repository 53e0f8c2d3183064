/** Text diff of a single change: the common start and end of two versions, and what differs between. */
export function textChange(old: string, now: string) {
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start++;
  let end = 0;
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++;
  const between = (text: string) => text.slice(start, text.length - end);
  return { start: old.slice(0, start), old: between(old), new: between(now), end: old.slice(old.length - end) };
}
