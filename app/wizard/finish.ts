import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { appLinksPath, linkTaken, newAppLink } from '#domain/app-links';
import { newsMembership } from '#domain/location-news';
import { wizardRoute } from '#domain/wizard';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { FcmService } from '../core/fcm.service';
import { lookSaver } from '../core/look-saver';
import { ThemeService } from '../core/theme.service';
import { TuvoService } from '../core/tuvo.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { environment } from '../environment';
import type { ThemeSettings } from '#domain/theme';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { isNative } from '../platform/phone/device';

/** Ends the set-up: the app is its staff's from now on, and they begin at the dashboard. False when that can't be stored. */
export function finishing() {
  const analytics = inject(AnalyticsService);
  const auth = inject(AuthService);
  const connector = inject(TuvoService);
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const messages = inject(FcmService);
  const overlays = inject(Overlays);
  const router = inject(Router);
  const save = lookSaver();
  const theme = inject(ThemeService);

  /** Nobody starts in the wizard any more. Others may be editing the rules. */
  const removeHomepage = () =>
    database.transaction(async (transaction) => {
      const { homepages } = (await transaction.get<ThemeSettings>('theme/theme')) ?? {};
      const last = homepages?.findLastIndex(({ route }) => route === wizardRoute) ?? -1;
      if (last >= 0) transaction.merge('theme/theme', { homepages: homepages!.toSpliced(last, 1) });
    });

  /** One that has nothing in it stays away. */
  function showMenus(): Promise<void> {
    const [booleanfeaturemenuhidden, booleanutilitymenuhidden] = [!theme.pages().length, !theme.utilities().length];
    theme.defaults.update((variables) => ({ ...variables, booleanfeaturemenuhidden, booleanutilitymenuhidden }));
    return save.variables();
  }

  /** Somebody may have the name already. Staff choose another one when they want to share the app. */
  async function createLink(): Promise<void> {
    const link = newAppLink(connector.appId, {
      linkId: environment.appName.toLowerCase().replaceAll(' ', ''),
      appName: environment.appName,
      description: 'Welcome to our app. Press to select the platform you would like to use.',
      firebaseProject: environment.backendConfig.projectId,
    });
    await connector.firestore
      .collection(appLinksPath)
      .add(link)
      .catch((error: Error) => {
        if (error.message !== linkTaken) throw error;
      });
  }

  /** Whoever sets the app up hears of what happens in it. */
  async function enableStaffNotifications(location: string): Promise<void> {
    if (!isNative() && 'Notification' in window && Notification.permission !== 'granted') void messages.getToken().catch(console.warn);
    const membership = newsMembership(location);
    await database.doc(`users/${auth.uid()}/groups/${membership.id}`).set(membership);
  }

  return async (location: string | null): Promise<boolean> => {
    const done = await overlays.busy(async () => {
      if (!(await feedback.saved(removeHomepage().then(showMenus)))) return false;
      const rest = [
        createLink(),
        connector.wizardCompleted(),
        analytics.uploadLogs(),
        ...(location ? [enableStaffNotifications(location)] : []),
      ];
      for (const outcome of await Promise.allSettled(rest)) if (outcome.status === 'rejected') console.error(outcome.reason);
      return true;
    }, 'Completing setup...');
    if (!done) return false;
    theme.homeRoute.set('/controls');
    // The dashboard takes "demo" out of its address, which ends this navigation as if it had failed
    await router.navigateByUrl('/controls?demo=quick', { replaceUrl: true });
    return true;
  };
}
