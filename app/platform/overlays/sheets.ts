import { InjectionToken, type Type } from '@angular/core';
import type { ModalOptions } from '@ionic/angular';

export interface Sheet {
  load: () => Promise<Type<unknown>>;
  options?: Partial<ModalOptions>;
}

/** Sheets of features that everything below them opens too, by name. The shell says where they lie, as it does for pages. */
export type SheetName = 'address' | 'cart' | 'invoice' | 'navigationHelper' | 'sessionLogs';

export const SHEETS = new InjectionToken<Record<SheetName, Sheet>>('sheets');
