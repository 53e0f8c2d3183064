/** How many pixels are looked at in one go: a whole photo would take a lot of memory. */
const atOnce = 1_000_000;

/** Whether something can be seen through parts of a picture. Also true for what can't be read. */
export async function hasTransparency(picture: Blob): Promise<boolean> {
  if (picture.type === 'image/jpeg') return false;
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  try {
    await image.decode();
    const [width, height] = [image.naturalWidth, image.naturalHeight];
    const strip = Math.min(height, Math.max(1, Math.floor(atOnce / width)));
    const context = new OffscreenCanvas(width, strip).getContext('2d', { willReadFrequently: true })!;
    for (let top = 0; top < height; top += strip) {
      const rows = Math.min(strip, height - top);
      context.clearRect(0, 0, width, strip);
      context.drawImage(image, 0, -top);
      const { data } = context.getImageData(0, 0, width, rows);
      for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha]! < 255) return true;
    }
    return false;
  } catch {
    return true;
  } finally {
    URL.revokeObjectURL(image.src);
  }
}
