/** Lets the person choose a file of this device, or take a picture; null when they think better of it. */
export async function chooseFile(accept: string, source: 'library' | 'camera' = 'library'): Promise<File | null> {
  return (await chooseFiles(accept, source, false))[0] ?? null;
}

export function chooseFiles(accept = '', source: 'library' | 'camera' = 'library', multiple = true): Promise<File[]> {
  return chosen({ accept, multiple, ...(source === 'camera' && { capture: 'environment' }) });
}

/** Everything in a folder of this device. Few phones offer that. */
export const chooseFolder = () => chosen({ webkitdirectory: true });

function chosen(what: Partial<Pick<HTMLInputElement, 'accept' | 'multiple' | 'capture' | 'webkitdirectory'>>): Promise<File[]> {
  const chooser = Object.assign(document.createElement('input'), { type: 'file', ...what });
  // Some phones only answer a chooser that is in the page
  chooser.hidden = true;
  document.body.append(chooser);
  return new Promise<File[]>((done) => {
    chooser.onchange = () => done([...(chooser.files ?? [])]);
    chooser.oncancel = () => done([]);
    try {
      // Safari ignores a click once a sheet has closed or anything was fetched since the tap, and nobody would ever hear of it
      chooser.showPicker();
    } catch (error) {
      console.warn(error);
      done([]);
    }
  }).finally(() => chooser.remove());
}

/** What a file is called, without the ending that tells its type. */
export const nameOfFile = ({ name }: File): string => name.replace(/\.[^.]*$/, '');

export function readDataUrl(file: Blob): Promise<string> {
  const reader = new FileReader();
  return new Promise((done, failed) => {
    reader.onload = () => done(reader.result as string);
    reader.onerror = () => failed(reader.error);
    reader.readAsDataURL(file);
  });
}
