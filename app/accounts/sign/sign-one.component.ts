/*
 * Shows a logo or the welcome text above two buttons, and opens the chosen form as a modal sheet.
 * The sheet's code is loaded by a dynamic import, so it stays out of the landing's first load.
 * After the first render the same import runs ahead of time, together with the modal controller,
 * so that a press finds both loaded or on their way.
 */
import { Component, afterNextRender, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ThemeService } from '../../core/theme.service';
import { SignService } from '../sign.service';
import { SignWelcomeComponent } from './sign-welcome.component';

/** A landing with two ways in, each a sheet over it. */
@Component({
  selector: 'app-sign-one',
  imports: [IonButton, SignWelcomeComponent],
  template: `
    <button type="button" title="Menu" (click)="sign.handleHeadingPress()">
      @if (theme.images().signinlogo; as logo) {
        <img [src]="logo" alt="" />
      } @else {
        <app-sign-welcome />
      }
    </button>
    <div class="ways" data-foot>
      <ion-button size="large" expand="block" (click)="open('signup')">Sign up</ion-button>
      <ion-button size="large" expand="block" fill="outline" (click)="open('signin')"> Sign in </ion-button>
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      justify-content: space-between;
      min-height: 100%;
      padding: calc(var(--space-16) + var(--ion-safe-area-top, 0px)) var(--space-16)
        calc(var(--space-16) + var(--ion-safe-area-bottom, 0px));
    }
    button {
      background: none;
      color: inherit;
      font: inherit;
    }
    img,
    app-sign-welcome {
      margin-top: 16vh;
    }
    img {
      width: clamp(140px, 42%, 260px);
    }
    .ways {
      display: flex;
      flex-wrap: wrap;
      gap: 0 var(--space-12);
      width: 100%;
      max-width: var(--width-form);
      margin: 0 auto;
    }
    .ways ion-button {
      flex: 1;
      min-width: fit-content;
    }
    @media (max-height: 600px) {
      img {
        display: none;
      }
    }
  `,
})
export class SignOneComponent {
  protected readonly sign = inject(SignService);
  protected readonly theme = inject(ThemeService);
  private readonly overlays = inject(Overlays);
  /**
   * Safe to call repeatedly, as the module system keeps a loaded module: the call after the first
   * render and the one in open share one load. A static import of the component would pull both
   * forms into the landing's code.
   */
  private readonly sheet = () => import('./sign-sheet.component').then((m) => m.SignSheetComponent);

  /**
   * The timeout puts the loading behind the render that has just finished. A failure here is
   * swallowed because nobody has asked for a sheet yet; open calls the import itself and doesn't
   * rely on this one.
   */
  constructor() {
    // One of them is the next thing that people press
    afterNextRender(() => setTimeout(() => Promise.all([this.overlays.controller('modals'), this.sheet()]).catch(() => undefined)));
  }

  protected async open(form: 'signin' | 'signup') {
    const cssClass = form === 'signin' ? ['form-sheet', 'short'] : 'form-sheet';
    // SigninPage puts its own element into presentingElement when it is constructed, which is
    // before this landing exists in its template. The form name reaches the sheet as its required
    // input, and 'signin' also gets the class 'short'.
    await this.overlays.openModal(await this.sheet(), { form }, { presentingElement: this.sign.presentingElement(), cssClass });
  }
}
