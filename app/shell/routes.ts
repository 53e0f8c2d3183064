import type { Route } from '@angular/router';
import { RouteEntry, routeTable } from '#domain/routes';
import { GuardGuard, ManagerGuard, StaffGuard } from '../core/guards';
import { mayLeave } from '../core/unsaved';
import { loadPage } from './pages';

const guards = { GuardGuard, StaffGuard, ManagerGuard };

const toRoute = (entry: RouteEntry): Route =>
  'redirectTo' in entry
    ? { ...entry, pathMatch: 'full' }
    : {
        path: entry.path,
        data: { statusbarType: entry.statusbarType },
        canDeactivate: [mayLeave],
        canActivate: entry.guard ? [guards[entry.guard]] : [],
        loadComponent: loadPage(entry.page),
      };

export const routes = routeTable.map(toRoute);
