/*
 * Picks one of three layouts from the theme and dresses it in the business's colours. The theme's
 * defaults and SignService's colours go through signinColors, and the computed ground, ink and
 * feature feed the content's styles and the custom properties on the host. Above the layout stands
 * a line saying what the visitor was about to do, if there is such an errand. The page also lends
 * its element to SignService for the sheets.
 */
import { Component, ElementRef, computed, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { NavController } from '@ionic/angular/nav-controller';
import { isDark, signinColors } from '#domain/theme';
import { AuthService } from '../../core/auth.service';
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
  imports: [IonButton, IonContent, IonIcon, SignOneComponent, SignThreeComponent, SignTwoComponent],
  template: `
    <ion-content [style.--background]="background()" [style.--color]="ink()">
      <div class="door">
        @if (errand(); as its) {
          <div class="errand">
            @if (its.from) {
              <ion-button fill="clear" aria-label="Back" (click)="goBack(its.from)">
                <ion-icon slot="icon-only" name="chevron-back" aria-hidden="true" />
              </ion-button>
            }
            <p role="status">{{ its.toDo ? 'To ' + its.toDo : 'To go on' }}, please sign in or sign up.</p>
          </div>
        }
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
      </div>
    </ion-content>
  `,
  styles: `
    :host {
      --feature: var(--ion-color-primary);
      --on-feature: var(--ion-color-primary-contrast, #ffffff);
      --glow: color-mix(in srgb, var(--feature) 9%, transparent);
    }
    .door {
      display: flex;
      flex-direction: column;
      min-height: 100%;
    }
    .door > :last-child {
      flex: 1 0 auto;
      width: 100%;
    }
    .errand {
      display: flex;
      align-items: center;
      gap: var(--space-8);
      max-width: calc(var(--width-form) + 2 * var(--space-16));
      width: 100%;
      margin: 0 auto;
      padding: calc(var(--space-8) + var(--ion-safe-area-top, 0px)) var(--space-16) 0;
    }
    .errand ion-button {
      margin-inline-start: calc(-1 * var(--space-12));
      --color: currentcolor;
    }
    .errand p {
      margin: 0;
      font-size: var(--text-16);
      font-weight: 600;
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
  private readonly auth = inject(AuthService);
  private readonly navigation = inject(NavController);
  private readonly theme = inject(ThemeService);
  private readonly sign = inject(SignService);

  /**
   * The stored values don't match the component names: 'one' shows SignThreeComponent, 'two' shows
   * SignTwoComponent, and any other value, a missing one included, falls to SignOneComponent.
   */
  protected readonly template = computed(() => this.theme.defaults().signinTemplate);
  /**
   * Computed once for all three parts below, so that ground, ink and feature come from the same
   * result and change together.
   */
  private readonly colors = computed(() =>
    signinColors(this.theme.defaults(), this.sign.returnBackgroundColor(), this.sign.returnContrastColor()),
  );
  private readonly ground = computed(() => this.colors().ground);
  protected readonly ink = computed(() => this.colors().ink);
  /**
   * May be undefined. The host bindings then set no inline style, and --feature and --on-feature
   * fall back to the primary colours in the styles.
   */
  protected readonly feature = computed(() => this.colors().feature);
  /**
   * Layout 'two' takes the plain ground even if there is a background picture. The others take the
   * picture, or else the sunrise: three circles of 34, 48 and 62vh centred below the lower edge,
   * each 9% opaque, so where all three overlap the colour reaches about 25%. The ground must come
   * last in that list, since CSS accepts a plain colour in the final layer alone.
   */
  protected readonly background = computed(() => {
    if (this.template() === 'two') return this.ground();
    return this.theme.images().signinbackground ? this.sign.returnSigninBackground() : `${sunrise}, ${this.ground() ?? 'var(--ground)'}`;
  });

  /** The forms lie on the ground itself only in this layout. */
  protected readonly onDark = computed(() => this.template() === 'two' && isDark(this.ground()));

  /**
   * When its from is empty, the line is shown without the back button.
   */
  protected readonly errand = this.auth.errand;
  /**
   * Pops the navigation stack first; from is the target just when there was nothing to pop, as
   * after opening this page directly.
   */
  protected async goBack(from: string): Promise<void> {
    if (!(await this.navigation.pop())) await this.navigation.navigateBack(from);
  }

  constructor() {
    // Inject works here because the constructor runs in an injection context. The element is set
    // before the layout is created, so SignOneComponent finds it when it opens a sheet.
    this.sign.presentingElement.set(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
  }
}
