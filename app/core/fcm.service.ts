import { Injectable, effect, inject, signal, untracked } from '@angular/core';
import { SwPush } from '@angular/service-worker';
import { PushNotifications } from '@capacitor/push-notifications';
import { firstValueFrom } from 'rxjs';
import type { Data } from '#domain/documents';
import { isOutside } from '#domain/outside';
import { openAppToken, tokenOf } from '#domain/push-tokens';
import { environment } from '../environment';
import { DATABASE } from '../platform/hosts';
import { openInBrowser } from '../platform/phone/browser';
import { devicePlatforms, isNative } from '../platform/phone/device';
import { Overlays } from '../platform/overlays/overlays.service';
import { AuthService } from './auth.service';
import { everyMinute } from './clock';
import { ownAddress } from './own-address';
import { keepToken } from './own-push-tokens';

/** What keeps messages from this device while the app is closed, as far as its member can change it. */
type Hindrance = 'not asked' | 'refused' | 'not on the home screen';

const ways = {
  refused: 'They are blocked on this device. Allow notifications for this app in the settings of your phone or browser, and open it again.',
  'not on the home screen':
    'On an iPhone or iPad they come once this app is on your home screen. Press “Share”, then “Add to Home Screen”, and open it from there.',
};

/** Registers this device for the business's messages, and opens what a tapped one is about. */
@Injectable({ providedIn: 'root' })
export class FcmService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  private readonly webPush = inject(SwPush);

  /** Null until a browser has said that it has one for this app. */
  serviceWorkerPresent: boolean | null = null;

  /** The name under which this device has messages that only the open app can show. */
  readonly openAppToken = signal<string | null>(null);
  /** Null also where nothing can be done about it. */
  readonly hindrance = signal<Hindrance | null>(null);
  private monitoring = false;
  private listening = false;
  private saved: { token: string; day: string } | null = null;

  constructor() {
    // An app may stay open for months, and what comes to a device that nobody uses any more is mailed, too
    effect(() => {
      const day = everyMinute().toDateString();
      const { saved } = this;
      if (saved && saved.day !== day && !document.hidden)
        untracked(() => void this.saveToken(saved.token).catch((error: unknown) => console.warn(error)));
    });
    if (isNative()) return;
    const look = () => void this.findHindrance();
    look();
    // Who has changed the browser's settings comes back from there
    addEventListener('focus', look);
  }

  private async findHindrance(): Promise<void> {
    this.serviceWorkerPresent = this.webPush.isEnabled && !!(await navigator.serviceWorker?.getRegistration().catch(() => null));
    this.hindrance.set(this.hindranceNow());
  }

  private hindranceNow(): Hindrance | null {
    const names = devicePlatforms();
    // No browser asks for a page inside of another one
    if (self !== top) return null;
    if (!('Notification' in window)) return names.includes('ios') && !names.includes('pwa') ? 'not on the home screen' : null;
    if (!this.serviceWorkerPresent || !('PushManager' in window)) return null;
    return ({ default: 'not asked', denied: 'refused', granted: null } as const)[Notification.permission];
  }

  /** To be called in answer to a tap: without one, Firefox and Safari ask nobody. Where asking doesn't help, people read what does. */
  async allow(): Promise<void> {
    const hindrance = this.hindrance();
    if (!hindrance) return;
    if (hindrance !== 'not asked') return this.overlays.tell({ header: 'Notifications', message: ways[hindrance] });
    if (await this.ask()) await this.getToken();
  }

  private async ask(): Promise<boolean> {
    await Notification.requestPermission();
    await this.findHindrance();
    return Notification.permission === 'granted';
  }

  /** Asks for permission, then lets the business know how to reach this device. */
  async getToken(): Promise<void> {
    if (isNative()) {
      const { phones } = await this.pushKey();
      if (!devicePlatforms().some((platform) => phones.includes(platform))) return this.listenWhileOpen();
      // The token comes as an event
      this.monitorTokenRefresh();
      const { receive } = await PushNotifications.requestPermissions();
      this.hindrance.set(receive === 'granted' ? null : 'refused');
      if (receive !== 'granted') return this.listenWhileOpen();
      return PushNotifications.register();
    }
    await this.findHindrance();
    if (!this.serviceWorkerPresent || !('Notification' in window)) return this.listenWhileOpen();
    if (Notification.permission !== 'granted') {
      // Many never answer the question.
      await this.listenWhileOpen();
      if (!(await this.ask())) return;
    }
    try {
      await this.saveToken(await this.subscribe());
      await this.stopListening();
    } catch (error) {
      console.warn('This browser has no push service. Messages arrive while the app is open.', error);
      await this.listenWhileOpen();
    }
  }

  async clearBadges(): Promise<void> {
    if (isNative()) await PushNotifications.removeAllDeliveredNotifications();
  }

  /** Saves every new token that the device is given. */
  monitorTokenRefresh(): void {
    if (this.monitoring) return;
    this.monitoring = true;
    if (isNative())
      void PushNotifications.addListener('registration', ({ value }) => void this.saveToken(value).then(() => this.stopListening()));
    else if (this.webPush.isEnabled) {
      this.webPush.subscription.subscribe((subscription) => subscription && void this.saveToken(toToken(subscription)));
    }
  }

  listenToNotifications(): void {
    if (this.listening) return;
    this.listening = true;
    if (isNative()) {
      void PushNotifications.addListener('pushNotificationReceived', (notification) => console.log(notification.title));
      void PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) => void this.follow(notification.data));
    } else if (this.webPush.isEnabled) {
      this.webPush.notificationClicks.subscribe(({ notification }) => void this.follow(notification.data));
    }
  }

  async saveToken(token: string): Promise<void> {
    const uid = this.auth.uid();
    if (!uid) return;
    keepToken(token);
    const record = { token, userId: uid, platforms: devicePlatforms(), time: new Date() };
    await this.database.doc(`users/${uid}/pushTokens/${token}`).set(record);
    this.saved = { token, day: record.time.toDateString() };
  }

  private async pushKey(): Promise<{ publicKey: string; phones: string[] }> {
    return (await fetch(`${environment.backendURL}/push/key`)).json();
  }

  private async subscribe(): Promise<string> {
    const { publicKey } = await this.pushKey();
    const ask = () => this.webPush.requestSubscription({ serverPublicKey: publicKey });
    const subscription = await ask().catch(async (error: unknown) => {
      // An old subscription for another key has to be removed first.
      if (!(await firstValueFrom(this.webPush.subscription))) throw error;
      await this.webPush.unsubscribe();
      return ask();
    });
    return toToken(subscription);
  }

  private async listenWhileOpen(): Promise<void> {
    const kept = localStorage.getItem('openAppToken') ?? openAppToken(this.database.newId());
    localStorage.setItem('openAppToken', kept);
    await this.saveToken(kept);
    this.openAppToken.set(kept);
  }

  /** The device shows messages itself from now on: each once. What came before is still to be read. */
  private async stopListening(): Promise<void> {
    const [uid, kept] = [this.auth.uid(), localStorage.getItem('openAppToken')];
    if (!uid || !kept) return;
    const device = this.database.doc(`users/${uid}/pushTokens/${kept}`);
    await device.delete();
    this.openAppToken.set(kept);
    if ((await device.collection('messages').get()).length === 0) localStorage.removeItem('openAppToken');
  }

  /** Opens the address that a message names. It is home from then on. */
  async follow(data: Data | null | undefined): Promise<void> {
    if (typeof data?.['route'] !== 'string') return;
    const route = ownAddress(data['route']);
    await this.overlays.closeAll();
    await (isOutside(route) ? openInBrowser(route) : this.auth.open(route));
  }
}

const toToken = (subscription: PushSubscription) => tokenOf(subscription.toJSON() as Parameters<typeof tokenOf>[0]);
