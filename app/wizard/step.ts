import type { Signal } from '@angular/core';
import type { WizardStep } from '#domain/wizard';

/** What a step of the wizard asks. The frame has the button, and marks the step as done. */
export interface StepBody {
  readonly id: WizardStep['id'];
  /** What the button says. With "Skip", everything stays as it is. */
  readonly cta: Signal<string>;
  /** Stores what was chosen. False keeps the person here: they have been told why, or thought better of it. */
  take(): Promise<boolean>;
  /** The wizard is left, and what wasn't stored with it. */
  leave?(): void;
}
