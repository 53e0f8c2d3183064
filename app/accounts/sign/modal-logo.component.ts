import { Component, inject } from '@angular/core';
import { ThemeService } from '../../core/theme.service';

/** The business's logo inside the sheets. Where there is room, the page beside them shows who it is. */
@Component({
  selector: 'app-modal-logo',
  template: `
    @if (theme.images().signinmodallogo; as logo) {
      <img [src]="logo" alt="" />
    }
  `,
  styles: `
    img {
      display: block;
      width: 42%;
      margin: var(--space-8) auto var(--space-16);
    }
    @media (min-width: 700px) {
      img {
        display: none;
      }
    }
  `,
})
export class ModalLogoComponent {
  protected readonly theme = inject(ThemeService);
}
