import { type Signal, computed, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute, type Params, Router } from '@angular/router';
import { textOf } from '#domain/encoding';
import type { StatusbarType } from '#domain/routes';

/** The address of the page on screen, query included. */
export function currentAddress(): Signal<string> {
  const router = inject(Router);
  return computed(() => {
    router.lastSuccessfulNavigation();
    return router.url;
  });
}

/**
 * What the path of the page around the caller says: whose it is, and which of its addresses this is. That stays for as long as the
 * page lives, since the control kit makes another page for another path.
 */
export function pagePath(): { segments: readonly string[]; params: Params; get(name: string): string | null } {
  const { params, paramMap, url } = inject(ActivatedRoute).snapshot;
  return { params, segments: url.map(({ path }) => path), get: (name) => paramMap.get(name) };
}

/**
 * What stands behind the "?" in the address of the page around the caller, as a signal: the control kit takes a page up again for
 * another record. Until the page is made, that is nothing.
 */
export function pageQuery(): { get(name: string): string | null; all: Signal<Record<string, string>> } {
  const query = toSignal(inject(ActivatedRoute).queryParamMap);
  const all = computed(() => Object.fromEntries(query()?.keys.map((key) => [key, query()!.get(key) ?? '']) ?? []), {
    equal: (a, b) => textOf(a) === textOf(b),
  });
  return { get: (name) => query()?.get(name) ?? null, all };
}

/** The address at which the page around the caller was opened, query included, also while another page covers it. */
export function ownAddress(): Signal<string> {
  const [router, path] = [inject(Router), toSignal(inject(ActivatedRoute).url)];
  return computed(() => {
    path();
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
