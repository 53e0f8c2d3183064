import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { isOutside } from '#domain/outside';
import { openInBrowser } from '../platform/phone/browser';

/**
 * Opens what staff have typed as a link: an address of the app, or one outside of it. `meanwhile` is the page that people find in the app
 * when they come back from outside.
 */
export function linkOpener() {
  const router = inject(Router);
  return async (link: string, meanwhile?: string): Promise<void> => {
    if (isOutside(link)) await openInBrowser(link);
    const page = isOutside(link) ? meanwhile : link;
    if (page) await router.navigateByUrl(page);
  };
}
