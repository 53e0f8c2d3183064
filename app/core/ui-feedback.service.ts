import { Injectable, inject, signal } from '@angular/core';
import { exampleAnalysis, headingAndMessage } from '#domain/analyses';
import { Overlays } from '../platform/overlays/overlays.service';
import type { ApiError } from './cloud-call';
import { linkOpener } from './open-link';

/** How the app tells people something. */
@Injectable({ providedIn: 'root' })
export class UiFeedbackService {
  private readonly overlays = inject(Overlays);
  private readonly openLink = linkOpener();

  /** "cart" while the last thing that happened in the shop was an addition. */
  readonly utilityMode = signal('utility');

  /** Resolves when it is on the screen. Line breaks in the message are kept; nothing else in it counts as markup. */
  presentAlert(header: string | null, subHeader: string | null, message: string): Promise<void> {
    return this.overlays.tell({
      header: header ?? undefined,
      subHeader: subHeader ?? undefined,
      message,
      cssClass: 'keeps-line-breaks',
    });
  }

  async presentToast(message: string, duration: number, position: 'bottom' | 'middle' = 'bottom'): Promise<void> {
    await this.endToast();
    await this.overlays.toast({ message, duration, position });
  }

  /** For what isn't so any more. */
  async endToast(): Promise<void> {
    await (await this.overlays.controller('toasts')).dismiss().catch(() => false);
  }

  /** Waits for a write. Returns whether it succeeded, and shows the reason if it didn't. */
  async saved(write: Promise<unknown>): Promise<boolean> {
    try {
      await write;
      return true;
    } catch (error) {
      console.error(error);
      const { isOpen, message } = error as ApiError;
      await this.presentAlert(isOpen ? 'Not known yet' : 'Not saved', null, message);
      return false;
    }
  }

  /** Asks before something is gone for good. Returns whether it is, and shows the reason if that failed. */
  async deleted(question: string, remove: () => Promise<unknown>): Promise<boolean> {
    return (await this.overlays.confirm('Delete', question, 'Delete')) && this.saved(remove());
  }

  /** Whether the text is on the clipboard now. Where the device doesn't allow that, people get it to copy by hand. */
  async copied(text: string): Promise<boolean> {
    try {
      await navigator.clipboard.writeText(text);
      return true;
    } catch (error) {
      console.warn(error);
      await this.presentAlert('To copy', null, text);
      return false;
    }
  }

  /** After `keepTyped` has brought back what somebody was typing. */
  typedBefore(until: 'saved' | 'added'): Promise<void> {
    return this.presentToast(`What you have typed before is still here. It isn’t ${until} yet.`, 4000);
  }

  presentToastWithOptions(message: string): Promise<void> {
    return this.presentToast(message, 1000);
  }

  /** Lets the person choose one of the analyses that staff attached to something, and opens it. */
  async analysisLaunch(addresses: string[]): Promise<void> {
    await this.overlays.choose('Analytics', [
      ...addresses.map((address) => ({
        text: headingAndMessage(address, 200).heading,
        icon: 'play',
        handler: () => void this.openAnalysis(address),
      })),
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
  }

  private async openAnalysis(address: string): Promise<void> {
    if (address.includes('select=time')) {
      const [{ DateRangeSelectPopover }, { returnCutOffDates }] = await Promise.all([
        import('./date-range-select.popover'),
        import('#domain/periods'),
      ]);
      const { data, role } = await this.overlays.openPopover<object, { period: string | null; timeframe: number | null }>(
        DateRangeSelectPopover,
      );
      if (role !== 'run' || !data) return;
      const { rangeStart, rangeEnd } = returnCutOffDates(data.period, data.timeframe);
      if (rangeStart && rangeEnd) address += `&startTime=${rangeStart.toISOString()}&endTime=${rangeEnd.toISOString()}`;
    }
    await this.openLink(address);
  }

  /** Asks staff for the address of an analysis; null when they think better of it. */
  async addAnalysis(): Promise<string | null> {
    const { data, role } = await this.overlays.ask({
      header: 'Analysis',
      inputs: [{ name: 'address', type: 'text', placeholder: exampleAnalysis }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Add', role: 'add' },
      ],
    });
    return role === 'add' ? (data?.values['address'] ?? '') : null;
  }
}
