import { DOCUMENT, EnvironmentProviders, inject, makeEnvironmentProviders, provideAppInitializer } from '@angular/core';
import { AngularDelegate, ConfigToken, provideComponentInputBinding } from '@ionic/angular/common';
import { initialize } from '@ionic/core/components';
import { changePage } from './page-change';

// One look on every device: half as much to design, and to check
const config = { mode: 'ios', useSetInputAPI: true, focusManagerPriority: ['heading', 'banner'], navAnimation: changePage } as const;

/** Like `provideIonicAngular`, without modals and popovers, which are loaded after the first screen. */
export function provideControlKit(): EnvironmentProviders {
  return makeEnvironmentProviders([
    { provide: ConfigToken, useValue: config },
    provideAppInitializer(() => {
      const { classList } = inject(DOCUMENT).documentElement;
      classList.add('ion-ce');
      classList.toggle('in-frame', self !== top);
      initialize({ ...config, focusManagerPriority: [...config.focusManagerPriority] });
    }),
    provideComponentInputBinding(),
    AngularDelegate,
  ]);
}
