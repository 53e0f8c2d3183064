import './connecting.ts';
import type { AddressInfo } from 'node:net';
import { createDatabase, type Connection } from '../app/platform/documents/client.ts';
import { openBusiness } from '../server/open.ts';
import { readSettings, type Settings } from '../server/settings.ts';
import type { Business, Clock } from '../server/business.ts';
import { toCents } from '../domain/money.ts';
import type { Role } from '../domain/roles.ts';

/** Time that stands still until a test moves it. Work that is due by then runs at once, in its order. */
export class TestClock implements Clock {
  private time: number;
  private readonly waiting = new Set<{ at: number; run: () => void }>();

  constructor(start: string | Date = '2030-01-07T09:00:00Z') {
    this.time = new Date(start).getTime();
  }

  now = () => new Date(this.time);

  at(time: Date, run: () => void) {
    const entry = { at: time.getTime(), run };
    this.waiting.add(entry);
    // What is due already doesn't wait for a move.
    if (entry.at <= this.time) setImmediate(() => this.move({}));
    return () => void this.waiting.delete(entry);
  }

  move({ days = 0, hours = 0, minutes = 0, seconds = 0 }: { days?: number; hours?: number; minutes?: number; seconds?: number }) {
    const end = this.time + (((days * 24 + hours) * 60 + minutes) * 60 + seconds) * 1000;
    if (end < this.time) {
      // Whoever waits looks again
      const woken = [...this.waiting];
      this.waiting.clear();
      this.time = end;
      for (const { run } of woken) run();
    }
    for (;;) {
      const [next] = [...this.waiting].filter((entry) => entry.at <= end).sort((a, b) => a.at - b.at);
      if (!next) break;
      this.waiting.delete(next);
      this.time = Math.max(this.time, next.at);
      next.run();
    }
    this.time = end;
  }
}

/** Stores a record under its id. */
export const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

export interface Person {
  uid: string;
  email: string;
  password: string;
  /** For an `authorization: Bearer` header, and for the sockets. */
  token: string;
}

/**
 * A business of its own for one test, in memory and on a free port:
 *
 *     await using business = await testBusiness();
 *     const anna = await business.member();
 *     await business.call('stripeExpressApp/user/delete', { uid: anna.uid, password: anna.password }, anna);
 */
export async function testBusiness<C extends Clock = TestClock>(settings: Partial<Settings> = {}, clock = new TestClock() as Clock as C) {
  const owner = { email: 'owner@example.com', password: 'owner-password' };
  const business: Business = await openBusiness(
    {
      ...readSettings({ APP_DIR: process.env['APP_DIR'] }),
      dataDir: null,
      ownerEmail: owner.email,
      ownerPassword: owner.password,
      ...settings,
    },
    clock,
  );
  await business.http.listen({ port: 0, host: '127.0.0.1' });
  const url = `http://localhost:${(business.http.server.address() as AddressInfo).port}`;

  async function post(path: string, body: unknown, person?: Person) {
    const response = await fetch(url + path, {
      method: 'POST',
      headers: { 'content-type': 'application/json', ...(person && { authorization: `Bearer ${person.token}` }) },
      body: JSON.stringify(body),
    });
    const text = await response.text();
    return { status: response.status, text, body: response.headers.get('content-type')?.includes('json') ? JSON.parse(text) : null };
  }

  async function signIn({ email, password }: { email: string; password: string }): Promise<Person> {
    const { status, body, text } = await post('/accounts/sign-in', { email, password });
    if (status !== 200) throw new Error(`${email} could not sign in: ${text}`);
    return { uid: body.account.uid, email, password, token: body.token };
  }

  let members = 0;
  const connections: Connection[] = [];

  return {
    ...business,
    business,
    clock,
    url,
    post,
    signIn,
    owner: () => signIn(owner),
    /** Somebody new who is signed in, with these roles if there are any. */
    async member(...roles: Role[]): Promise<Person> {
      const person = { email: `member${++members}@example.com`, password: 'secret' };
      await business.accounts.create({ ...person, roles });
      return signIn(person);
    },
    /** Notes that these people have bought something before: what they reserve counts for everybody. */
    paidBefore: (...people: Pick<Person, 'uid'>[]) =>
      business.documents.write(people.map(({ uid }) => put(`ordersArchive/of-${uid}`, { uid, price: 5, paid: true, paymentType: 'cash' }))),
    /** The documents as this person's app has them; a guest's without one. */
    connect(person?: Person): Connection {
      const connection = createDatabase({ url, token: () => person?.token ?? null });
      connections.push(connection);
      return connection;
    },
    /** Calls a cloud function. */
    call: (path: string, body: unknown, person?: Person) => post(`/functions/${path}`, body, person),
    /** Pays by card as the app does, also what staff have asked for, and gives the payment's id. */
    async pay(person: Person, amount: number, asked = person): Promise<string> {
      const { body } = await post('/functions/stripe/intents/create', { uid: person.uid, amount: toCents(amount) }, asked);
      const { id, client_secret: clientSecret } = body.paymentIntent;
      const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
      await post('/functions/localCards/confirm', { clientSecret, card });
      await post('/functions/stripe/intents/made', { paymentIntentId: id }, person);
      return id;
    },
    async [Symbol.asyncDispose]() {
      for (const connection of connections) connection.close();
      await business.close();
    },
  };
}
