/*
 * Creates one holder per kind of record. Each comes from `passedRecord`, which gets the holder's
 * name, the uid signal and the browser's session storage, so the holders share the last two and
 * differ by name and type.
 */
import { Injectable, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import type { UserRecord } from '#domain/user-records';
import { AuthService } from './auth.service';
import { passedRecord } from './passed-record';

/**
 * Passes a tapped record to its detail page: `details.selectedOrder.set(order)`, then navigate. The page reads `details.selectedOrder()`,
 * also after a reload.
 */
@Injectable({ providedIn: 'root' })
export class UserDetailService {
  /**
   * Has to stand above the holders: fields are set in order, and `holder` reads `this.uid` while
   * they are being set.
   */
  private readonly uid = inject(AuthService).uid;

  readonly userForStaffDetail = this.holder<UserRecord>('userForStaffDetail');
  readonly selectedOrder = this.holder('selectedOrder');
  readonly selectedBooking = this.holder('selectedBooking');
  readonly selectedSubscription = this.holder('selectedSubscription');
  readonly selectedSubscriptionPayment = this.holder('selectedSubscriptionPayment');
  readonly editNote = this.holder('editNote');
  readonly selectedFormSubmission = this.holder('selectedFormSubmission');
  readonly selectedObject = this.holder('selectedObject');
  readonly selectedObjectForm = this.holder('selectedObjectForm');

  private holder<T = Data>(name: string) {
    return passedRecord<T>(name, this.uid, sessionStorage);
  }
}
