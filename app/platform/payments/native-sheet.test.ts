/*
 * Runs presentNatively against a plugin made of plain promises and a set of listeners. A payment
 * test opens a sheet, waits until it is presented and then emits the event that should settle it.
 * The calls and the listeners that remain show what was sent and whether it was tidied up.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { presentNatively } from './native-sheet.ts';
import type { StripePlugin } from './native-sheet.ts';

/** The payment plugin of a phone, as far as the app sees it. */
class Plugin implements StripePlugin {
  readonly listeners = new Set<{ event: string; run: (detail: unknown) => void }>();
  readonly calls: unknown[][] = [];
  /**
   * Resolved by present, so that a test knows when the sheet is up and its listeners are in place.
   */
  presented = Promise.withResolvers<void>();
  loads = true;

  initialize = async () => undefined;
  createPaymentSheet = (options: object) => this.create('sheet', options);
  createPaymentFlow = (options: object) => this.create('flow', options);
  presentPaymentSheet = () => this.present('sheet');
  presentPaymentFlow = () => this.present('flow');
  /**
   * Confirming emits the completion itself, which is why the setup test needs no event of its own.
   */
  confirmPaymentFlow = async () => this.emit('paymentFlowCompleted');

  async addListener(event: string, run: (detail: unknown) => void) {
    const listener = { event, run };
    this.listeners.add(listener);
    return { remove: async () => void this.listeners.delete(listener) };
  }

  emit(name: string, detail?: unknown) {
    // Runs over a copy, so listeners that come or go during an event don't change who hears it.
    for (const { event, run } of [...this.listeners]) if (event === name) run(detail);
  }

  private async create(kind: string, options: object) {
    if (!this.loads) throw new Error('no connection');
    this.calls.push([kind, options]);
  }

  private async present(kind: string) {
    this.calls.push([kind]);
    this.presented.resolve();
  }
}

const request = { clientSecret: 'secret', customerId: 'cus', ephemeralKey: 'ek', merchantName: 'Studio' };

test('the first event of a sheet settles it, and a later sheet settles only itself', async () => {
  const plugin = new Plugin();
  const open = async (event: string, detail?: unknown) => {
    // A new promise for each sheet: the last one is already resolved and would let the event go
    // out before anybody listens.
    plugin.presented = Promise.withResolvers();
    const outcome = presentNatively(plugin, 'payment', request);
    await plugin.presented.promise;
    plugin.emit(event, detail);
    return outcome;
  };
  await assert.rejects(open('paymentSheetFailed', new Error('declined')), /declined/);
  assert.equal(await open('paymentSheetCanceled'), 'cancelled');
  assert.equal(await open('paymentSheetCompleted'), 'completed');
  assert.equal(plugin.listeners.size, 0);
  const options = { customerId: 'cus', customerEphemeralKeySecret: 'ek', merchantDisplayName: 'Studio', withZipCode: false };
  // Creating is recorded before presenting, so the first entry holds the options of the first
  // sheet.
  assert.deepEqual(plugin.calls[0], ['sheet', { ...options, paymentIntentClientSecret: 'secret' }]);
});

test('a card is saved once its entry is confirmed; a sheet that does not load fails', async () => {
  const plugin = new Plugin();
  assert.equal(await presentNatively(plugin, 'setup', request), 'completed');
  plugin.loads = false;
  await assert.rejects(presentNatively(plugin, 'setup', request), /no connection/);
  assert.equal(plugin.listeners.size, 0);
});
