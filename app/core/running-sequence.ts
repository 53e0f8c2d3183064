import { Injectable, computed, signal } from '@angular/core';
import type { SequenceRun } from '#domain/sequence-run';

/** The running sequence, for pages that only show it. `TimerService` runs it, and is loaded with the first sequence. */
@Injectable({ providedIn: 'root' })
export class RunningSequence {
  readonly run = signal<SequenceRun | null>(null);
  readonly subjectTimer = computed(() => this.run()?.sequence ?? null);
  /** The place of the current interval in the running sequence. */
  readonly currentIntervalIndex = computed(() => this.run()?.index ?? null);
  readonly currentInterval = computed(() => this.subjectTimer()?.intervals[this.currentIntervalIndex()!] ?? null);
}
