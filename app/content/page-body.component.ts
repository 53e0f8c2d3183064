import { Component, computed, input, output } from '@angular/core';
import type { CodeBlock } from '#domain/code-blocks';
import type { ContentPageRecord } from '#domain/content';
import { ContentCtaComponent } from './content-cta.component';
import { ContentComponent } from './content.component';
import { quietWhenCovered } from './quiet-page';

/** What staff put on a page, or into a section of one: code blocks, what can be pressed, and code blocks below it. */
@Component({
  selector: 'app-page-body',
  imports: [ContentComponent, ContentCtaComponent],
  template: `
    @if (above().length) {
      <app-content [contentItems]="above()" [card]="false" />
    }
    @if (page().ctas) {
      <app-content-cta
        [content]="page()"
        (engagementCompleted)="engagementCompleted.emit()"
        (engagementCtaClicked)="engagementCtaClicked.emit($event)"
      />
    }
    @if (below().length) {
      <app-content [contentItems]="below()" [card]="false" />
    }
  `,
  styles: `
    :host {
      display: block;
      flex: 1;
      min-width: 0;
    }
  `,
})
export class PageBodyComponent {
  readonly page = input.required<ContentPageRecord>();
  readonly engagementCompleted = output();
  readonly engagementCtaClicked = output<string | null>();

  /** The block that elements are drawn with is no block of the page. */
  private readonly blocks = computed(() => {
    const { content, useCodeIdAsElement } = this.page();
    return (content ?? []).filter(({ id }) => !useCodeIdAsElement || id !== useCodeIdAsElement);
  });
  protected readonly above = computed(() => this.blocks().filter((block) => !isBelow(block)));
  protected readonly below = computed(() => this.blocks().filter(isBelow));

  constructor() {
    quietWhenCovered();
  }
}

const isBelow = ({ meta }: CodeBlock) => !!meta?.includes('position-after-elements');
