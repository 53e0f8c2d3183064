/*
 * Runs the documents service behind a web server on this machine and hands out clients for it, so
 * that a test goes the whole way from client to store. The result belongs in an `await using`: at
 * the end of the block it closes the clients it made, then the server, then the service.
 */
import fastify from 'fastify';
import type { AddressInfo } from 'node:net';
import { DatabaseSync } from 'node:sqlite';
import { createDatabase, type Connection, type ConnectionOptions } from '../../app/platform/documents/client.ts';
import type { Business } from '../business.ts';
import { systemClock } from '../clock.ts';
import { openDocuments } from './documents.ts';
import { documentsSocket } from './socket.ts';

/** The documents alone, behind a real socket, over a fresh database in memory. */
export async function startDocuments(db = new DatabaseSync(':memory:')) {
  const http = fastify({ forceCloseConnections: true });
  const { documents, maker, start, close } = openDocuments(db, systemClock);
  const accounts = { caller: () => null, holder: () => () => null };
  await documentsSocket({ db, http, documents, maker, accounts, clock: systemClock } as unknown as Business);
  start();
  // Port 0 lets the system pick a free one, so the address can be put together only after this.
  await http.listen({ port: 0, host: '127.0.0.1' });
  const url = `http://127.0.0.1:${(http.server.address() as AddressInfo).port}`;
  const connections: Connection[] = [];
  return {
    documents,
    maker,
    connect(options?: Partial<ConnectionOptions>): Connection {
      const connection = createDatabase({ url, ...options });
      connections.push(connection);
      return connection;
    },
    async [Symbol.asyncDispose]() {
      for (const connection of connections) connection.close();
      await http.close();
      close();
    },
  };
}
