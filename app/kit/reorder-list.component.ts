import { NgTemplateOutlet } from '@angular/common';
import {
  Component,
  ElementRef,
  TemplateRef,
  afterNextRender,
  computed,
  contentChild,
  inject,
  input,
  output,
  Injector,
} from '@angular/core';
import { IonReorder } from '@ionic/angular/ion-reorder';
import { IonReorderGroup } from '@ionic/angular/ion-reorder-group';
import type { WithElementId } from '#domain/element-ids';

export interface Move {
  from: number;
  to: number;
}

export const moved = <T>(items: readonly T[], { from, to }: Move): T[] => items.toSpliced(from, 1).toSpliced(to, 0, items[from]!);

/**
 * A sortable list: by dragging handles, or with the arrow keys on them. Its owner carries out the move. The content is a template for one
 * line.
 */
@Component({
  selector: 'app-reorder-list',
  imports: [IonReorder, IonReorderGroup, NgTemplateOutlet],
  template: `
    <ion-reorder-group [disabled]="!handles()" (ionReorderEnd)="dropped($event)">
      @for (item of items(); track ids() ? idOf(item) : $index; let index = $index) {
        <div class="line">
          <div><ng-container *ngTemplateOutlet="line(); context: { $implicit: item, index }" /></div>
          @if (handles()) {
            <ion-reorder
              tabindex="0"
              role="button"
              aria-roledescription="handle"
              [attr.aria-label]="'Move ' + what() + ' ' + (index + 1) + ' of ' + items().length + ' with the arrow keys'"
              (keydown.arrowUp)="step($event, index, -1)"
              (keydown.arrowDown)="step($event, index, 1)"
            />
          }
        </div>
      }
    </ion-reorder-group>
  `,
  styles: `
    :host {
      display: block;
    }
    .line {
      display: flex;
      align-items: center;
      background: var(--surface);
    }
    .line + .line {
      border-top: 1px solid var(--ion-border-color);
    }
    .line > div {
      flex: 1;
      min-width: 0;
    }
    ion-reorder {
      padding: var(--space-12) var(--space-16) var(--space-12) var(--space-4);
      cursor: grab;
    }
  `,
})
export class ReorderListComponent<T> {
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  readonly items = input.required<readonly T[]>();
  /** Whether the lines can be moved at the moment. */
  readonly active = input(true);
  /** What one line is, for those who hear the page. */
  readonly what = input('line');
  readonly move = output<Move>();

  protected readonly line = contentChild.required(TemplateRef);
  protected readonly idOf = (item: T): unknown => {
    const its = item as ({ id?: unknown } & WithElementId) | null;
    return its?.id ?? its?.listMark ?? null;
  };
  /** Copies may share an id, and some lines have none. */
  protected readonly ids = computed(() => {
    const ids = new Set(this.items().map(this.idOf));
    return ids.size === this.items().length && !ids.has(null);
  });
  protected readonly handles = () => this.active() && this.items().length > 1;

  protected dropped(event: CustomEvent<Move & { complete: (reorder: boolean) => void }>) {
    // A list may lie in a line of another one
    event.stopPropagation();
    const { from, to, complete } = event.detail;
    if (from !== to) this.move.emit({ from, to });
    complete(false);
  }

  protected step(event: Event, from: number, by: number) {
    event.preventDefault();
    const to = from + by;
    if (to < 0 || to >= this.items().length) return;
    this.move.emit({ from, to });
    afterNextRender(() => this.host.querySelectorAll<HTMLElement>('ion-reorder')[to]?.focus(), { injector: this.injector });
  }
}
