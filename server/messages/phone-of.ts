import type { Business } from '../business.ts';
import { numberOf } from '../phone-numbers.ts';

/** A person's number as the SMS service needs it. Most people type it as they dial it at home. */
export const phoneOf = ({ documents }: Pick<Business, 'documents'>, uid: string) =>
  numberOf(documents, documents.read(`users/${uid}`) ?? {});
