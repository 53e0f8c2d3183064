import { Component, ElementRef, computed, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { ColorFamily, familyColor, familyContrast, isDark } from '#domain/theme';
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
    <ion-content [style.--background]="background()" [style.--color]="contrast(ground())">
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
    }
    :host(.on-dark) {
      --ion-color-danger: #ffb4ab;
    }
  `,
  host: {
    '[style.--feature]': 'color(feature())',
    '[style.--on-feature]': 'contrast(feature())',
    '[class.on-dark]': 'onDark()',
  },
})
export class SigninPage {
  private readonly theme = inject(ThemeService);
  private readonly sign = inject(SignService);

  protected readonly template = computed(() => this.theme.defaults().signinTemplate);
  protected readonly ground = computed(() => this.sign.returnBackgroundColor() ?? 'light');
  protected readonly feature = computed(() => this.sign.returnContrastColor() ?? 'primary');
  protected readonly background = computed(() => {
    if (this.template() === 'two') return this.color(this.ground());
    const background = this.sign.returnSigninBackground();
    return this.theme.images().signinbackground ? background : `${sunrise}, ${background}`;
  });

  /** The forms lie on the ground itself only in this layout. */
  protected readonly onDark = computed(() => this.template() === 'two' && isDark(this.color(this.ground())));

  protected color = (family: ColorFamily) => familyColor(this.theme.defaults(), family);
  protected contrast = (family: ColorFamily) => familyContrast(this.theme.defaults(), family);

  constructor() {
    this.sign.presentingElement.set(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }
}
