/** Sequences: timed steps, as in a workout. */

import type { CtaElement } from './cta-element.ts';
import type { CustomerNoteRecord } from './notes.ts';
import { openToAll } from './visibility.ts';

/** One step of a sequence. */
export const newInterval = (id: string) => ({
  /** A timer ends by itself, a triggered interval when the person says so. */
  type: 'timer' as 'timer' | 'triggered',
  name: null as string | null,
  triggerMessage: 'Next',
  triggerColor: 'primary' as string | null,
  hideNavbarTrigger: false,
  hideNavbarFeatures: false,
  hideNavbarUtility: false,
  /** In seconds. */
  length: 0,
  image: null as string | null,
  color: null as string | null,
  infoMarkdown: null as string | null,
  onStartRoute: null as string | null,
  /** These two are known of a run only. */
  complete: false,
  completeTime: null as Date | null,
  onStartMessage: null as string | null,
  rewardPrograms: [] as string[],
  rewardStamps: 0,
  sound: null as string | null,
  vibration: false,
  forceClose: false,
  displayMessage: null as 'toast' | 'alert' | null,
  displayMessageOnlyXTimes: null as number | null,
  alertTitle: null as string | null,
  /** Seconds since the interval began. */
  utilityToggleTimes: [] as number[],
  featureToggleTimes: [] as number[],
  disableUtilityMenu: false,
  disableFeatureMenu: false,
  hideTimerbarToggle: false,
  hideTimerbarOnStart: false,
  showTimerbarOnStart: false,
  hideTime: false,
  hidePauseStop: false,
  /** In seconds before the end. */
  countdownToEnd: 0,
  countdownSound: null as string | null,
  countdownVibration: false,
  toastColor: 'dark' as string | null,
  toastPosition: 'bottom' as 'bottom' | 'middle' | 'top' | null,
  /** In milliseconds. */
  toastDuration: null as number | null,
  toastMessage: null as string | null,
  /** A copy of an interval may carry the same one, so intervals are found by their place. */
  id,
});

export type SequenceInterval = ReturnType<typeof newInterval>;

/** `sequences/{id}` */
export const newSequence = () => ({
  id: null as string | null,
  index: 0,
  groupId: null as string | null,
  name: null as string | null,
  description: null as string | null,
  analysisUrls: [] as string[],
  image: null as string | null,
  icon: null as string | null,
  completionRoute: null as string | null,
  completionMessage: null as string | null,
  completionSound: null as string | null,
  completionVibration: true,
  intervals: [] as SequenceInterval[],
  rewardPrograms: [] as string[],
  addCompletionToCalendar: false,
  associateCompletionWithNote: false,
  noteCollection: null as string | null,
  availableAt: [] as string[],
  requiredGroups: [] as string[],
  restrictedGroups: [] as string[],
  platforms: [] as string[],
  authStates: [] as string[],
  restrictedMessage: null as string | null,
  restrictedRoute: null as string | null,
  displaySlides: false,
  slideFullHeight: false,
  inactiveColor: null as string | null,
  activeColor: null as string | null,
  contentColor: null as string | null,
  timerbarColor: null as string | null,
  progressColor: null as string | null,
  displayManualAdd: false,
  displayPlayCta: 'Play',
  startColor: null as string | null,
  ctas: [] as CtaElement[],
  addToGroup: null as string | null,
});

export type SequenceRecord = ReturnType<typeof newSequence>;

/** What somebody who starts it is in for. How long it takes is known only if each of its intervals ends by itself. */
export function extentOf({ intervals }: Partial<Pick<SequenceRecord, 'intervals'>>): string {
  if (!intervals?.length) return '';
  const number = `${intervals.length} interval${intervals.length === 1 ? '' : 's'}`;
  if (intervals.some(({ type }) => type !== 'timer')) return number;
  const seconds = intervals.reduce((sum, { length }) => sum + (length || 0), 0);
  return `${number}, ${seconds < 60 ? `${seconds} seconds` : `${Math.round(seconds / 60)} min`}`;
}

/** `sequenceGroups/{id}` */
export const newSequenceGroup = () => ({
  id: null as string | null,
  index: 100,
  name: null as string | null,
  description: null as string | null,
  photo: null as string | null,
  icon: null as string | null,
  ...openToAll(),
});

export type SequenceGroupRecord = ReturnType<typeof newSequenceGroup>;

/** `users/{uid}/sequenceCompletions/{id}`: a finished run, with the sequence as it was then. */
export interface SequenceCompletionRecord {
  sequence: SequenceRecord;
  start: Date;
  end: Date;
  project: null;
  note: null;
  id: string | null;
  sequenceGroupId: string | null;
  sequenceId: string;
  associatedNote: CustomerNoteRecord | null;
  noteId: string | null;
  noteCollectionId: string | null;
}
