import { inject } from '@angular/core';
import { PaymentService } from './payment.service';

export interface HeldRecords {
  /** Above the question, where it is a grave one. */
  header: string | null;
  /** "12 people pay for this.", and what becomes of that if it is deleted. */
  told: readonly { has: string; after: string }[];
  /** What becomes of people who have it and the other one with which it is merged. */
  both: readonly string[];
}

const unknown = 'What members have of it can’t be looked up now.';

/** What members have of a record, for staff who are about to delete or merge it. */
export function heldRecords() {
  const payments = inject(PaymentService);
  return (path: string, name?: string, into?: string): Promise<HeldRecords> =>
    payments.heldRecords(path, name, into).catch((failure: unknown) => {
      console.error(failure);
      return { header: null, told: [{ has: unknown, after: '' }], both: [] };
    });
}

/** What stays behind when staff bring back a record that was merged. */
export function returningRecords() {
  const payments = inject(PaymentService);
  return (path: string, name: string): Promise<readonly string[]> =>
    payments.returningRecords(path, name).catch((failure: unknown) => {
      console.error(failure);
      return [unknown];
    });
}
