import { EnvironmentInjector, Injectable, createEnvironmentInjector, inject } from '@angular/core';
import { ActionSheetController } from '@ionic/angular/action-sheet-controller';
import { AlertController } from '@ionic/angular/alert-controller';
import { LoadingController } from '@ionic/angular/loading-controller';
import { ModalController } from '@ionic/angular/modal-controller';
import { PopoverController } from '@ionic/angular/popover-controller';
import { ToastController } from '@ionic/angular/toast-controller';

/** The control kit's side of everything that opens over a page. A fifth of the app, so it comes after the first screen. */
@Injectable({ providedIn: 'root' })
export class OverlayControls {
  private readonly injector = createEnvironmentInjector([ModalController, PopoverController], inject(EnvironmentInjector));
  readonly modals = this.injector.get(ModalController);
  readonly popovers = this.injector.get(PopoverController);
  readonly alerts = inject(AlertController);
  readonly sheets = inject(ActionSheetController);
  readonly loadings = inject(LoadingController);
  readonly toasts = inject(ToastController);
}
