import websocket from '@fastify/websocket';
import { largestMessage } from '#domain/messages';
import { roleIds } from '#domain/roles';
import type { Business, Documents } from '../business.ts';
import { businessRows, makerRows, secretFields } from './access.ts';
import { Connection, type Databases } from './connection.ts';
import type { Store } from './documents.ts';
import type { Changed } from './stored.ts';
import { Gate } from './gate.ts';
import { Live } from './live.ts';
import { Received } from './received.ts';
import type { Row } from './rights.ts';

const pingEvery = 30_000;

/** Where the clients read, write and follow documents. */
export async function documentsSocket({ http, db, accounts, documents, maker }: Business): Promise<void> {
  const databases: Databases = {
    business: open(documents, businessRows, secretFields),
    maker: open(maker, makerRows, {}),
  };
  const received = new Received(db);
  const connections = new Set<Connection>();

  // Browsers would compress every message, however small. Large answers are packed on their own.
  await http.register(websocket, { options: { maxPayload: largestMessage, perMessageDeflate: false } });
  http.get('/documents', { websocket: true }, (socket) => {
    const connection = new Connection(socket, databases, received, accounts);
    connections.add(connection);
    socket.on('close', () => connections.delete(connection));
  });

  // A role counts from the moment it is given until it is taken.
  databases.business.store.onCommit((changes) => {
    if (changes.some(changesRights)) for (const connection of connections) connection.recheck();
  });
  const timer = setInterval(() => {
    for (const connection of connections) {
      connection.ping();
      // A session can end without any document changing.
      connection.recheck();
    }
  }, pingEvery);
  timer.unref();
  http.addHook('preClose', async () => {
    clearInterval(timer);
    for (const connection of connections) connection.close();
  });
}

function open(documents: Documents, rows: Row[], secrets: Record<string, string>) {
  const store = documents as unknown as Store;
  return { store, live: new Live(store), gate: new Gate(rows, secrets, store) };
}

function changesRights({ path, after }: Changed): boolean {
  const [users, , groups, group, ...more] = path.split('/');
  if (users !== 'users' || more.length > 0) return false;
  return groups === undefined ? after === null : groups === 'groups' && roleIds.some((role) => role === group);
}
