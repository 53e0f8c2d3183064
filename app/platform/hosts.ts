import { InjectionToken } from '@angular/core';
import { environment } from '../environment';
import type { Accounts } from './accounts/accounts';
import { createAccounts } from './accounts/client';
import { type Connection, createDatabase } from './documents/client';
import type { Database } from './documents/database';
import { createFiles } from './files/client';
import type { Files } from './files/files';

const baseUrl = environment.backendURL;
const accounts = createAccounts({ baseUrl, storage: localStorage, tabs: window });
const token = () => accounts.token();
/** One connection for both databases. */
export const connection = createDatabase({ url: baseUrl, token });

const libraryAway = 'The library can’t be reached.';
export const libraryIsAway = `${libraryAway} It opens here as soon as it is back.`;
let line: Connection | null = null;
/** For apps that use the library of another installation: the way there, from its first use on. Nothing else waits for it. */
export const libraryLine = () => (line ??= createDatabase({ url: `${baseUrl}/library`, token, patience: 8000, away: libraryAway }));

/** Injection tokens of the backend's services. */
export const ACCOUNTS = new InjectionToken<Accounts>('accounts', {
  providedIn: 'root',
  factory: () => {
    accounts.follow((account) => {
      for (const one of [connection, line]) one?.accountChanged(account?.uid ?? null);
    });
    return accounts;
  },
});

/** The business's own documents. */
export const DATABASE = new InjectionToken<Database>('database', { providedIn: 'root', factory: () => connection.business });

/** The maker's documents: the app's index entry, terms, releases, the asset library. */
export const MAKER_DATABASE = new InjectionToken<Database>('maker database', { providedIn: 'root', factory: () => connection.maker });

export const FILES = new InjectionToken<Files>('files', { providedIn: 'root', factory: () => createFiles({ baseUrl, token }) });
