import { EnvironmentInjector, Injectable, createEnvironmentInjector, inject } from '@angular/core';
import { GuardsCheckEnd, Router } from '@angular/router';
import { ActionSheetController } from '@ionic/angular/action-sheet-controller';
import { AlertController } from '@ionic/angular/alert-controller';
import { LoadingController } from '@ionic/angular/loading-controller';
import { ModalController } from '@ionic/angular/modal-controller';
import { PopoverController } from '@ionic/angular/popover-controller';
import { ToastController } from '@ionic/angular/toast-controller';

/** The control kit's modals, popovers and alerts. Loaded after the first screen, as they are a fifth of the app. */
@Injectable({ providedIn: 'root' })
export class OverlayControls {
  private readonly injector = createEnvironmentInjector([ModalController, PopoverController], inject(EnvironmentInjector));
  readonly modals = this.injector.get(ModalController);
  readonly popovers = this.injector.get(PopoverController);
  readonly alerts = inject(AlertController);
  readonly sheets = inject(ActionSheetController);
  readonly loadings = inject(LoadingController);
  readonly toasts = inject(ToastController);

  constructor() {
    const router = inject(Router);
    router.events.subscribe((event) => {
      // Who was asked whether to stay may have stayed
      const goesOn = event instanceof GuardsCheckEnd && event.shouldActivate;
      if (goesOn && router.currentNavigation()?.trigger === 'popstate') void this.closeAll();
    });
  }

  /** Whoever goes back leaves what lies over the page as well. */
  async closeAll(): Promise<void> {
    for (const controller of [this.alerts, this.sheets, this.popovers, this.modals]) {
      while (await controller.dismiss(undefined, 'backdrop').catch(() => false));
    }
  }
}
