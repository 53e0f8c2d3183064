interface Size {
  width: number;
  height: number;
}

/** Picture size after scaling: not higher than allowed, with the same proportions. */
export function scaledSize({ width, height }: Size, maxHeight: number): Size {
  if (height <= maxHeight) return { width, height };
  return { width: Math.max(1, Math.trunc((width * maxHeight) / height)), height: maxHeight };
}
