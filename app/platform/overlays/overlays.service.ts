import {
  EnvironmentInjector,
  Injectable,
  Injector,
  InputSignal,
  InputSignalWithTransform,
  ModelSignal,
  Type,
  createEnvironmentInjector,
  inject,
} from '@angular/core';
import { GuardsCheckEnd, Router } from '@angular/router';
import type { ActionSheetButton, AlertInput, AlertOptions, ModalOptions, PopoverOptions, ToastOptions } from '@ionic/angular';
import { presentBetweenBars } from './between-bars';
import { type Controller, type Kind, controllers } from './controllers';
import { SHEETS, type SheetName } from './sheets';

interface Overlay {
  present(): Promise<void>;
  onDidDismiss<D>(): Promise<Closed<D>>;
}

/** What a component can be given: the values of its signal inputs. */
type InputsOf<C> = {
  [
    K in keyof C as C[K] extends InputSignal<unknown> | InputSignalWithTransform<unknown, never> | ModelSignal<unknown> ? K : never
  ]?: C[K] extends InputSignalWithTransform<unknown, infer W> ? W : C[K] extends InputSignal<infer V> ? V : never;
};

/** Whatever lies over the page, also what the control kit opens by itself. It isn't `presented` any more while it goes. */
interface Layer extends HTMLElement {
  presented: boolean;
  backdropDismiss: boolean;
  dismiss(data?: unknown, role?: string): Promise<boolean>;
}

interface Closed<D> {
  data?: D;
  /** "backdrop" or "gesture" when it was closed without an answer, else what the component or the button gave. */
  role?: string;
}

/** A question with choices instead of fields to type in. */
interface Choices<Type extends 'radio' | 'checkbox', Value> extends Omit<AlertOptions, 'inputs'> {
  inputs: (AlertInput & { type: Type; value: Value })[];
}
type TextInput = AlertInput & { type?: Exclude<AlertInput['type'], 'radio' | 'checkbox'> };
type Fields = Omit<AlertOptions, 'inputs'> & { inputs?: TextInput[] };

/** Everything that opens over a page. */
@Injectable({ providedIn: 'root' })
export class Overlays {
  private readonly injector = inject(Injector);
  private readonly parent = inject(EnvironmentInjector);
  private readonly loaded: { [K in Kind]?: Promise<Controller<K>> } = {};

  constructor() {
    const router = inject(Router);
    router.events.subscribe((event) => {
      // Who was asked whether to stay may have stayed
      const goesOn = event instanceof GuardsCheckEnd && event.shouldActivate;
      if (goesOn && router.currentNavigation()?.trigger === 'popstate') void this.closeAll();
    });
  }

  /** Fetches what opens this kind. A first use without a connection fails, and may be tried again. */
  controller<K extends Kind>(kind: K): Promise<Controller<K>> {
    return (this.loaded[kind] ??= this.load(kind).catch((error: unknown) => {
      this.loaded[kind] = undefined;
      throw error;
    }) as (typeof this.loaded)[K])!;
  }

  private async load<K extends Kind>(kind: K): Promise<Controller<K>> {
    const type = (await controllers[kind]()) as Type<Controller<K>>;
    return createEnvironmentInjector([type], this.parent).get(type);
  }

  /** For what opens without a connection. */
  async loadAll(): Promise<void> {
    await Promise.all((Object.keys(controllers) as Kind[]).map((kind) => this.controller(kind)));
  }

  private readonly opening = new Set<unknown>();

  /** Ignores a second tap while the same thing is opening. */
  private async open<K extends Kind>(kind: K, what: unknown, create: (controller: Controller<K>) => Promise<Overlay>) {
    if (this.opening.has(what)) return null;
    this.opening.add(what);
    try {
      const overlay = await create(await this.controller(kind));
      await overlay.present();
      return overlay;
    } finally {
      this.opening.delete(what);
    }
  }

  private async show<D, K extends Kind = Kind>(
    kind: K,
    what: unknown,
    create: (controller: Controller<K>) => Promise<Overlay>,
  ): Promise<Closed<D>> {
    return (await this.open(kind, what, create))?.onDidDismiss<D>() ?? { role: 'backdrop' };
  }

  /** Opens a component over the page and waits for its answer. Inside, `closeModal` of this service gives it. */
  async openModal<C, D = unknown>(component: Type<C>, inputs: InputsOf<C> = {}, options: Partial<ModalOptions> = {}): Promise<Closed<D>> {
    return this.show('modals', component, (modals) => modals.create({ component, componentProps: inputs, ...options }));
  }

  /** Opens a sheet of a feature by name, which this layer can't import. */
  async openNamed<D = unknown>(name: SheetName, inputs: Record<string, unknown> = {}): Promise<Closed<D>> {
    const { load, options, small } = this.injector.get(SHEETS)[name];
    return small ? this.openSheet<unknown, D>(await load(), inputs) : this.openModal<unknown, D>(await load(), inputs, options);
  }

  /** A modal as tall as what it holds: from below on a phone, in the middle of a larger screen. */
  openSheet<C, D = unknown>(component: Type<C>, inputs: InputsOf<C> = {}): Promise<Closed<D>> {
    const phone = matchMedia('(max-width: 767px)').matches;
    return this.openModal<C, D>(component, inputs, { cssClass: 'sheet', ...(phone && { breakpoints: [0, 1], initialBreakpoint: 1 }) });
  }

  async openPopover<C, D = unknown>(
    component: Type<C>,
    inputs: InputsOf<C> = {},
    options: Partial<PopoverOptions> = {},
  ): Promise<Closed<D>> {
    return this.show('popovers', component, (popovers) => popovers.create({ component, componentProps: inputs, ...options }));
  }

  /** Uncovers the page, for whoever is taken to another one. */
  async closeAll(): Promise<void> {
    for (const kind of ['alerts', 'sheets', 'popovers', 'modals'] as const) {
      const controller = await this.loaded[kind];
      while (await controller?.dismiss(undefined, 'backdrop').catch(() => false));
    }
  }

  private top(): Layer | undefined {
    const layers = document.querySelectorAll<Layer>('ion-alert, ion-action-sheet, ion-popover, ion-modal');
    return [...layers].findLast(({ presented }) => presented);
  }

  /** Whether anything lies over the page. */
  isOpen = (): boolean => !!this.top();

  /** For Back, which takes away what was opened last. A question that needs an answer stays. */
  closeTop(): void {
    const top = this.top();
    if (top?.backdropDismiss) void top.dismiss(undefined, 'backdrop');
  }

  async topModal(): Promise<HTMLIonModalElement | undefined> {
    return (await this.controller('modals')).getTop();
  }

  async closeModal(data?: unknown, role?: string): Promise<boolean> {
    return (await this.controller('modals')).dismiss(data, role);
  }

  async closePopover(data?: unknown, role?: string): Promise<boolean> {
    return (await this.controller('popovers')).dismiss(data, role);
  }

  /** Says something that has no answer, and waits only until it is on the screen. */
  async tell(options: AlertOptions): Promise<void> {
    await this.open('alerts', `${options.header}: ${options.message}`, (alerts) => alerts.create({ ...options, buttons: ['OK'] }));
  }

  /** Waits for the answer to a question. What was typed or chosen is in `data.values`. */
  ask<Value>(options: Choices<'radio', Value>): Promise<Closed<{ values?: Value }>>;
  ask<Value>(options: Choices<'checkbox', Value>): Promise<Closed<{ values: Value[] }>>;
  ask(options: Fields): Promise<Closed<{ values: Record<string, string> }>>;
  async ask(options: AlertOptions): Promise<Closed<unknown>> {
    return this.show('alerts', `${options.header}: ${options.message}`, (alerts) => alerts.create(options));
  }

  /** What somebody types into the one field of a question, or null when they think better of it. */
  async typed(header: string, yes: string, input: TextInput, message?: string): Promise<string | null> {
    const { data, role } = await this.ask({
      header,
      message,
      inputs: [{ name: 'text', type: 'text', ...input, attributes: { 'aria-label': header, ...input.attributes } }],
      buttons: [
        { text: 'Cancel', role: 'cancel', cssClass: 'secondary' },
        { text: yes, role: 'done' },
      ],
    });
    return role === 'done' ? (data?.values['text'] ?? '') : null;
  }

  /** True when the person chose the button that does it. */
  async confirm(header: string, message: string, yes: string, no = 'Cancel'): Promise<boolean> {
    const { role } = await this.ask({
      header,
      message,
      cssClass: 'keeps-line-breaks',
      buttons: [
        { text: no, role: 'cancel' },
        { text: yes, role: 'confirm' },
      ],
    });
    return role === 'confirm';
  }

  /** A list of choices from below; each button's `handler` runs, and the role of the chosen one comes back. */
  async choose(header: string, buttons: ActionSheetButton[], subHeader?: string): Promise<Closed<unknown>> {
    return this.show('sheets', header, (sheets) => sheets.create({ header, subHeader, buttons }));
  }

  /** A note that goes by itself. It is on the screen when this resolves. */
  async toast(options: ToastOptions): Promise<HTMLIonToastElement> {
    const toast = await (await this.controller('toasts')).create({ color: 'dark', ...options });
    await presentBetweenBars(toast);
    return toast;
  }

  /** The same. Gives the role with which it went. */
  async note(options: ToastOptions): Promise<string | undefined> {
    return (await (await this.toast(options)).onDidDismiss()).role;
  }

  /** Covers the screen while the work runs, and takes the cover away however it ends. */
  async busy<T>(work: (say: (message: string) => void) => Promise<T>, message?: string): Promise<T> {
    const cover = await this.cover(message);
    try {
      return await work((text) => (cover.message = text));
    } finally {
      await cover.dismiss();
    }
  }

  private async cover(message?: string): Promise<HTMLIonLoadingElement> {
    // Blocks taps until the cover has appeared.
    const shown = new AbortController();
    const ignore = (event: Event) => {
      event.preventDefault();
      event.stopPropagation();
    };
    addEventListener('click', ignore, { capture: true, signal: shown.signal });
    try {
      const cover = await (await this.controller('loadings')).create({ message });
      await cover.present();
      return cover;
    } finally {
      shown.abort();
    }
  }
}
