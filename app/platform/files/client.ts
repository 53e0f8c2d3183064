import type { Files } from './files.ts';

export interface FilesOptions {
  baseUrl: string;
  token: () => Promise<string | null>;
}

export function createFiles({ baseUrl, token }: FilesOptions): Files {
  const address = (path: string) => `${baseUrl}/files?path=${encodeURIComponent(path)}`;
  const headers = async (): Promise<Record<string, string>> => {
    const current = await token();
    return current ? { Authorization: `Bearer ${current}` } : {};
  };
  return {
    async upload(path, content) {
      const body = typeof content === 'string' ? await (await fetch(content)).blob() : content;
      const answer = await fetch(address(path), { method: 'POST', headers: await headers(), body });
      const result = (await answer.json()) as { url: string; message?: string };
      if (!answer.ok) throw new Error(result.message);
      return result.url;
    },
    async delete(file) {
      await fetch(address(file), { method: 'DELETE', headers: await headers() });
    },
  };
}
