import { Pipe, PipeTransform, inject } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import DOMPurify from 'dompurify';

/** What records may show of the control kit; whatever could run is taken out anyway. */
const shown = {
  FORBID_TAGS: ['style', 'form'],
  CUSTOM_ELEMENT_HANDLING: {
    tagNameCheck: /^ion-(badge|chip|icon|label|note|text)$/,
    attributeNameCheck: /^(color|name|outline|slot)$/,
    allowCustomizedBuiltInElements: false,
  },
};

export const clean = (markup: string): string => DOMPurify.sanitize(markup, shown);

/** Shows markup that may have gone through a member's hands: its looks stay, what could run doesn't. */
@Pipe({ name: 'clean' })
export class CleanPipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);

  transform(markup: string | null | undefined): SafeHtml {
    return this.sanitizer.bypassSecurityTrustHtml(clean(markup ?? ''));
  }
}
