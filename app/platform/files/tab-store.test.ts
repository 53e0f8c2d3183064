/*
 * Checks `tabStore` against a storage that holds 1000 characters over all its keys and throws
 * beyond that. Two stores share it, so what one deletes can let the other write what it had left
 * out.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { tabStore } from './tab-store.ts';

test('what is too large for the tab is left out alone, until there is room for it', async () => {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (name: string) => kept.get(name) ?? null,
    removeItem: (name: string) => kept.delete(name),
    setItem(name: string, text: string) {
      // The text already under this name doesn't count, since the new one replaces it.
      const others = [...kept].reduce((sum, [key, other]) => sum + (key === name ? 0 : other.length), 0);
      if (others + text.length > 1000) throw new Error('QuotaExceededError');
      kept.set(name, text);
    },
  };
  Object.defineProperty(globalThis, 'sessionStorage', { value: storage, configurable: true });
  let out: string[] = [];
  const forms = tabStore<string>('forms', (names) => (out = names));
  // A fresh store knows only what was written, as a reloaded page would.
  const afterReload = async () => (await tabStore<string>('forms').all()).map(([name]) => name);

  await forms.set('waiver', 'none');
  await forms.set('film', 'x'.repeat(2000));
  await forms.set('trial', 'Monday');
  assert.deepEqual([await afterReload(), out], [['waiver', 'trial'], ['film']]);
  assert.equal((await forms.get('film'))?.length, 2000, 'it is there as long as the page is');
  await forms.delete('film');
  assert.deepEqual(out, []);

  // The same picture is among the answers until they are sent
  const answers = tabStore<string>('answers');
  // Two photos of 600 characters exceed 1000 together, so the second store keeps its own in memory
  // only, until the delete below makes it write again.
  await answers.set('photo', 'x'.repeat(600));
  await forms.set('photo', 'x'.repeat(600));
  assert.deepEqual(out, ['photo']);
  await answers.delete('photo');
  assert.deepEqual([await afterReload(), out], [['waiver', 'trial', 'photo'], []]);
});
