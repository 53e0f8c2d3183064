/** The control kit's modals, popovers and alerts. Each comes when it first opens, or after the first screen: all are a fifth of the app. */
export const controllers = {
  modals: () => import('@ionic/angular/modal-controller').then((m) => m.ModalController),
  popovers: () => import('@ionic/angular/popover-controller').then((m) => m.PopoverController),
  alerts: () => import('@ionic/angular/alert-controller').then((m) => m.AlertController),
  sheets: () => import('@ionic/angular/action-sheet-controller').then((m) => m.ActionSheetController),
  loadings: () => import('@ionic/angular/loading-controller').then((m) => m.LoadingController),
  toasts: () => import('@ionic/angular/toast-controller').then((m) => m.ToastController),
};

export type Kind = keyof typeof controllers;
export type Controller<K extends Kind> = InstanceType<Awaited<ReturnType<(typeof controllers)[K]>>>;
