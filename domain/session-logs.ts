/** Session logs: what the app wrote to the console, without secrets, for support. */

import { withoutSignIn } from './start-address.ts';

export type LogType = 'log' | 'err' | 'warn' | 'debug' | 'route' | 'event';

/** In the order in which lines of the same moment are listed. */
export const logTypes: readonly LogType[] = ['log', 'err', 'warn', 'debug', 'route', 'event'];

/** One captured line. */
export interface LogEntry {
  log: string;
  time: Date;
  type: LogType;
}

/** `users/{uid}/logs/{id}` */
export interface SessionLogRecord {
  logs: LogEntry[];
  platforms: string[];
  time: Date;
  id: string | null;
  type: 'analytics';
  version: string;
}

/** Lines of all types, the oldest first. */
export const sortLogs = (entries: readonly LogEntry[]): LogEntry[] =>
  logTypes.flatMap((type) => entries.filter((entry) => entry.type === type)).sort((a, b) => a.time.getTime() - b.time.getTime());

/** What was written to the console as one line of text, fit to be stored and read by staff. */
export const logLine = (values: readonly unknown[]): string => withoutSecrets(values.map(asText).join(','));

function asText(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}

const hidden = '[hidden]';
const quoted = `"(?:[^"\\\\]|\\\\.)*"|'(?:[^'\\\\]|\\\\.)*'`;
const named = new RegExp(
  `(?<![\\w-])([\\w-]*(?:password|pass ?phrase|secret|token|api[_-]?key)["']?\\s*[:=]\\s*)(?:${quoted}|[^\\s,;&#"'})\\]]+)`,
  'gi',
);

/** Passwords, tokens and client secrets, whether they are named or known by their form. */
const withoutSecrets = (text: string): string =>
  withoutSignIn(text)
    .replace(/\bBearer\s+[^\s,"']+/gi, `Bearer ${hidden}`)
    .replace(/(_secret_)[\w-]+/g, `$1${hidden}`)
    .replace(/\b(?:sk|rk|ek|whsec)_\w{8,}/g, hidden)
    .replace(/(?<![\w-])[\w-]{10,}\.[\w-]{10,}\.[\w-]{20,}/g, hidden)
    .replace(named, `$1${hidden}`);
