import { inject } from '@angular/core';
import { Router } from '@angular/router';
import { isOutside } from '#domain/outside';
import { type PageModule, entryAt } from '#domain/routes';
import { openInBrowser } from '../platform/phone/browser';
import { ownAddress } from './own-address';

/**
 * Opens what staff have typed as a link: an address of the app, or one outside of it. `meanwhile` is the page that people find in the app
 * when they come back from outside.
 */
export function linkOpener() {
  const router = inject(Router);
  return async (stored: string, meanwhile?: string): Promise<void> => {
    const link = ownAddress(stored);
    const page = isOutside(link) ? meanwhile : link;
    if (page) await router.navigateByUrl(page);
    if (isOutside(link)) await openInBrowser(link);
  };
}

declare global {
  /** Made with each build: fetches all files of a page at once, which would be learnt of one after the other. Resolves when they are there. */
  var fetchPage: ((module: PageModule | 'login') => Promise<unknown>) | undefined;
  /** Staff's pages are told of once staff are here. */
  var addPages: ((staff: unknown) => void) | undefined;
  /** The files that tell which pages to fetch ahead. */
  var pagesAhead: { members: string; staff: string } | undefined;
}

/** Has the page behind a link on the device before somebody opens it: the connection may be gone by then. */
export function fetchAhead(link: string): void {
  const entry = entryAt(link);
  if (entry && 'page' in entry) void globalThis.fetchPage?.(entry.page);
}
