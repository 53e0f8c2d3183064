/** The hosted files. A path such as "users/ab12/1700000000000" is a key: the same one again replaces the file. */
export interface Files {
  /** Takes a file or a data URL, and gives the download address, which works in an `<img>` for whoever holds it. */
  upload(path: string, content: Blob | string, progress?: (fraction: number) => void): Promise<string>;
  /** By path or by download address. */
  delete(file: string): Promise<void>;
}
