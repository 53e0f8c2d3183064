/*
 * Checks what is taken out of console lines and addresses before they are kept, and how captured
 * lines are ordered. `logLine` runs `withoutSignIn` before its own patterns, so the address rules
 * tested further down also decide what a log line holds.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { logLine, sortLogs, type LogType } from './session-logs.ts';
import { isFrom, isPreview, sentSignIn, withoutSignIn } from './start-address.ts';

test('no password, token or client secret is captured, and the rest of the line is', () => {
  const secrets = ['hunter2', 'k2J9', '4f0a9c7d2b', 'Rm9vYmFyQmF6'];
  // Known by its form alone: three parts joined by dots, of at least 10, 10 and 20 characters. The
  // last part takes no dot, so the full stop of the sentence stays.
  const token = 'Ab12Cd34Ef56Gh78Ij90.1900000000000.dGhpcyBpcyBub3QgYSByZWFsIHNpZ25hdHVyZSwganVzdCBh';
  const lines: [unknown[], string][] = [
    [['{"email":"a@b.c","password":"hunter2 \\" k2J9"}'], '{"email":"a@b.c","password":[hidden]}'],
    [['token=hunter2&x=1'], 'token=[hidden]&x=1'],
    [['Confirming pi_1Ab_secret_4f0a9c7d2b now'], 'Confirming pi_1Ab_secret_[hidden] now'],
    [[`Sent ${token}.`], 'Sent [hidden].'],
    [['Authorization: Bearer Rm9vYmFyQmF6'], 'Authorization: Bearer [hidden]'],
    [[new Error('No route for /sign?autoSigninEmail=a%40b.c&autoSigninPassword=hunter2&x=1')], 'Error: No route for /sign?x=1'],
    [['Key sk_live_4f0a9c7d2b'], 'Key [hidden]'],
    [['a', 'b', null, { toString: null }], 'a,b,null,[object Object]'],
    [['The password is too short. See https://studio.example.com/help'], 'The password is too short. See https://studio.example.com/help'],
  ];
  for (const [values, line] of lines) assert.equal(logLine(values), line);
  // All values joined into one line, where a pattern could match differently beside its
  // neighbours.
  assert.ok(!secrets.some((secret) => logLine(lines.flatMap(([values]) => values)).includes(secret)));
});

test('lines of the same moment are listed by their type', () => {
  const entry = (type: LogType, milliseconds: number) => ({ log: type, type, time: new Date(milliseconds) });
  // At 7 ms `err` comes in before `log`, yet goes out after it: entries are grouped in the order
  // of `logTypes` first, and the stable sort by time keeps that order.
  const sorted = sortLogs([entry('event', 5), entry('err', 7), entry('log', 7), entry('route', 1)]);
  assert.deepEqual(
    sorted.map(({ type }) => type),
    ['route', 'event', 'log', 'err'],
  );
});

test('the sign-in leaves the address wherever it stands in it', () => {
  const addresses: [string, string][] = [
    ['https://a.b/?autoSigninEmail=x%40y.z&autoSigninPassword=p%26q+r#/home', 'https://a.b/#/home'],
    ['https://a.b/#/signin?autoSigninEmail=x%40y.z&emulator=true&autoSigninPassword=p%26q+r', 'https://a.b/#/signin?emulator=true'],
    ['/signin?emulator=true&autoSigninEmail=x%40y.z&autoSigninPassword=p%26q+r', '/signin?emulator=true'],
  ];
  for (const [address, clean] of addresses) {
    assert.equal(withoutSignIn(address), clean);
    // A plus becomes a space before the percent signs are decoded, so `p%26q+r` reads as `p&q r`.
    assert.deepEqual(sentSignIn(address), { email: 'x@y.z', password: 'p&q r' });
    assert.equal(isPreview(address), address.includes('emulator'));
  }
  assert.equal(sentSignIn('/signin?autoSigninEmail=x%40y.z'), null);
});

test('only the account site sends people here to be signed in', () => {
  const site = 'https://account.example.com/start';
  // Origins are compared, so the path is ignored, but scheme and whole host must match. An empty
  // place can't be parsed and is passed over.
  const cases: [site: string | null, places: string[], isFrom: boolean][] = [
    [site, ['https://account.example.com/'], true],
    [site, ['', 'https://account.example.com'], true],
    [site, [''], false],
    [site, ['https://account.example.com.evil.example/', 'http://account.example.com'], false],
    [null, ['', 'https://app.example.com/'], false],
  ];
  for (const [site, places, expected] of cases) assert.equal(isFrom(site, places), expected, places.join());
});
