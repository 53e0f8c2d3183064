import { Component, booleanAttribute, computed, inject, input, output } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { acts, tileLook } from '#domain/cta-format';
import { returnCodeTemplate } from '#domain/dynamic-elements';
import { type ColorFamily, asColor, featureOn } from '#domain/theme';
import { ThemeService } from '../core/theme.service';
import { GroundDirective } from '../kit/page/ground.directive';
import { ContentComponent } from './content.component';
import { ContentCtaUnitComponent } from './cta-unit.component';
import { PressDirective } from './press.directive';
import { Templates } from './templates.service';

/** An element of a grid, a carousel or a deck: in a card, bare, or as the section's own block draws it. */
@Component({
  selector: 'app-cta-tile',
  imports: [ContentComponent, ContentCtaUnitComponent, GroundDirective, IonCard, PressDirective],
  template: `
    @if (block(); as block) {
      <app-content noSegment [card]="false" [contentItems]="[block]" />
    } @else if (look().inCard) {
      <ion-card
        [color]="look().color ?? undefined"
        [style]="look().styles.box"
        [appPress]="takesKeys()"
        [attr.aria-label]="name()"
        (press)="press.emit()"
      >
        <app-content-cta-unit [appGround]="ground()" [cta]="cta()" [content]="content()" />
      </ion-card>
    } @else {
      <div [style]="look().styles.box" [appPress]="takesKeys()" [attr.aria-label]="name()" (press)="press.emit()">
        <app-content-cta-unit [cta]="cta()" [content]="content()" />
      </div>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: 1;
      min-width: 0;
    }
    :host > * {
      flex: 1;
      min-width: 0;
    }
    ion-card {
      --color: var(--ion-text-color);
      margin: var(--space-8);
    }
  `,
})
export class CtaTileComponent {
  readonly cta = input.required<CtaElement>();
  readonly content = input.required<ContentPageRecord>();
  /** A card of a deck is swiped, not pressed. */
  readonly still = input(false, { transform: booleanAttribute });
  readonly press = output();
  private readonly templates = inject(Templates);
  private readonly theme = inject(ThemeService);

  protected readonly look = computed(() => tileLook(this.cta(), this.content()));
  /** What stands on a coloured card has to be seen there. */
  protected readonly ground = computed(() => {
    const [theme, color] = [this.theme.defaults(), this.look().color as ColorFamily | null];
    // Where the card would vanish it has the colour's contrast
    return color && featureOn(theme, color, asColor(theme.itembackground) ?? asColor(theme.contentbackground))?.color;
  });
  protected readonly block = computed(() => returnCodeTemplate(this.cta(), this.content(), this.templates.render));
  protected readonly takesKeys = computed(() => !this.still() && !this.look().hasButton && acts(this.cta()));
  /** A picture alone says nothing to who can't see it. */
  protected readonly name = computed(() => (this.takesKeys() && !this.look().hasWriting ? 'Open' : null));
}
