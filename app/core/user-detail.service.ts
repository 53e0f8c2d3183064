import { Injectable } from '@angular/core';
import type { Data } from '#domain/documents';

/** Hands the record that was tapped in a list to the page that shows it. After a reload there is none. */
@Injectable({ providedIn: 'root' })
export class UserDetailService {
  userForStaffDetail: Data | null = null;
  selectedOrder: Data | null = null;
  selectedBooking: Data | null = null;
  selectedSubscription: Data | null = null;
  selectedSubscriptionPayment: Data | null = null;
  editNote: Data | null = null;
  selectedFormSubmission: Data | null = null;
  selectedObject: Data | null = null;
  selectedObjectForm: Data | null = null;
}
