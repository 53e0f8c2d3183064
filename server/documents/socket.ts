/** The WebSocket endpoint of the document database. */

import websocket from '@fastify/websocket';
import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Duplex } from 'node:stream';
import { largestMessage } from '#domain/socket-protocol';
import { isRolePath } from '#domain/roles';
import { Newcomers } from '../newcomers.ts';
import { addressRange } from '../rate-limit.ts';
import { type Business, type Documents } from '../business.ts';
import { inBatches } from '../in-batches.ts';
import { hasStaffLimits } from '../storage.ts';
import { rightsChangedPath } from './shared-records.ts';
import { businessRows, makerRows, secretFields } from './access.ts';
import { closedKinds, closesRecords } from './closed-records.ts';
import { Connection, type Databases } from './connection.ts';
import type { Store } from './documents.ts';
import type { Changed } from './stored.ts';
import { AccessCheck } from './access-check.ts';
import { Live } from './live.ts';
import { ProcessedWrites } from './processed-writes.ts';
import type { Row, Secret } from './rights.ts';

const pingEvery = 30_000;
/** Rate limit of new connections from one address, which can be that of a whole building. */
const newConnections = { most: 3000, minutes: 1 };
/** After so many seconds, the next one is taken beyond it. */
const connectionsPace = 0.02;
const mostOfMember = 30;

/** Accepts clients, and checks their rights again whenever roles or sessions change. */
export async function documentsSocket({ http, db, accounts, documents, maker, clock }: Business): Promise<void> {
  const databases: Databases = {
    business: open(documents, businessRows, secretFields),
    maker: open(maker, makerRows, {}),
  };
  const processedWrites = new ProcessedWrites(db);
  const connections = new Set<Connection>();

  // Compressing every small message costs too much. `SendQueue` compresses large ones.
  await http.register(websocket, { options: { maxPayload: largestMessage, perMessageDeflate: false } });
  /** Also those of newcomers who are refused while the business closes: nobody else lets go of them, and the end would wait for them. */
  const lines = new Set<Duplex>();
  http.server.on('upgrade', (_request, line) => {
    lines.add(line);
    line.once('close', () => lines.delete(line));
  });
  const newcomers = new Newcomers(clock, connectionsPace);
  const onRequest = ({ ip }: FastifyRequest, reply: FastifyReply) => newcomers.enter(addressRange(ip), newConnections, reply.raw);
  http.get('/documents', { websocket: true, onRequest }, (socket, { ip, raw }) => {
    const connection = new Connection(socket, raw.socket, addressRange(ip), databases, processedWrites, accounts, () => {
      // Too many connections of one member: the oldest is probably dead.
      const { caller } = connection;
      if (!caller || hasStaffLimits(caller)) return;
      const [oldest, ...others] = [...connections].filter((other) => other.caller?.uid === caller.uid);
      if (others.length >= mostOfMember) oldest?.close();
    });
    connections.add(connection);
    socket.on('close', () => connections.delete(connection));
  });

  const recheck = (people: Set<string>) => {
    for (const connection of connections) if (connection.caller && people.has(connection.caller.uid)) connection.recheck();
  };
  // Roles and sessions take effect at once.
  databases.business.store.onCommit((changes) =>
    recheck(new Set(changes.filter(changesRights).map(({ path }) => path.split('/')[1] ?? ''))),
  );
  databases.business.store.onCommit((changes) => {
    if (changes.some(({ path }) => path === rightsChangedPath)) for (const connection of connections) connection.reshow('relators/');
  });
  // So do the groups that pages are for.
  databases.business.store.onCommit((changes) => {
    const isClosing = changes.some(closesRecords);
    if (isClosing) databases.business.access.renew();
    const moved = new Set(changes.flatMap(({ path }) => /^users\/([^/]+)\/groups\/[^/]+$/.exec(path)?.[1] ?? []));
    if (!isClosing && moved.size === 0) return;
    for (const connection of connections) {
      if (!isClosing && !(connection.caller && moved.has(connection.caller.uid))) continue;
      for (const { items } of closedKinds) connection.reshow(items.path);
    }
  });
  accounts.onSessionEnd((uid) => recheck(new Set([uid])));
  const look = (connection: Connection) => {
    connection.ping();
    // A session can end without any document changing.
    connection.recheck();
  };
  const timer = setInterval(() => void inBatches(connections, look), pingEvery);
  timer.unref();
  http.addHook('preClose', async () => {
    clearInterval(timer);
    for (const connection of connections) connection.close();
    for (const line of lines) line.destroy();
    http.server.on('upgrade', (_request, line) => line.destroy());
  });
}

function open(documents: Documents, rows: Row[], secrets: Record<string, Secret>) {
  const store = documents as unknown as Store;
  return { store, live: new Live(store), access: new AccessCheck(rows, secrets, store) };
}

function changesRights({ path, after }: Changed): boolean {
  return isRolePath(path) || (after === null && /^users\/[^/]+$/.test(path));
}
