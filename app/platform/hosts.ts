import { InjectionToken } from '@angular/core';
import { environment } from '../environment';
import type { Accounts } from './accounts/accounts';
import { createAccounts } from './accounts/client';
import { createDatabase } from './documents/client';
import type { Database } from './documents/database';
import { createFiles } from './files/client';
import type { Files } from './files/files';

const baseUrl = environment.backendURL;
const accounts = createAccounts({ baseUrl, storage: localStorage, tabs: window });
const token = () => accounts.token();
/** One connection for both databases. */
export const connection = createDatabase({ url: baseUrl, token });

/** Injection tokens of the backend's services. */
export const ACCOUNTS = new InjectionToken<Accounts>('accounts', {
  providedIn: 'root',
  factory: () => {
    accounts.follow((account) => connection.accountChanged(account?.uid ?? null));
    return accounts;
  },
});

/** The business's own documents. */
export const DATABASE = new InjectionToken<Database>('database', { providedIn: 'root', factory: () => connection.business });

/** The maker's documents: the app's index entry, terms, releases, the asset library. */
export const MAKER_DATABASE = new InjectionToken<Database>('maker database', { providedIn: 'root', factory: () => connection.maker });

export const FILES = new InjectionToken<Files>('files', { providedIn: 'root', factory: () => createFiles({ baseUrl, token }) });
