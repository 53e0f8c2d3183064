import { Injectable, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import DOMPurify from 'dompurify';
import { templateLanguage } from '#domain/templates';
import { currentAddress } from '../core/address';
import { AuthService } from '../core/auth.service';

/** What records may show of the control kit; whatever could run is taken out anyway. */
const shown = {
  FORBID_TAGS: ['style', 'form'],
  CUSTOM_ELEMENT_HANDLING: {
    tagNameCheck: /^ion-(badge|chip|icon|label|note|text)$/,
    attributeNameCheck: /^(color|name|outline|slot)$/,
    allowCustomizedBuiltInElements: false,
  },
};

/** Fills the gaps that staff leave in texts, markup, scripts and addresses. Never pass it what anybody else wrote. */
@Injectable({ providedIn: 'root' })
export class Templates {
  private readonly router = inject(Router);
  private readonly auth = inject(AuthService);
  private readonly address = currentAddress();

  /** The parameters of the address of the page on screen. */
  readonly parameters = computed(() => {
    const { queryParamMap } = this.router.parseUrl(this.address());
    return Object.fromEntries(queryParamMap.keys.map((key) => [key, queryParamMap.get(key) ?? '']));
  });

  readonly render = templateLanguage({
    parameters: this.parameters,
    user: this.auth.userObject,
    clean: (markup) => DOMPurify.sanitize(markup, shown),
  });
}
