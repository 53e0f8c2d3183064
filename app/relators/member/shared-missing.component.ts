import { Component, inject, input } from '@angular/core';
import { AuthService } from '../../core/auth.service';
import { EmptyComponent } from '../../kit/empty.component';
import type { SharedRecord } from './shared-record';

/** Stands in the place of a shared record that is still to come, that is gone, or that others share. */
@Component({
  selector: 'app-shared-missing',
  imports: [EmptyComponent],
  template: `
    @if (auth.checkedLoginStatus() && !auth.uid()) {
      <app-empty
        icon="person-circle-outline"
        heading="For those who share it"
        line="Sign in to see it."
        button="Sign in"
        (press)="auth.toSignIn()"
      />
    } @else {
      <app-empty
        icon="lock-closed-outline"
        heading="This isn't shared with you"
        line="It may have been deleted, or somebody has taken you off it."
        [of]="its().waiting"
      />
    }
  `,
})
export class SharedMissingComponent {
  protected readonly auth = inject(AuthService);
  readonly its = input.required<SharedRecord>();
}
