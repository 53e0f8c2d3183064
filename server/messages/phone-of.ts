import type { Business } from '../business.ts';

/** A person's number as the SMS service needs it. Most people type it as they dial it at home. */
export const phoneOf = ({ documents }: Pick<Business, 'documents'>, uid: string): string | null =>
  documents.read(`users/${uid}`)?.['internationalPhone'] ?? null;
