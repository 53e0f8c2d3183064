/*
 * Puts the theme's icon in place of an image that fails to load, and marks the image with the
 * class `stands-in` while that icon is what it shows.
 */
import { Directive, ElementRef, inject } from '@angular/core';
import { ThemeService } from '../core/theme.service';

/** A picture that can't be loaded gives its place to the business's icon. */
@Directive({
  selector: 'img[appPicture]',
  host: { '(error)': 'standIn()', '(load)': 'show()' },
})
export class PictureDirective {
  private readonly image = inject<ElementRef<HTMLImageElement>>(ElementRef).nativeElement;
  private readonly theme = inject(ThemeService);

  protected standIn() {
    const icon = this.theme.appIcon();
    // When the icon itself fails, `src` already equals it, so it isn't set again and the error
    // can't repeat endlessly.
    if (this.image.getAttribute('src') !== icon) this.image.src = icon;
  }

  protected show() {
    this.image.classList.toggle('stands-in', this.image.getAttribute('src') === this.theme.appIcon());
  }
}
