/*
 * Shows the terms from the sign service in a modal, as HTML that Angular sanitizes when it binds
 * it, and a loading placeholder until the service has them.
 */
import { Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { EmptyComponent } from '../../kit/empty.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { SignService } from '../sign.service';

/** What members agree to. */
@Component({
  selector: 'app-terms',
  imports: [EmptyComponent, IonContent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Terms and conditions" />
    <ion-content class="ion-padding">
      @if (sign.termsAndCondition(); as terms) {
        <div [innerHTML]="terms.userTerms"></div>
      } @else {
        <app-empty loading />
      }
    </ion-content>
  `,
})
export class TermsComponent {
  /**
   * Protected and not private, because the template reads the signal through it.
   */
  protected readonly sign = inject(SignService);
}
