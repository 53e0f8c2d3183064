import { Component, ElementRef, computed, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { ColorFamily, familyColor, familyContrast } from '#domain/theme';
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
    <ion-content [style.--background]="background()">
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
      --glow: color-mix(in srgb, var(--feature) 9%, transparent);
    }
  `,
  host: {
    '[style.--feature]': 'color(feature())',
    '[style.--on-feature]': 'contrast(feature())',
    '[style.color]': 'contrast(ground())',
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

  protected color = (family: ColorFamily) => familyColor(this.theme.defaults(), family);
  protected contrast = (family: ColorFamily) => familyContrast(this.theme.defaults(), family);

  constructor() {
    this.sign.presentingElement.set(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }
}
