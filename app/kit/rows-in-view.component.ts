import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, TemplateRef, computed, contentChild, inject, input, signal } from '@angular/core';

/**
 * Virtual scrolling: a list of any length that draws only the visible rows. All rows have the same `height`. The content is a template
 * for one row; `head` stays above them, `foot` below.
 */
@Component({
  selector: 'app-rows-in-view',
  imports: [NgTemplateOutlet],
  template: `
    <ng-content select="[head]" />
    <div class="all" [style.height.px]="items().length * height()">
      <div [style.translate]="'0 ' + first() * height() + 'px'">
        @for (item of seen(); track $index) {
          <div class="line" [style.height.px]="height()">
            <ng-container *ngTemplateOutlet="line(); context: { $implicit: item, index: first() + $index }" />
          </div>
        }
      </div>
    </div>
    <ng-content select="[foot]" />
  `,
  host: { '(scroll)': 'look()', tabindex: '0' },
  styles: `
    :host {
      display: block;
      max-height: 60vh;
      overflow: auto;
    }
    .line {
      overflow: hidden;
    }
    :host(.list) .line {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      align-content: center;
    }
    :host(.list) .line + .line {
      border-top: 1px solid var(--ion-border-color);
    }
  `,
})
export class RowsInViewComponent<T> {
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly items = input.required<readonly T[]>();
  /** In pixels. */
  readonly height = input(48);

  protected readonly line = contentChild.required(TemplateRef);
  private readonly top = signal(0);
  protected readonly first = computed(() => {
    const last = Math.max(0, this.items().length - this.room);
    return Math.min(last, Math.max(0, Math.floor(this.top() / this.height()) - 5));
  });
  protected readonly seen = computed(() => this.items().slice(this.first(), this.first() + this.room));

  /** More than any screen shows at once. */
  private get room() {
    return Math.ceil(innerHeight / this.height()) + 10;
  }

  protected look() {
    this.top.set(this.host.scrollTop);
  }
}
