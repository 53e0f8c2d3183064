import type { NavController } from '@ionic/angular/nav-controller';

/** Goes back, or to `otherwise` if the app was opened on this page. */
export async function leavePage(navigation: NavController, otherwise: string): Promise<void> {
  if (!(await navigation.pop())) await navigation.navigateBack(otherwise);
}
