/*
 * Puts one business together around a single object that the parts receive and read each other
 * from. The object starts with the database, storage and HTTP server, and the other parts are
 * added one after another, so a part can use while it is created only what was set before it.
 * Features come after the seed, one at a time, and the documents are started last, when routes and
 * guards are registered.
 */
import type { AddressInfo } from 'node:net';
import { BusinessAccounts } from './accounts/accounts.ts';
import { accountFunctions } from './accounts/functions.ts';
import { guardPeople } from './accounts/guards.ts';
import { accountRoutes } from './accounts/routes.ts';
import type { Business, Clock } from './business.ts';
import { systemClock } from './clock.ts';
import { createCommands } from './commands.ts';
import { openDatabase } from './database.ts';
import { watchDiskRoom } from './disk-room.ts';
import { openDocuments } from './documents/documents.ts';
import { documentsSocket } from './documents/socket.ts';
import { features } from './features.ts';
import { createFiles } from './files/files.ts';
import { createFunctions } from './functions/functions.ts';
import { openHttp } from './http.ts';
import { createJobs } from './jobs/jobs.ts';
import { createMatters } from './matters.ts';
import { createOutbox } from './messages/outbox.ts';
import { hasPaid } from './payments/has-paid.ts';
import { seed } from './seed/seed.ts';
import type { Settings } from './settings.ts';
import { Storage } from './storage.ts';

/** Starts one business: creates all parts and registers the features. Requests are served after `business.http.listen`. */
export async function openBusiness(settings: Settings, clock: Clock = systemClock): Promise<Business> {
  const database = openDatabase(settings.dataDir);
  const storage = new Storage(database.db, settings.memberStorage);
  const documents = openDocuments(database.db, clock, storage);
  const http = await openHttp(settings);
  const business = {
    settings,
    clock,
    db: database.db,
    storage,
    http,
    // Worked out at each reading, because the server has no address until it listens. Without a
    // configured URL, the port it really got goes before the one in the settings.
    get url() {
      const address = http.server.address() as AddressInfo | null;
      return settings.publicUrl ?? settings.devUrl ?? `http://localhost:${address?.port ?? settings.port}`;
    },
    // In the reverse order of opening: first no more requests, then the documents, and last the
    // database they work on.
    async close() {
      await http.close();
      await documents.close();
      database.close();
    },
  } as Business;

  business.documents = documents.documents;
  business.maker = documents.maker;
  business.jobs = createJobs(business);
  business.outbox = createOutbox(business);
  const accounts = new BusinessAccounts(business);
  business.accounts = accounts;
  // The callback looks up `business.documents` when it is called, not now.
  business.files = createFiles(business, (uid) => hasPaid(business.documents, uid));
  business.functions = createFunctions(business);
  business.commands = createCommands(business);
  business.matters = createMatters(business);
  watchDiskRoom(business);
  await documentsSocket(business);
  await accountRoutes(business, accounts);
  accountFunctions(business, accounts);
  guardPeople(business);
  await seed(business);
  for (const feature of features) await feature(business);
  await http.ready();
  documents.start();
  return business;
}
