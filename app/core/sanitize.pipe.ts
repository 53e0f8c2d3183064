import { Pipe, PipeTransform, inject } from '@angular/core';
import { DomSanitizer, SafeHtml } from '@angular/platform-browser';
import { markupShown } from './staff-scripts';

/**
 * Shows staff's markup unchecked. Never use it for anything that members or others could have written: that is what `| clean` is for.
 * Lint allows it in a few folders only. Another `run` inserts the same markup afresh, without what scripts have changed.
 */
@Pipe({ name: 'sanitize' })
export class SanitizePipe implements PipeTransform {
  private readonly sanitizer = inject(DomSanitizer);

  transform(html: string | null | undefined, _run?: unknown): SafeHtml {
    markupShown(html ?? '');
    return this.sanitizer.bypassSecurityTrustHtml(html ?? '');
  }
}
