import { Location } from '@angular/common';
import { inject } from '@angular/core';
import { type ResolveFn, Router } from '@angular/router';
import { EMPTY, NEVER, from, switchMap } from 'rxjs';
import { AuthService } from './auth.service';
import { haveScriptsRun } from './staff-scripts';
import { UnsavedWork } from './unsaved';

/** For pages on which people type their password: where staff's own scripts may still listen, the app is loaded anew first. */
export const freshlyLoaded: ResolveFn<boolean> = (_route, { url }) => {
  const [auth, location, unsaved] = [inject(AuthService), inject(Location), inject(UnsavedWork)];
  const { replaceUrl } = inject(Router).currentNavigation()!.extras;
  // A guest's form that wouldn't last through it is worth more than a guest's password
  if (!haveScriptsRun() || auth.lostByReload()) return true;
  return from(unsaved.mayReload()).pipe(
    switchMap((may) => {
      if (!may) return EMPTY;
      if (replaceUrl) location.replaceState(url);
      // Who goes back is there already
      else if (location.path() !== url) location.go(url);
      auth.loadAgain();
      return NEVER;
    }),
  );
};
