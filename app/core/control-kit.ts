import { DOCUMENT, EnvironmentProviders, inject, makeEnvironmentProviders, provideAppInitializer } from '@angular/core';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@ionic/angular/common';
import { initialize } from '@ionic/core/components';
import { changePage } from './page-change';

// One look on every device: half as much to design, and to check
const config = { mode: 'ios', useSetInputAPI: true, focusManagerPriority: ['heading', 'banner'], navAnimation: changePage } as const;

// Icons are named in records, so they are fetched by name. Both libraries that draw them look here for the address.
const Ionicons = { map: { get: (name: string) => `svg/${name}.svg` } };

/** Whoever is led to a field can type at once. Forms call `focus()`, which does nothing on the frame that these have around theirs. */
function focusFields() {
  for (const name of ['ion-input', 'ion-textarea']) {
    void customElements.whenDefined(name).then(({ prototype }) => {
      prototype.focus = function (this: HTMLIonInputElement) {
        void this.setFocus();
      };
    });
  }
}

/** Like `provideIonicAngular`, without modals and popovers, which are loaded after the first screen. */
export function provideControlKit(): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: ConfigToken, useValue: config },
    provideAppInitializer(() => {
      const { classList } = inject(DOCUMENT).documentElement;
      classList.add('ion-ce');
      classList.toggle('in-frame', self !== top);
      Object.assign(window, { Ionicons });
      focusFields();
      initialize({ ...config, focusManagerPriority: [...config.focusManagerPriority] });
    }),
    provideComponentInputBinding(),
    AngularDelegate,
  ]);
}
