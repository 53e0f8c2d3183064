/*
 * Turns the domain's route table into Angular routes. A redirect keeps its own fields and has to
 * match the full path. A page gets the leave check, the guard its entry names, if there is one,
 * and a component loaded on demand; the pages on the password list also resolve freshlyLoaded
 * before they open.
 */
import type { Route } from '@angular/router';
import { type PageModule, RouteEntry, routeTable } from '#domain/routes';
import { freshlyLoaded } from '../core/fresh-page';
import { GuardGuard, ManagerGuard, StaffGuard } from '../core/guards';
import { isGuarded, mayLeave } from '../core/unsaved';
import { loadPage } from './pages';

/**
 * Route entries name their guard by string, so the keys here have to equal those names.
 */
const guards = { GuardGuard, StaffGuard, ManagerGuard };

/** Where people type their password, or the keys that members' money follows. */
const passwordPages: readonly PageModule[] = [
  'SigninPageModule',
  'UserVerificationModule',
  'UserSegmentPageModule',
  'UserDetailPageModule',
  'UserImporterModule',
  'SubscriptionsManagerModule',
  'SegmentMemberReportModule',
  'SubcontrolsModule',
  'SetupStripePageModule',
  'WizardPageModule',
  'AssetManagerModule',
  'AssetCrudModule',
  'PackageManagerModule',
  'PackageCrudModule',
];

const toRoute = (entry: RouteEntry): Route =>
  'redirectTo' in entry
    ? { ...entry, pathMatch: 'full' }
    : {
        path: entry.path,
        data: { statusbarType: entry.statusbarType },
        canDeactivate: [mayLeave],
        runGuardsAndResolvers: isGuarded,
        canActivate: entry.guard ? [guards[entry.guard]] : [],
        resolve: passwordPages.includes(entry.page) ? { fresh: freshlyLoaded } : {},
        loadComponent: loadPage(entry.page),
      };

export const routes = routeTable.map(toRoute);
