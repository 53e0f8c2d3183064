import type { NavController } from '@ionic/angular/nav-controller';

/** Leads back to where the person came from; whoever opened the page directly goes to `otherwise`. */
export async function leavePage(navigation: NavController, otherwise: string): Promise<void> {
  if (!(await navigation.pop())) await navigation.navigateBack(otherwise);
}
