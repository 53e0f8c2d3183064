import type { DatabaseSync } from 'node:sqlite';
import { emailPath, stripeHooksPath, stripePublishablePath, stripeSecretPath, twilioPath } from '../domain/integrations.ts';
import { splitPath } from '../domain/paths.ts';
import { webhooksPath } from '../domain/webhooks.ts';

/** Takes from a copy what it could reach members, other systems and their money with. */
export function leaveOutKeys(db: DatabaseSync) {
  // Otherwise they could still be read in the file
  db.exec('PRAGMA secure_delete = ON; BEGIN');
  const change = (collection: string, how: string) =>
    db.prepare(`UPDATE documents SET data = ${how}, version = version + 1 WHERE collection = ?`).run(collection);
  const without = (...fields: string[]) => `json_set(data, ${fields.map((field) => `'$.${field}', NULL`).join(', ')})`;
  const collectionOf = (path: string) => splitPath(path).collection;

  change(collectionOf(stripePublishablePath), without('publishableKey'));
  change(collectionOf(stripeSecretPath), without('secretKey'));
  // Nobody knows this one, so nobody can sign with it
  change(stripeHooksPath, "json_set(data, '$.secret', hex(randomblob(20)))");
  change(collectionOf(emailPath), without('apiKey'));
  change(collectionOf(twilioPath), without('authToken'));
  change(webhooksPath, without('url'));
  // "Revert" in the history would bring them back
  const settings = ['config/stripe', 'config/email', 'config/twilio', webhooksPath].map(
    (path) => `ltrim(data ->> '$.path', '/') LIKE '${path}/%'`,
  );
  change('trackedChanges', `iif(${settings.join(' OR ')}, ${without('old', 'new')}, data)`);
  db.exec('DELETE FROM push_keys; COMMIT');
}
