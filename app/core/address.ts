import { Signal, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { StatusbarType } from '#domain/routes';

/** The address of the page on screen, query included. */
export function currentAddress(): Signal<string> {
  const router = inject(Router);
  return computed(() => {
    router.lastSuccessfulNavigation();
    return router.url;
  });
}

/** The type of page on screen: staff, member or sign-in. Undefined if the route table doesn't say. */
export function pageType(router: Router): StatusbarType | undefined {
  let route = router.routerState.snapshot.root;
  while (route.firstChild) route = route.firstChild;
  return route.data['statusbarType'];
}

/** Whether the app is at this address already, so that opening it would do nothing. */
export const isAt = (router: Router, route: string): boolean => router.serializeUrl(router.parseUrl(route)) === router.url;

/** Whether this is the entry address, where people wait until their start page is known. */
export const isDoor = (address: string): boolean => address === '/' || address === '/home';
