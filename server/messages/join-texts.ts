/** Staff write what stands before and after a message, seldom with the blank that parts it from the rest. */
export const joinTexts = (...texts: (string | null | undefined)[]) =>
  texts
    .map((text) => text?.trim())
    .filter(Boolean)
    .join(' ');
