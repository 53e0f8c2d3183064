/*
 * Runs the iOS sender against a stubbed `ApnsClient.prototype.send`, so no request goes out. The
 * stub notes the byte size of each payload, then throws the refusal held in `refusal`, which the
 * loops reassign before each send. A refusal must give either false, for a device that is gone, or
 * an error.
 */
import assert from 'node:assert/strict';
import { mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { ApnsClient, ApnsError, type Notification } from 'apns2';
import { readSettings } from '../settings.ts';
import { createPhonePush } from './phone-push.ts';

test('an iPhone is forgotten when it is gone, not when the business’s own settings are wrong, and gets long news', async (context) => {
  // The name has to match the pattern from which `toIos` takes team and key id, and the file must
  // exist, as it is read at creation.
  const iosPushKey = join(await mkdtemp(join(tmpdir(), 'keys-')), 'TEAM1234.AuthKey_ABC123.p8');
  await writeFile(iosPushKey, 'key');
  const { ios } = createPhonePush({ ...readSettings({}), iosPushKey, appId: 'com.example.studio' });
  const sizes: number[] = [];
  let refusal: [number, string] | null = null;
  context.mock.method(ApnsClient.prototype, 'send', async (notification: Notification) => {
    sizes.push(Buffer.byteLength(JSON.stringify(notification.buildApnsOptions())));
    if (refusal) throw new ApnsError({ statusCode: refusal[0], notification, response: { reason: refusal[1], timestamp: 0 } });
    return notification;
  });
  // In JSON each repeat takes 11 bytes, nine for the characters and two for the escaped line
  // break, so 999 make 10,989.
  const send = () => ios!('phone', { kind: 'push', to: 'anna', title: 'New', text: '夏祭り\n'.repeat(999), data: { route: '/profile' } });
  assert.equal(await send(), true);
  // The lower bound catches a text cut far shorter than necessary.
  assert.ok(sizes[0]! > 3500 && sizes[0]! <= 4096, `${sizes[0]} bytes`);
  for (refusal of [
    [410, 'Unregistered'],
    [410, 'ExpiredToken'],
    [400, 'BadDeviceToken'],
  ] as [number, string][]) {
    assert.equal(await send(), false, refusal[1]);
  }
  for (refusal of [
    [400, 'DeviceTokenNotForTopic'],
    [403, 'InvalidProviderToken'],
  ] as [number, string][]) {
    await assert.rejects(send(), new RegExp(refusal[1]));
  }
});
