import { DOCUMENT, EnvironmentProviders, inject, makeEnvironmentProviders, provideAppInitializer } from '@angular/core';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@ionic/angular/common';
import { initialize } from '@ionic/core/components';
import { changePage } from './page-change';

// One look on every device: half as much to design, and to check
const config = { mode: 'ios', useSetInputAPI: true, focusManagerPriority: ['heading', 'banner'], navAnimation: changePage } as const;

// Icons are named in records, so they are fetched by name. Both libraries that draw them look here for the address.
const Ionicons = { map: { get: (name: string) => `svg/${name}.svg` } };

/** Like `provideIonicAngular`, without modals and popovers, which are loaded after the first screen. */
export function provideControlKit(): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: ConfigToken, useValue: config },
    provideAppInitializer(() => {
      const { classList } = inject(DOCUMENT).documentElement;
      classList.add('ion-ce');
      classList.toggle('in-frame', self !== top);
      Object.assign(window, { Ionicons });
      initialize({ ...config, focusManagerPriority: [...config.focusManagerPriority] });
    }),
    provideComponentInputBinding(),
    AngularDelegate,
  ]);
}
