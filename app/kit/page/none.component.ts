import { Component, computed, inject, input, output } from '@angular/core';
import type { VisibilityRule } from '#domain/visibility';
import { linkOpener } from '../../core/open-link';
import { WaysService } from '../../core/ways.service';
import { EmptyComponent, type Waiting } from '../empty.component';
import { type Source, wayOn } from './leading-on';

/**
 * Stands in place of an empty list: what belongs there, and the way to it.
 *
 *     <app-none [of]="bookings" icon="calendar-outline" line="What you book stands here." from="bookables" />
 */
@Component({
  selector: 'app-none',
  imports: [EmptyComponent],
  template: `
    <app-empty
      [of]="of()"
      [icon]="icon()"
      [heading]="heading()"
      [line]="said()?.noneMessage || line()"
      [button]="way()?.title ?? adds()"
      (press)="way() ? open(way()!.route) : add.emit()"
    />
  `,
})
export class NoneComponent {
  private readonly ways = inject(WaysService);

  readonly of = input<Waiting>();
  readonly icon = input('file-tray-outline');
  readonly heading = input('None');
  readonly line = input<string>();
  readonly from = input<Source>();
  /** What people put here themselves has a button of this name. */
  readonly adds = input<string>();
  readonly add = output();
  /** What staff have said for this list goes first. */
  readonly said = input<Pick<VisibilityRule, 'noneMessage' | 'noneRoute'> | null>();

  private readonly wayOn = wayOn(this.from);
  protected readonly way = computed(() => {
    const route = this.said()?.noneRoute;
    return route ? { title: this.ways.nameOf(route) ?? 'Continue', route } : this.wayOn();
  });
  protected readonly open = linkOpener();
}
