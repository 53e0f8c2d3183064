import { Signal, computed, inject } from '@angular/core';
import { Router } from '@angular/router';

/** The address of the page on screen, query included. */
export function currentAddress(): Signal<string> {
  const router = inject(Router);
  return computed(() => {
    router.lastSuccessfulNavigation();
    return router.url;
  });
}
