import { PushNotifications } from '@capacitor/push-notifications';
import { isOpenApp } from '#domain/push-tokens';
import { isNative } from '../platform/phone/device';

/** By which the business's messages reach this device. Kept on it, as a phone's system tells them when it wants to. */
const key = 'pushTokens';
const mostKept = 5;
/** In ms. */
const patience = 2000;

const keptTokens = () => JSON.parse(localStorage.getItem(key) ?? '[]') as string[];

export const keepToken = (token: string) =>
  localStorage.setItem(key, JSON.stringify([...new Set([token, ...keptTokens()])].slice(0, mostKept)));

/** Has this device get no more messages, for whoever leaves it, also without a connection. Gives its tokens, for the business to forget. */
export async function stopMessages(): Promise<string[]> {
  const tokens = keptTokens();
  localStorage.removeItem(key);
  // A phone that has never registered may close the app when it is asked
  if (!tokens.every(isOpenApp)) {
    const stopped = unsubscribe().catch((error: unknown) => console.warn(error));
    await Promise.race([stopped, new Promise((resolve) => setTimeout(resolve, patience))]);
  }
  return tokens;
}

async function unsubscribe(): Promise<void> {
  if (isNative()) return PushNotifications.unregister();
  const worker = await navigator.serviceWorker?.getRegistration();
  await (await worker?.pushManager.getSubscription())?.unsubscribe();
}
