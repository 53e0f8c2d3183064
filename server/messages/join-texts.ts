/** Joins texts with spaces. Staff's prefix and suffix often lack them. */
export const joinTexts = (...texts: (string | null | undefined)[]) =>
  texts
    .map((text) => text?.trim())
    .filter(Boolean)
    .join(' ');
