/*
 * Tells the overlay code how to open each sheet by name: a function that imports its component,
 * and options where the defaults won't do. The imports run when load is called, so a sheet's code
 * isn't fetched before. A new SheetName doesn't compile until it has an entry here.
 */
import type { Sheet, SheetName } from '../platform/overlays/sheets';

export const sheets: Record<SheetName, Sheet> = {
  address: {
    load: () => import('../checkout/shipping-address-crud.modal').then((m) => m.ShippingAddressCrudModal),
    options: { cssClass: 'form-sheet' },
  },
  cart: {
    // Breakpoints 0 and 1 open it at full height and let it be dragged down until it closes.
    load: () => import('../orders/cart.component').then((m) => m.CartComponent),
    options: { breakpoints: [0, 1], initialBreakpoint: 1 },
  },
  invoice: { load: () => import('../orders/invoice.modal').then((m) => m.InvoicePage) },
  navigationHelper: { load: () => import('../kit/navigation-helper.component').then((m) => m.NavigationHelperComponent) },
  sequenceNote: {
    load: () => import('../sequences/member/sequence-note-selector.popover').then((m) => m.SequenceNoteSelectorPopover),
    small: true,
  },
  sessionLogs: {
    load: () => import('./session-logs.modal').then((m) => m.LessionLogsModal),
    options: { breakpoints: [0, 1], initialBreakpoint: 1 },
  },
};
