import websocket from '@fastify/websocket';
import type { WebSocket } from 'ws';
import { DocumentError } from '#domain/documents';
import type { Answer, DatabaseName, Followable, Request } from '#domain/messages';
import { checkDocumentPath } from '#domain/paths';
import { checkQuery } from '#domain/queries';
import { decode, encode } from '#domain/values';
import type { Business, Caller, Documents } from '../business.ts';
import type { Store, Stored } from './documents.ts';
import { Live } from './live.ts';

/** Records hold whole copies of others, so they can be large. */
const largestMessage = 32 * 1024 * 1024;

/** Where the client reads, writes and follows documents. */
export async function documentsSocket(business: Business): Promise<void> {
  const databases = {
    business: open(business.documents),
    maker: open(business.maker),
  };
  await business.http.register(websocket, { options: { maxPayload: largestMessage } });
  business.http.get('/documents', { websocket: true }, (socket) => {
    new Connection(socket, databases, business.accounts);
  });
}

function open(documents: Documents) {
  const store = documents as unknown as Store;
  return { store, live: new Live(store) };
}

type Databases = Record<DatabaseName, ReturnType<typeof open>>;

class Connection {
  private readonly socket: WebSocket;
  private readonly databases: Databases;
  private readonly accounts: Business['accounts'];
  private readonly followed = new Map<number, () => void>();
  /** Who is signed in here at this moment, also long after the token itself has run out. */
  private caller: () => Caller | null = () => null;

  constructor(socket: WebSocket, databases: Databases, accounts: Business['accounts']) {
    this.socket = socket;
    this.databases = databases;
    this.accounts = accounts;
    socket.on('message', (message: Buffer) => this.receive(message.toString()));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      for (const stop of this.followed.values()) stop();
    });
  }

  private receive(text: string) {
    let n = 0;
    try {
      const request = decode(text) as Request;
      n = 'n' in request ? Number(request.n) : 0;
      this.handle(request);
    } catch (error) {
      this.refuse(n, error);
    }
  }

  private handle(request: Request) {
    switch (request.type) {
      case 'hello':
        this.caller = this.accounts.holder(request.token);
        return;
      case 'get': {
        const { store } = this.databases[request.db];
        const what = checkFollowable(request.what);
        const found = typeof what === 'string' ? [store.find(what)].filter((record) => record !== null) : store.search(what);
        const records = found.map(({ path, text }: Stored) => `[${encode(path)},${text}]`).join();
        this.socket.send(`{"n":${request.n},"records":[${records}],"version":${found[0]?.version ?? 0}}`);
        return;
      }
      case 'follow': {
        const { stream, stop } = this.databases[request.db].live.follow(checkFollowable(request.what), (message) =>
          this.socket.send(message, { binary: false }),
        );
        this.followed.get(request.n)?.();
        this.followed.set(request.n, stop);
        this.send({ n: request.n, stream: stream.number });
        this.socket.send(stream.answer(), { binary: false });
        return;
      }
      case 'stop':
        this.followed.get(request.n)?.();
        this.followed.delete(request.n);
        return;
      case 'write': {
        const { store } = this.databases[request.db];
        for (const [path, version] of request.read ?? []) {
          if ((store.find(path)?.version ?? 0) !== version) throw new DocumentError('conflict', 'Somebody else changed this meanwhile.');
        }
        store.write(request.writes).then(
          () => this.send({ n: request.n, done: true }),
          (error) => this.refuse(request.n, error),
        );
        return;
      }
      case 'ping':
        this.send({ pong: true });
        return;
      default:
        throw new DocumentError('invalid', 'This message has no known type.');
    }
  }

  private send(answer: Answer) {
    this.socket.send(encode(answer));
  }

  private refuse(n: number, error: unknown) {
    if (error instanceof DocumentError) return this.send({ n, error: { code: error.code, message: error.message } });
    if (error instanceof SyntaxError) return this.send({ n, error: { code: 'invalid', message: 'This message is no JSON.' } });
    console.error('A request for documents failed:', error);
    this.send({ n, error: { code: 'failed', message: 'Something went wrong on our side. Please try again.' } });
  }
}

const checkFollowable = (what: Followable): Followable => (typeof what === 'string' ? checkDocumentPath(what) : checkQuery(what));
