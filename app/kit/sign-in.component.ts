import { Component, inject } from '@angular/core';
import { AuthService } from '../core/auth.service';
import { EmptyComponent } from './empty.component';

/** Stands in place of a chat for those who haven't signed in, and leads back to it. */
@Component({
  selector: 'app-sign-in',
  imports: [EmptyComponent],
  template: `
    <app-empty
      icon="person-circle-outline"
      heading="For members"
      line="Sign in to read and write here."
      button="Sign in"
      [loading]="!auth.checkedLoginStatus()"
      (press)="auth.toSignIn()"
    />
  `,
})
export class SignInComponent {
  protected readonly auth = inject(AuthService);
}
