/** How many pixels are looked at in one go: a whole photo would take a lot of memory. */
const atOnce = 1_000_000;

/** Photos weigh a tenth as JPEG, with no loss that anybody sees. Only PNG can be seen through. */
export const photoQuality = 0.85;

/** Whether something can be seen through parts of a picture. Also true for what can't be read. */
export async function hasTransparency(picture: Blob): Promise<boolean> {
  if (picture.type === 'image/jpeg') return false;
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  try {
    await image.decode();
    return isSeenThrough(image, image.naturalWidth, image.naturalHeight);
  } catch {
    return true;
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

export function isSeenThrough(picture: CanvasImageSource, width: number, height: number): boolean {
  const strip = Math.min(height, Math.max(1, Math.floor(atOnce / width)));
  const context = new OffscreenCanvas(width, strip).getContext('2d', { willReadFrequently: true })!;
  for (let top = 0; top < height; top += strip) {
    const rows = Math.min(strip, height - top);
    context.clearRect(0, 0, width, strip);
    context.drawImage(picture, 0, -top);
    const { data } = context.getImageData(0, 0, width, rows);
    for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha]! < 255) return true;
  }
  return false;
}
