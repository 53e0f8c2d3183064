import { Component, booleanAttribute, computed, inject, input, resource } from '@angular/core';
import { AuthService } from '../../core/auth.service';
import { linkOpener } from '../../core/open-link';
import { WaysService } from '../../core/ways.service';
import { EmptyComponent, type Waiting } from '../empty.component';
import { type Source, wayOn } from './leading-on';

/**
 * Stands in place of a record that isn't there any more, with the way to others like it, or else to the person's start page.
 *
 *     <app-gone [of]="product" from="products" />
 */
@Component({
  selector: 'app-gone',
  imports: [EmptyComponent],
  template: `
    @if (own() && !auth.uid()) {
      <app-empty
        icon="person-circle-outline"
        heading="For members"
        line="Sign in to see it."
        button="Sign in"
        [loading]="!auth.checkedLoginStatus()"
        (press)="auth.toSignIn()"
      />
    } @else {
      <app-empty
        [of]="of()"
        [icon]="icon()"
        heading="This is no longer here"
        [line]="line()"
        [button]="way()?.title ?? home()"
        (press)="leave()"
      />
    }
  `,
})
export class GoneComponent {
  protected readonly auth = inject(AuthService);
  private readonly ways = inject(WaysService);
  private readonly open = linkOpener();

  readonly of = input<Waiting>();
  readonly icon = input('file-tray-outline');
  readonly line = input('The link to it may be old.');
  readonly from = input<Source>();
  /** It belongs to one person, so guests sign in first. */
  readonly own = input(false, { transform: booleanAttribute });

  protected readonly way = wayOn(this.from);
  private readonly start = resource({
    params: () => ({ uid: this.auth.uid() }),
    loader: ({ params }) => this.auth.returnHomeRoute(params.uid),
  });
  protected readonly home = computed(() => (this.start.hasValue() && this.ways.nameOf(this.start.value().route)) || 'Home');
  protected readonly leave = () => (this.way() ? this.open(this.way()!.route) : this.auth.goHome());
}
