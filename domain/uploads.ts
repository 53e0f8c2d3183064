/** How many bytes a file of this person may have. A business can exempt some from the limit, by their e-mail addresses. */
export function uploadLimit(email: string | null | undefined, exempt: readonly string[]): number {
  return email && exempt.some((address) => address.toLowerCase() === email.toLowerCase()) ? Infinity : 50_000_000;
}
