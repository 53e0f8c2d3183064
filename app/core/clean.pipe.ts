import { Pipe, PipeTransform, inject } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import DOMPurify from 'dompurify';
import { withTextKept } from '#domain/markup';
import { urlOf } from '#domain/outside';

/** Allowed elements of the control kit. Scripts are removed in any case. */
const shown = {
  FORBID_TAGS: ['style', 'form'],
  // These lay something over the whole app, wherever it stands
  FORBID_ATTR: ['popover', 'popovertarget', 'popovertargetaction', 'command', 'commandfor'],
  CUSTOM_ELEMENT_HANDLING: {
    tagNameCheck: /^ion-(badge|chip|icon|label|note|text)$/,
    attributeNameCheck: /^(color|name|outline|slot)$/,
    allowCustomizedBuiltInElements: false,
  },
};

// A link to another site opens beside the app, which would be gone otherwise. Calls and mails would leave an empty tab behind
DOMPurify.addHook('afterSanitizeAttributes', (element) => {
  const url = element.matches('a, area') && urlOf(element.getAttribute('href') ?? '', document.baseURI);
  if (url && /^https?:/.test(url.protocol) && url.origin !== location.origin) element.setAttribute('target', '_blank');
});

export const clean = (markup: string): string => DOMPurify.sanitize(withTextKept(markup), shown);

/** Sanitizes markup that a member could have written (XSS): it keeps its look and loses its scripts. */
@Pipe({ name: 'clean' })
export class CleanPipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);

  transform(markup: string | null | undefined): SafeHtml {
    return this.sanitizer.bypassSecurityTrustHtml(clean(markup ?? ''));
  }
}
