import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { openInBrowser } from '../platform/phone/browser';

/** Opens what staff have typed as a link: an address of the app, or with "http" one outside of it. */
export function linkOpener() {
  const router = inject(Router);
  return (link: string): Promise<unknown> => (link.includes('http') ? openInBrowser(link) : router.navigateByUrl(link));
}
