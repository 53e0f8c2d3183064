interface Size {
  width: number;
  height: number;
}

/** The size at which a picture is kept: no taller than allowed, in its own proportions. Wide ones stay wide. */
export function scaledSize({ width, height }: Size, maxHeight: number): Size {
  if (height <= maxHeight) return { width, height };
  return { width: Math.max(1, Math.trunc((width * maxHeight) / height)), height: maxHeight };
}
