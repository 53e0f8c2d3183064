/*
 * Draws a small mock screen from the variables and images it is given, which the caller may
 * already have changed on trial. The group picks the scene: the sign-in page, the controls header,
 * or a header bar over a card, with tabs below it for tabbar. What is shown is computed from the
 * inputs and from the header bars in the theme service, and nothing is written back. The theme's
 * styles are set on the sample's own element, so they reach what is inside it and not the rest of
 * the page.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { hasElement } from '#domain/header-bars';
import { pageColors, profileColors } from '#domain/page-colors';
import {
  type ThemeImages,
  type ThemeVariables,
  familyColor,
  familyContrast,
  familyStyles,
  readableOver,
  signinBackground,
  signinColors,
  themeCss,
} from '#domain/theme';
import { ThemeService } from '../../core/theme.service';
import { environment } from '../../environment';
import { PlateDirective } from '../../kit/page/plate.directive';
import { familyOf } from './theme-variables';

/**
 * Fixed rows for the menu and profile scenes. The template tracks them by icon, so each needs a
 * different one.
 */
const menu = [
  { icon: 'calendar', title: 'Book a class' },
  { icon: 'gift', title: 'Rewards' },
];

/** A small screen of the app as these variables and pictures would make it. It is there to be looked at. */
@Component({
  selector: 'app-theme-sample',
  imports: [IonButton, IonIcon, IonInput, PlateDirective],
  template: `
    <div class="frame" role="img" aria-label="How it will look">
      <div class="theme-sample" inert [style]="theme()">
        @switch (groupId()) {
          @case ('signin') {
            @let door = signin();
            <div class="door" [style.background]="door.background" [style.color]="door.ink" [style]="door.feature">
              @if (images().signinlogo; as logo) {
                <img [src]="logo" alt="" />
              } @else {
                <strong>{{ name }}</strong>
              }
              <ion-button expand="block">Sign up</ion-button>
              <ion-button expand="block" fill="outline">Sign in</ion-button>
            </div>
          }
          @case ('Controls') {
            <div class="bar" [style.background]="controls().color" [style.color]="controls().contrast">
              <strong>Controls</strong>
            </div>
          }
          @default {
            <div
              class="bar"
              [class]="bar()?.color && !bar()?.backgroundOverride ? 'ion-color ion-color-' + bar()?.color : ''"
              [style.background]="bar()?.backgroundOverride"
              [style.color]="barInk()"
            >
              <ion-icon name="menu" [class.hidden]="variables().booleanfeaturemenuhidden" />
              @if (logoBar() && images().navbarlogo) {
                <img appPlate [src]="images().navbarlogo" alt="" />
              } @else {
                <strong>{{ name }}</strong>
              }
              <ion-icon name="ellipsis-vertical" [class.hidden]="variables().booleanutilitymenuhidden" />
            </div>
            <div class="ground" [style]="colors().ground">
              <div class="card" [style]="colors().items">
                @if (groupId() === 'menu' || groupId() === 'profile') {
                  @for (entry of menu; track entry.icon) {
                    <div class="row"><ion-icon [name]="entry.icon" [style.color]="iconColor()" />{{ entry.title }}</div>
                  }
                } @else {
                  <div class="row">
                    @if (groupId() === 'brand' && images().inappicon) {
                      <img [src]="images().inappicon" alt="" />
                    } @else {
                      <ion-icon name="calendar" [color]="family()" />
                    }
                    <div>
                      <h3>Morning class</h3>
                      <span class="muted">Today, 9:00</span>
                    </div>
                  </div>
                  <ion-input class="boxed has-focus" labelPlacement="stacked" label="Name" value="Anna" [color]="family()" />
                  <ion-button expand="block" [color]="family()">Book</ion-button>
                }
              </div>
            </div>
            @if (groupId() === 'tabbar') {
              @let tabs = variables().tabbarbackgroundcolor;
              <div class="tabs" [class]="tabs ? 'ion-color ion-color-' + tabs : ''" [class.off]="!variables().booleanshowtabbar">
                <ion-icon name="location" class="here" /><ion-icon name="calendar-outline" /><ion-icon name="person-outline" />
              </div>
            }
          }
        }
      </div>
    </div>
  `,
  styleUrl: './theme-sample.component.css',
})
export class ThemeSampleComponent {
  private readonly service = inject(ThemeService);
  protected readonly name = environment.appName;
  protected readonly menu = menu;

  /**
   * Handed in whole instead of being read from the service, which lets a change be shown before it
   * is applied.
   */
  readonly variables = input.required<ThemeVariables>();
  readonly images = input.required<ThemeImages>();
  /** What is being changed, and where that is seen. */
  readonly variable = input.required<string>();
  readonly groupId = input.required<string>();

  protected readonly theme = computed(() => themeCss(this.variables()));
  /**
   * A variable for which familyOf finds no family is shown in primary.
   */
  protected readonly family = computed(() => familyOf(this.variable()) ?? 'primary');
  /**
   * Only the brand group looks for a bar with the logo. In other groups this is undefined, and the
   * template then writes the app's name even if navbarlogo is set.
   */
  protected readonly logoBar = computed(() =>
    this.groupId() === 'brand' ? this.service.toolbars().find((bar) => hasElement(bar, 'brand')) : undefined,
  );
  /**
   * The bar with the logo wins, then the first one with showTop. With neither this is undefined,
   * which the template and barInk allow for.
   */
  protected readonly bar = computed(() => this.logoBar() ?? this.service.toolbars().find(({ showTop }) => showTop));
  /**
   * Worked out from the override alone. A bar with just a color gets its look from the ion-color
   * class in the template.
   */
  protected readonly barInk = computed(() => readableOver(this.bar()?.backgroundOverride));
  protected readonly colors = computed<{ ground: string | Record<string, string>; items: string }>(() => {
    const { profileBackground, profileiconcolor } = this.variables();
    // False outside the profile group, which falls through to pageColors. When the profile has
    // colours of its own, items is an empty string and the card gets no inline style.
    const ofProfile = this.groupId() === 'profile' && profileColors(this.variables(), profileBackground, profileiconcolor);
    return ofProfile ? { ground: ofProfile, items: '' } : pageColors(this.variables());
  });
  /**
   * In the menu group, a sidemenuiconcolor of secondary gives var(--ink-secondary). Unset, it
   * gives null, which leaves the inline colour off and lets the icon inherit. The profile rows use
   * primary.
   */
  protected readonly iconColor = computed(() => {
    const family = this.groupId() === 'menu' ? this.variables().sidemenuiconcolor : 'primary';
    return family ? `var(--ink-${family})` : null;
  });
  protected readonly controls = computed(() => {
    // Null or undefined falls back to primary. Ground and text are then taken from the same
    // family, so they stay a pair.
    const family = this.variables().controlsheader ?? 'primary';
    return { color: familyColor(this.variables(), family), contrast: familyContrast(this.variables(), family) };
  });
  protected readonly signin = computed(() => {
    const variables = this.variables();
    const { ground, ink, feature } = signinColors(variables, variables.signinbackgroundcolor, variables.signinfeaturecolor);
    // With the template two the background picture is ignored even if one is set. Otherwise a
    // picture takes the place of the plain ground.
    const picture = variables.signinTemplate === 'two' ? null : this.images().signinbackground;
    // Without a feature colour the && passes the empty value on, and the buttons keep the theme's
    // primary.
    return {
      ink,
      background: picture ? signinBackground(variables, picture) : ground,
      feature: feature && familyStyles('primary', feature),
    };
  });
}
