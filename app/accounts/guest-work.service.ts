import { Injectable, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import { AuthService } from '../core/auth.service';
import { environment } from '../environment';
import { OrderService } from '../orders/order.service';
import { DATABASE } from '../platform/hosts';
import { handOver, writeSubmission } from './guest-work';

/** Takes what a guest did on this device into the account that they make or sign in to. */
@Injectable({ providedIn: 'root' })
export class GuestWorkService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly orders = inject(OrderService);

  /** To be asked before there is an account, since the account's own cart then takes this one's place. */
  cart = (): Data[] => (this.auth.uid() ? [] : this.orders.cart());

  addCartToSignin(uid: string, cart: Data[]): void {
    for (const line of cart) this.add(`users/${uid}/cart`, line).catch((error: unknown) => console.error(error));
  }

  addSequenceCompletionToSignin(uid: string): void {
    void handOver(this.auth.unauthSequenceCompletions, (run) => this.add(`users/${uid}/sequenceCompletions`, run));
  }

  addFormSubmissionToSignin(author: { uid: string; email: string; name: string; profileImage?: string; location: string | null }): void {
    const { profileImage = environment.defaultProfileImage } = author;
    void handOver(this.auth.unauthFormSubmissions, (form) => writeSubmission(this.database, form, { ...author, profileImage }));
  }

  private add = (path: string, record: Data) => this.database.collection(path).add(record);
}
