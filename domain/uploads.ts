/** Upload limit (quota) of one file in bytes. A business can exempt people by their email address. */
export function uploadLimit(email: string | null | undefined, exempt: readonly string[]): number {
  return email && exempt.some((address) => address.toLowerCase() === email.toLowerCase()) ? Infinity : 50_000_000;
}
