/*
 * Builds one flow in two steps: open an address first, then a sheet for adding a task about the
 * member. byPhone only picks the scheme of the address and hands over to at.
 */
import { inject } from '@angular/core';
import { Overlays } from '../platform/overlays/overlays.service';
import { openInBrowser } from '../platform/phone/browser';
import { TaskCrudModal, taskSheet } from './tasks/task-crud.modal';

/** The ways to reach a member. Once staff have reached somebody, they write down what came of it. */
export function reaching(uid: () => string) {
  const overlays = inject(Overlays);
  const at = async (address: string, autoMode: string) => {
    await openInBrowser(address);
    await overlays.openModal(TaskCrudModal, { mode: 'add', uid: uid(), autoMode }, taskSheet);
  };
  return {
    at,
    async byPhone(number: string) {
      const buttons = [
        { text: 'Call', icon: 'call', role: 'call' },
        { text: 'SMS', icon: 'chatbox', role: 'sms' },
        { text: 'Cancel', icon: 'close', role: 'cancel' },
      ];
      const { role } = await overlays.choose('Use phone?', buttons, number);
      // The role doubles as the autoMode of the task. Any role but "call" and "sms" opens neither
      // the phone nor the sheet.
      if (role === 'call') await at(`tel:${number}`, role);
      if (role === 'sms') await at(`sms:${number}`, role);
    },
  };
}
