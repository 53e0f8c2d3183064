import type { WritableSignal } from '@angular/core';
import type { Overlays } from '../platform/overlays/overlays.service';

/** What a member wants to say about an order, or a product in it. `notes` has it from the first letter on, so that the device can keep it. */
export async function askForNotes(overlays: Overlays, notes: WritableSignal<string | null>): Promise<void> {
  const { role } = await overlays.ask({
    header: 'Notes',
    inputs: [
      {
        name: 'notes',
        type: 'textarea',
        value: notes() ?? '',
        attributes: { onInput: ({ target }: Event) => notes.set((target as HTMLTextAreaElement).value) },
      },
    ],
    buttons: [
      { text: 'Cancel', role: 'cancel', cssClass: 'secondary' },
      { text: 'Done', role: 'done' },
    ],
  });
  if (role === 'cancel' || !notes()) notes.set(null);
}
