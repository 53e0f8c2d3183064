import { Directive, ElementRef, afterRenderEffect, inject, signal } from '@angular/core';
import { ThemeService } from '../../core/theme.service';

/** Enough to see whether there is anything to see. */
const side = 48;

/** A logo in the colour of what it lies on would vanish there. It gets a plate in the colour of the text around it. */
@Directive({
  selector: 'img[appPlate]',
  host: {
    '(load)': 'loaded.set(loaded() + 1)',
    '[style]': "vanishes() ? 'box-sizing: border-box; padding: 4px 8px; border-radius: 8px; background: currentcolor' : ''",
  },
})
export class PlateDirective {
  private readonly image = inject<ElementRef<HTMLImageElement>>(ElementRef).nativeElement;
  private readonly theme = inject(ThemeService);
  protected readonly loaded = signal(0);
  protected readonly vanishes = signal(false);

  constructor() {
    afterRenderEffect(() => {
      this.theme.defaults();
      this.theme.redefinedVariables();
      if (this.loaded()) this.vanishes.set(!this.canBeSeen());
    });
  }

  private canBeSeen(): boolean {
    const ground = groundOf(this.image.parentElement);
    if (!ground) return true;
    try {
      const context = new OffscreenCanvas(side, side).getContext('2d')!;
      context.drawImage(this.image, 0, 0, side, side);
      const { data } = context.getImageData(0, 0, side, side);
      let [all, seen] = [0, 0];
      for (let at = 0; at < data.length; at += 4) {
        if (data[at + 3]! < 128) continue;
        all++;
        if (ground.some((value, channel) => Math.abs(data[at + channel]! - value) > 48)) seen++;
      }
      return seen > all * 0.03;
    } catch {
      // Pictures from elsewhere can't be read
      return true;
    }
  }
}

/** Red, green and blue of the nearest ground that has a colour. */
function groundOf(element: Element | null): number[] | null {
  for (; element; element = element.parentElement) {
    const [red, green, blue, alpha = 1] = (getComputedStyle(element).backgroundColor.match(/[\d.]+/g) ?? []).map(Number);
    if (alpha > 0.5 && blue !== undefined) return [red!, green!, blue];
  }
  return null;
}
