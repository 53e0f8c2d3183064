/*
 * Uploads and deletes hosted files over HTTP. Both calls go through one `send`, which asks for the
 * token anew, then ties the request's events to a promise: an answer below 300 fulfils it,
 * everything else rejects it with a `DocumentError`. One timer runs alongside, is started again by
 * each progress event and aborts the request when it runs out.
 */
import { DocumentError } from '#domain/documents';
import type { Files } from './files.ts';

interface FilesOptions {
  baseUrl: string;
  token: () => Promise<string | null>;
}

/** How long an upload may stand still, in milliseconds. */
const patience = 60_000;

export function createFiles({ baseUrl, token }: FilesOptions): Files {
  async function send(method: string, path: string, body?: Blob, progress?: (fraction: number) => void) {
    const current = await token();
    // The newer way to ask a server doesn't tell how far an upload is
    const request = new XMLHttpRequest();
    request.open(method, `${baseUrl}/files?path=${encodeURIComponent(path)}`);
    if (current) request.setRequestHeader('Authorization', `Bearer ${current}`);
    request.responseType = 'json';
    let waiting: ReturnType<typeof setTimeout> | undefined;
    // The old timer has to go first, or it would abort an upload that is still moving.
    const goesOn = () => {
      clearTimeout(waiting);
      waiting = setTimeout(() => request.abort(), patience);
    };
    request.upload.onprogress = ({ loaded, total }) => {
      // The last progress event also gives the server a minute to answer. A total of 0 counts as
      // 0, not as a division by zero.
      goesOn();
      progress?.(total ? loaded / total : 0);
    };
    return new Promise<{ url: string }>((done, failed) => {
      const offline = () => failed(new DocumentError('offline', 'There is no connection.'));
      request.onload = () => {
        if (request.status < 300) done(request.response);
        // so the service worker says that nobody can be reached
        else if (request.status === 504 && !request.response) offline();
        else failed(new DocumentError('failed', request.response?.message ?? 'The file was refused.'));
      };
      request.onerror = offline;
      request.onabort = () => failed(new DocumentError('offline', 'The connection is too slow right now. Please try again later.'));
      // Started before sending, so that a request without any progress, such as a delete, ends
      // too.
      goesOn();
      request.send(body);
    }).finally(() => clearTimeout(waiting));
  }

  return {
    async upload(path, content, progress) {
      if (typeof content === 'string' && !content.startsWith('data:')) throw new Error('There is no file to upload.');
      const file = typeof content === 'string' ? await (await fetch(content)).blob() : content;
      return (await send('POST', path, file, progress)).url;
    },
    async delete(file) {
      await send('DELETE', file);
    },
  };
}
