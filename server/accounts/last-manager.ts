import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';

/**
 * Refuses what would leave nobody who runs the business, apart from `leaving`. Who has never chosen a password doesn't count: their
 * address may be mistyped.
 */
export function mustBeRun({ db, documents }: Pick<Business, 'db' | 'documents'>, leaving = '') {
  documents.flush();
  const somebody = db.prepare(`SELECT 1 FROM accounts WHERE uid != ? AND password IS NOT NULL AND EXISTS (
    SELECT 1 FROM documents WHERE collection = 'users/' || uid || '/groups' AND id IN ('manager', 'director')
  ) LIMIT 1`);
  if (!somebody.get(leaving)) refuse('This is the last account that runs the business. Make somebody else a manager or director first.');
}
