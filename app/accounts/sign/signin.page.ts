import { Component, ElementRef, computed, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { isDark, signinColors } from '#domain/theme';
import { ThemeService } from '../../core/theme.service';
import { SignService } from '../sign.service';
import { SignOneComponent } from './sign-one.component';
import { SignThreeComponent } from './sign-three.component';
import { SignTwoComponent } from './sign-two.component';

/** A sunrise in the business's colour, for the door of one that has chosen no picture yet. */
const sunrise = [34, 48, 62].map((radius) => `radial-gradient(circle ${radius}vh at 50% 112%, var(--glow) 99.7%, transparent)`).join(', ');

/** The front door. Staff choose its layout; the forms in it are the same. */
@Component({
  selector: 'sign',
  imports: [IonContent, SignOneComponent, SignThreeComponent, SignTwoComponent],
  template: `
    <ion-content [style.--background]="background()" [style.--color]="ink()">
      @switch (template()) {
        @case ('one') {
          <app-sign-three />
        }
        @case ('two') {
          <app-sign-two />
        }
        @default {
          <app-sign-one />
        }
      }
    </ion-content>
  `,
  styles: `
    :host {
      --feature: var(--ion-color-primary);
      --on-feature: var(--ion-color-primary-contrast, #ffffff);
      --glow: color-mix(in srgb, var(--feature) 9%, transparent);
    }
    /* On a card the forms keep the app's own colour, since this one goes with the ground */
    app-sign-one,
    app-sign-two,
    app-sign-three:not(.on-card) {
      --ion-color-primary: var(--feature);
      --ion-color-primary-contrast: var(--on-feature);
      --ion-color-primary-shade: var(--feature);
      --ink-primary: var(--feature-ink);
    }
    :host(.on-dark) {
      --ion-color-danger: #ffb4ab;
    }
  `,
  host: {
    '[style.--feature]': 'feature()?.color',
    '[style.--on-feature]': 'feature()?.contrast',
    '[style.--feature-ink]': 'feature()?.ink',
    '[class.on-dark]': 'onDark()',
  },
})
export class SigninPage {
  private readonly theme = inject(ThemeService);
  private readonly sign = inject(SignService);

  protected readonly template = computed(() => this.theme.defaults().signinTemplate);
  private readonly colors = computed(() =>
    signinColors(this.theme.defaults(), this.sign.returnBackgroundColor(), this.sign.returnContrastColor()),
  );
  private readonly ground = computed(() => this.colors().ground);
  protected readonly ink = computed(() => this.colors().ink);
  protected readonly feature = computed(() => this.colors().feature);
  protected readonly background = computed(() => {
    if (this.template() === 'two') return this.ground();
    return this.theme.images().signinbackground ? this.sign.returnSigninBackground() : `${sunrise}, ${this.ground() ?? 'var(--ground)'}`;
  });

  /** The forms lie on the ground itself only in this layout. */
  protected readonly onDark = computed(() => this.template() === 'two' && isDark(this.ground()));

  constructor() {
    this.sign.presentingElement.set(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }
}
