import { Component, inject, input } from '@angular/core';
import { AuthService } from '../../core/auth.service';
import { EmptyComponent, type Waiting } from '../../kit/empty.component';

/** Stands in the place of a shared record that is still to come, that is gone, or that others share. */
@Component({
  selector: 'app-shared-missing',
  imports: [EmptyComponent],
  template: `
    @if (auth.checkedLoginStatus() && !auth.uid()) {
      <app-empty
        icon="person-circle-outline"
        heading="For those who share it"
        [line]="guestLine() || 'Sign in to see it.'"
        button="Sign in"
        (press)="auth.toSignIn()"
      />
    } @else {
      <app-empty
        icon="lock-closed-outline"
        heading="This isn't shared with you"
        line="It may have been deleted, or somebody has taken you off it."
        [of]="of()"
      />
    }
  `,
})
export class SharedMissingComponent {
  protected readonly auth = inject(AuthService);
  readonly of = input.required<Waiting>();
  /** What staff say to those who can't make one. */
  readonly guestLine = input<string>();
}
