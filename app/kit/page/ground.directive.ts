import { Directive, computed, inject, input } from '@angular/core';
import { colorsOn } from '#domain/page-colors';
import { asColor } from '#domain/theme';
import { ThemeService } from '../../core/theme.service';

/** Readable colours on a custom background: `<section [appGround]="colour">`. */
@Directive({ selector: '[appGround]', host: { '[style]': 'colors()' } })
export class GroundDirective {
  private readonly theme = inject(ThemeService).defaults;

  /** Without a colour it looks like the page around it. */
  readonly appGround = input.required<string | null | undefined>();

  protected readonly colors = computed(() => {
    const ground = asColor(this.appGround());
    return ground ? colorsOn(this.theme(), ground, { surface: asColor(this.theme().itembackground) }) : null;
  });
}
