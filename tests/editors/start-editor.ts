import { NgComponentOutlet } from '@angular/common';
import { Component, InjectionToken, type Type, inject } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { provideRouter } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { AuthService } from '../../app/core/auth.service';
import { provideControlKit } from '../../app/core/control-kit';

const EDITOR = new InjectionToken<Type<unknown>>('editor');

@Component({
  selector: 'app-root',
  imports: [IonApp, NgComponentOutlet],
  template: `
    <ion-app>
      @if (auth.uid()) {
        <ng-container *ngComponentOutlet="editor" />
      }
    </ion-app>
  `,
})
class AppRoot {
  protected readonly auth = inject(AuthService);
  protected readonly editor = inject(EDITOR);
}

/** Shows an editor that is no page of the app to whoever is signed in. */
export function startEditor(editor: Type<unknown>) {
  // The app takes this away itself, with its first page
  document.getElementById('start')?.remove();
  bootstrapApplication(AppRoot, {
    providers: [provideControlKit(), provideRouter([]), { provide: EDITOR, useValue: editor }],
  }).catch((error: unknown) => console.error(error));
}
