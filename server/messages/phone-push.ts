import { readFileSync } from 'node:fs';
import type { Message } from '../business.ts';
import { StartError, type Settings } from '../settings.ts';
import { fitting } from './fitting.ts';

type Push = Extract<Message, { kind: 'push' }>;

/** Hands a message to a phone system's push service. Gives false when that no longer knows the device. One `name` shows once. */
type SendToPhone = (token: string, message: Push, name?: string) => Promise<boolean>;

/** The phone systems whose push service the business has a key for. */
type PhonePush = Partial<Record<'android' | 'ios', SendToPhone>>;

export function createPhonePush({ androidPushKey, iosPushKey, appId }: Settings): PhonePush {
  return {
    ...(androidPushKey && { android: toAndroid(JSON.parse(readKey('ANDROID_PUSH_KEY', androidPushKey))) }),
    ...(iosPushKey && { ios: toIos(iosPushKey, appId) }),
  };
}

function readKey(name: string, file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    throw new StartError(`${name} names "${file}", which can't be read.`);
  }
}

/** The libraries are loaded with the first message: few businesses need both. */
function toAndroid(key: { client_email: string; private_key: string; project_id: string }): SendToPhone {
  const scopes = ['https://www.googleapis.com/auth/firebase.messaging'];
  const account = import('google-auth-library').then(({ JWT }) => new JWT({ email: key.client_email, key: key.private_key, scopes }));
  return async (token, message, name) => {
    const { image, data = {} } = message;
    const { token: access } = await (await account).getAccessToken();
    const answer = await fetch(`https://fcm.googleapis.com/v1/projects/${key.project_id}/messages:send`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${access}` },
      body: JSON.stringify({
        message: fitting(message, (title, body) => ({
          token,
          notification: { title, body, image },
          android: { notification: { tag: name } },
          data,
        })),
      }),
      signal: AbortSignal.timeout(10_000),
    });
    if (answer.ok) return true;
    if (answer.status === 404) return false;
    throw new Error(`The push service answered ${answer.status}: ${(await answer.text()).slice(0, 300)}`);
  };
}

/** The key's file is called as it was downloaded, with its own id and the team's in front: "TEAM1234.AuthKey_ABC123.p8". */
function toIos(file: string, defaultTopic: string): SendToPhone {
  const [, team, keyId] = /(\w+)\.AuthKey_(\w+)\.p8$/.exec(file) ?? [];
  if (!team || !keyId) throw new StartError('IOS_PUSH_KEY has to name a file like TEAM1234.AuthKey_ABC123.p8');
  const signingKey = readKey('IOS_PUSH_KEY', file);
  const library = import('apns2').then((apns) => ({ ...apns, client: new apns.ApnsClient({ team, keyId, signingKey, defaultTopic }) }));
  return async (token, message, name) => {
    const { ApnsError, Notification, client } = await library;
    try {
      const { data } = message;
      await client.send(fitting(message, (title, body) => new Notification(token, { alert: { title, body }, data, collapseId: name })));
      return true;
    } catch (error) {
      if (error instanceof ApnsError && (error.statusCode === 410 || error.reason === 'BadDeviceToken')) return false;
      throw error;
    }
  };
}
