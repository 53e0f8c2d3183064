import { Injectable, effect, inject, signal } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { SwPush } from '@angular/service-worker';
import { PushNotifications } from '@capacitor/push-notifications';
import { filter, firstValueFrom } from 'rxjs';
import type { Data } from '#domain/documents';
import { isOutside } from '#domain/outside';
import { openAppToken, tokenOf } from '#domain/push-tokens';
import { isChatOpen } from '#domain/support';
import { environment } from '../environment';
import { DATABASE } from '../platform/hosts';
import { openInBrowser } from '../platform/phone/browser';
import { devicePlatforms, isNative } from '../platform/phone/device';
import { Overlays } from '../platform/overlays/overlays.service';
import { AuthService } from './auth.service';
import { live } from './live';

/** A message for an app that is open in a browser without a push service. */
interface OpenAppMessage {
  id: string;
  title: string;
  text: string;
  data: Data;
}

/** How long a message stays at least, in ms. Whoever then goes to another page has read it, and needs what it covers. */
const readingTime = 4000;

/** Registers this device for the business's messages, and opens what a tapped one is about. */
@Injectable({ providedIn: 'root' })
export class FcmService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly webPush = inject(SwPush);

  /** Null until a browser has said that it has one for this app. */
  serviceWorkerPresent: boolean | null = null;

  private readonly openAppToken = signal<string | null>(null);
  private readonly openAppMessages = live(() => {
    const [uid, token] = [this.auth.uid(), this.openAppToken()];
    return uid && token ? this.database.collection<OpenAppMessage>(`users/${uid}/pushTokens/${token}/messages`) : null;
  }, []);
  private readonly shown = new Set<string>();
  private turn = Promise.resolve();
  private monitoring = false;
  private listening = false;

  constructor() {
    effect(() => {
      for (const message of this.openAppMessages()) {
        if (this.shown.has(message.id)) continue;
        this.shown.add(message.id);
        // One after the other, so that they don't cover each other.
        const show = () => this.show(message);
        this.turn = this.turn.then(show, show);
      }
    });
  }

  /** Asks for permission, then lets the business know how to reach this device. */
  async getToken(): Promise<void> {
    if (isNative()) {
      const { phones } = await this.pushKey();
      if (!devicePlatforms().some((platform) => phones.includes(platform))) return this.listenWhileOpen();
      // The token comes as an event
      this.monitorTokenRefresh();
      const { receive } = await PushNotifications.requestPermissions();
      if (receive !== 'granted') return this.listenWhileOpen();
      return PushNotifications.register();
    }
    this.serviceWorkerPresent = !!(await navigator.serviceWorker?.getRegistration()) && this.webPush.isEnabled;
    if (!this.serviceWorkerPresent || !('Notification' in window)) return this.listenWhileOpen();
    if (Notification.permission !== 'granted') {
      // Many never answer the question.
      await this.listenWhileOpen();
      if ((await Notification.requestPermission()) !== 'granted') return;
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
    const record = { token, userId: uid, platforms: devicePlatforms(), time: new Date() };
    await this.database.doc(`users/${uid}/pushTokens/${token}`).set(record);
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

  /** The device shows messages itself from now on: each once. */
  private async stopListening(): Promise<void> {
    const [uid, kept] = [this.auth.uid(), localStorage.getItem('openAppToken')];
    if (!uid || !kept) return;
    await this.database.doc(`users/${uid}/pushTokens/${kept}`).delete();
    localStorage.removeItem('openAppToken');
  }

  private async show({ id, title, text, data }: OpenAppMessage): Promise<void> {
    // Somebody else may have signed in meanwhile
    if (!this.openAppMessages().some((message) => message.id === id)) return;
    const stored = this.database.doc(`users/${this.auth.uid()}/pushTokens/${this.openAppToken()}/messages/${id}`);
    // No message if this chat is open.
    if (isChatOpen(this.router.url, data?.['route'])) return stored.delete();
    // A running sequence may have its button there
    const isTaken = document.querySelector<HTMLIonToastElement>('ion-toast.stays')?.position === 'bottom';
    const toast = await this.overlays.toast({
      header: title,
      message: text,
      position: isTaken ? 'top' : 'bottom',
      cssClass: 'message',
      duration: 8000,
      swipeGesture: 'vertical',
      buttons: [
        ...(data?.['route'] ? [{ icon: 'chevron-forward', role: 'open', htmlAttributes: { 'aria-label': 'Open' } }] : []),
        { icon: 'close', role: 'cancel', htmlAttributes: { 'aria-label': 'Close' } },
      ],
    });
    toast.addEventListener('click', () => void toast.dismiss(undefined, 'open'));
    const shownAt = Date.now();
    const moves = this.router.events.pipe(filter((event) => event instanceof NavigationEnd)).subscribe(() => {
      setTimeout(() => void toast.dismiss(), shownAt + readingTime - Date.now());
    });
    await stored.delete();
    const { role } = await toast.onDidDismiss();
    moves.unsubscribe();
    if (role === 'open') await this.follow(data);
  }

  /** Opens the address that a message names. It is home from then on. */
  private async follow(data: Data | null | undefined): Promise<void> {
    if (typeof data?.['route'] !== 'string') return;
    await this.overlays.closeAll();
    await (isOutside(data['route']) ? openInBrowser(data['route']) : this.auth.open(data['route']));
  }
}

const toToken = (subscription: PushSubscription) => tokenOf(subscription.toJSON() as Parameters<typeof tokenOf>[0]);
