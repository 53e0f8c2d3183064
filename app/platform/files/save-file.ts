/** The app from a store has nowhere to put a file. */
export const noFileHere = 'A file needs a browser. Please open this page of your app in one.';

/** Hands a file to the browser, which decides where it goes. */
export function saveFile(content: Blob, name: string): void {
  const link = Object.assign(document.createElement('a'), { href: URL.createObjectURL(content), download: name });
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
