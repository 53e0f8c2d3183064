import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';

/** Tells later whether people are still where they are now, and stay: a late answer takes nobody off another page, or off their way there. */
export function stillHere(router: Router): () => boolean {
  const address = router.url;
  return () => router.url === address && !router.currentNavigation();
}

/**
 * Goes back from the page on screen once something there is done, or to `otherwise` if the app was opened on it:
 *
 *     private readonly leaveAfter = pageLeaver();
 *
 *     await this.leaveAfter(this.feedback.saved(document.delete()), '/products/manager');
 */
export function pageLeaver(): (done: Promise<boolean>, otherwise: string) => Promise<void> {
  const [navigation, router] = [inject(NavController), inject(Router)];
  return async (done, otherwise) => {
    const isHere = stillHere(router);
    if ((await done) && isHere() && !(await navigation.pop())) await navigation.navigateBack(otherwise);
  };
}
