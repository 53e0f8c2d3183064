import { InjectionToken, type Type } from '@angular/core';
import type { ModalOptions } from '@ionic/angular';

export interface Sheet {
  load: () => Promise<Type<unknown>>;
  options?: Partial<ModalOptions>;
  /** It is only as tall as what it holds. */
  small?: boolean;
}

/** Sheets of features that everything below them opens too, by name. The shell says where they lie, as it does for pages. */
export type SheetName = 'address' | 'cart' | 'invoice' | 'navigationHelper' | 'sequenceNote' | 'sessionLogs';

export const SHEETS = new InjectionToken<Record<SheetName, Sheet>>('sheets');
