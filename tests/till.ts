import type { Person } from './person.ts';

/** Presses what ends a sale at the till, whatever it says. */
export const submitSale = ({ page }: Person) =>
  page.locator('app-pos-review > ion-button').filter({ visible: true }).getByRole('button').click();
