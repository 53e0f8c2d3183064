import { Injectable, computed, signal } from '@angular/core';
import type { SequenceRecord } from '#domain/sequences';

/** The sequence of intervals that is running, if there is one. */
@Injectable({ providedIn: 'root' })
export class TimerService {
  readonly subjectTimer = signal<SequenceRecord | null>(null);
  /** The place of the current interval in the running sequence. */
  readonly currentIntervalIndex = signal<number | null>(null);
  /** In seconds. */
  readonly currentTimeRemaining = signal(0);
  /** Asks the running sequence to go on to its next interval. */
  readonly triggerNext = signal(false);
  /** "mm:ss" */
  readonly timerDisplayCountdown = computed(() => {
    const seconds = Math.max(0, this.currentTimeRemaining());
    return [Math.floor(seconds / 60), seconds % 60].map((part) => String(part).padStart(2, '0')).join(':');
  });

  /** What the person can do with the running sequence; nothing while none runs. */
  async timerUtilityActionSheet(): Promise<void> {}
}
