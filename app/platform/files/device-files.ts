/** Lets the person choose a file of this device, or take a picture; null when they think better of it. */
export function chooseFile(accept: string, source: 'library' | 'camera' = 'library'): Promise<File | null> {
  const chooser = document.createElement('input');
  chooser.type = 'file';
  chooser.accept = accept;
  if (source === 'camera') chooser.capture = 'environment';
  // Some phones only answer a chooser that is in the page
  chooser.hidden = true;
  document.body.append(chooser);
  return new Promise<File | null>((done) => {
    chooser.onchange = () => done(chooser.files?.[0] ?? null);
    chooser.oncancel = () => done(null);
    chooser.click();
  }).finally(() => chooser.remove());
}

export function readDataUrl(file: Blob): Promise<string> {
  const reader = new FileReader();
  return new Promise((done, failed) => {
    reader.onload = () => done(reader.result as string);
    reader.onerror = () => failed(reader.error);
    reader.readAsDataURL(file);
  });
}
