/*
 * Keeps one run going through a single path: a chain of timeouts calls `press` about once a
 * second, `press` passes the run and the clock to `goOn`, and `take` stores the new state and
 * carries out what comes with it. Buttons, dialogs and changes of person enter through `press` as
 * well. The state lives in the signal of `RunningSequence`, so pages that read that service follow
 * without knowing this one. Work that waits for an answer is tied to its run by the start time.
 */
import { Injectable, Injector, computed, effect, inject, signal, untracked } from '@angular/core';
import { Haptics } from '@capacitor/haptics';
import type { ActionSheetButton, ToastButton } from '@ionic/angular';
import { MenuController } from '@ionic/angular/menu-controller';
import type { CustomerNoteRecord } from '#domain/notes';
import { newCompletion, noted } from '#domain/sequence-completions';
import { type Happening, type Press, type SequenceRun, type Step, goOn, highestLimit, resumeRun, startRun } from '#domain/sequence-run';
import type { SequenceInterval, SequenceRecord } from '#domain/sequences';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { stayAwake } from '../platform/phone/awake';
import { linkOpener } from './open-link';
import { AnalyticsService } from './analytics.service';
import { AuthService } from './auth.service';
import { KeptRun } from './kept-run';
import { NativeCalendarService } from './native-calendar.service';
import { RunningSequence } from './running-sequence';
import { SmartAudioService } from './smart-audio.service';
import { UiFeedbackService } from './ui-feedback.service';

const report = (error: unknown) => console.warn(error);

/** Runs a sequence on this device, on whatever page. `goOn` decides what happens, and this service carries it out. */
@Injectable({ providedIn: 'root' })
export class TimerService {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  /**
   * Gets the sound and calendar services when they are first needed, not together with this
   * service.
   */
  private readonly injector = inject(Injector);
  private readonly menus = inject(MenuController);
  private readonly overlays = inject(Overlays);
  private readonly openLink = linkOpener();

  private readonly running = inject(RunningSequence);
  private readonly run = this.running.run;
  readonly subjectTimer = this.running.subjectTimer;
  readonly currentIntervalIndex = this.running.currentIntervalIndex;
  readonly currentInterval = this.running.currentInterval;
  /** In seconds. */
  readonly currentTimeRemaining = computed(() => this.run()?.remaining ?? 0);
  /** "mm:ss" */
  readonly timerDisplayCountdown = computed(() => this.run()?.countdown ?? '00:00');
  /** How much of the current interval is over, from 0 to 1. */
  readonly progress = computed(() => {
    // With a length of 40 and 10 remaining this gives 0.75. A missing interval or a length of 0
    // gives 0, and so does a remaining time above the length.
    const length = this.currentInterval()?.length;
    return length ? Math.max(0, (length - this.currentTimeRemaining()) / length) : 0;
  });
  /** Whether time is counted: then the screen stays on. */
  private readonly counts = computed(() => {
    // A run that is held, has ended or waits for a trigger counts no time, so the screen may then
    // go dark.
    const run = this.run();
    return !!run && !run.end && !run.holds && this.currentInterval()?.type === 'timer';
  });
  /** Asks the running sequence to go on to its next interval. */
  readonly triggerNext = signal(false);
  /** It has been asked to, and does so at the next tick. */
  readonly movesOn = computed(() => !!this.run()?.next);

  /** Whose run it is; null while that is a guest's. */
  private owner: string | null = null;
  /**
   * Read when the run completes, so a note can be chosen at any time before that.
   */
  private readonly associatedNote = signal<CustomerNoteRecord | null>(null);
  private readonly kept = new KeptRun(this.run, this.associatedNote);
  private nextTick?: ReturnType<typeof setTimeout>;
  /** Toasts come and go one after another. */
  private toasts: Promise<unknown> = Promise.resolve();

  constructor() {
    effect((onCleanup) => {
      if (this.counts()) onCleanup(stayAwake());
    });
    effect(() => {
      if (!this.triggerNext()) return;
      // Set back at once, because setting a signal to the value it already has notifies nobody: a
      // second request would go unheard.
      this.triggerNext.set(false);
      untracked(() => this.press('next'));
    });
    effect(() => {
      const uid = this.auth.uid();
      // A run of one person ends when that person signs out or another signs in. This leaves early
      // and keeps the old owner; `startTimer` and `resume` set a new one.
      if (this.owner && this.owner !== uid) return untracked(() => this.press('stop'));
      // Who signs in during a run takes it along
      if (uid && !this.owner && untracked(this.run)) void this.kept.keep(uid);
      this.owner = uid;
    });
  }

  /** Only one runs at a time, and none that has no intervals. To be called in answer to a tap. */
  startTimer(sequence: SequenceRecord): void {
    if (this.run()) return;
    const uid = this.auth.uid();
    const limit = highestLimit(sequence);
    // The run gets its own copy, so later edits of the record don't reach it. The last argument is
    // null while the number of earlier completions is still being fetched; a guest, or a sequence
    // without a limit, starts with 0.
    const step = startRun(structuredClone(sequence), Date.now(), uid && limit ? null : 0);
    if (!step) return;
    // Has to happen before anything is awaited, while the browser still sees the tap.
    this.injector.get(SmartAudioService).allow();
    // Owner and note are set before `take`, since what it carries out may read both. The null also
    // drops the note of the run before.
    this.owner = uid;
    this.associatedNote.set(null);
    this.tell('start_sequence', sequence);
    this.take(step);
    void this.kept.keep(uid);
    this.waitForTick();
    // Must come after `take`: `forThisRun` notes the start of the run that is current when it is
    // called.
    if (uid && limit) void this.forThisRun(this.fetchPreviousCompletions(uid, sequence.id!, limit), (shown) => this.press({ shown }));
  }

  /** Goes on with what this person was in the middle of when the app was closed. */
  async resume(uid: string | null): Promise<void> {
    const kept = await this.kept.find(uid);
    // Checked after the wait, during which a run may have been started or another person may have
    // signed in.
    if (!kept || this.run() || this.auth.uid() !== uid) return;
    // No tap stands behind a resumed run, so the next click anywhere unlocks the sounds. Capturing
    // on the window hears it even if a handler further down stops the event.
    addEventListener('click', () => this.injector.get(SmartAudioService).allow(), { capture: true, once: true });
    this.owner = uid;
    this.associatedNote.set(kept.note);
    this.take(resumeRun(kept.run, Date.now()));
    this.waitForTick();
    void this.kept.keep(uid);
  }

  private async fetchPreviousCompletions(uid: string, sequenceId: string, limit: number): Promise<number> {
    // Reads no more records than the limit: with a limit of 3, somebody with 10 completions gets
    // 3.
    const earlier = this.database.collection(`users/${uid}/sequenceCompletions`).where('sequenceId', '==', sequenceId).limit(limit);
    // If that is unknown, rather show a message once more.
    return earlier.get().then(
      ({ length }) => length,
      () => 0,
    );
  }

  /** Ignores the answer if another run has begun. */
  private async forThisRun<T>(answer: Promise<T>, then: (answer: T) => void): Promise<void> {
    // The start time identifies the run. If there was no run at the call, or it is gone by the
    // time of the answer, `then` isn't called. A failed `answer` rejects here too, so callers
    // catch it where that matters.
    const start = this.run()?.start;
    const value = await answer;
    if (start && this.run()?.start === start) then(value);
  }

  private waitForTick(): void {
    // Keeps it to one chain of ticks, however often this is called. The chain ends by itself once
    // the run is null or has ended.
    clearTimeout(this.nextTick);
    const run = this.run();
    if (!run || run.end) return;
    // Aims at 1000 ms after the last tick, so that delays don't add up: if that was at 5000 and it
    // is 5300 now, it waits 700. A tick that is overdue gives a negative number and comes at once.
    // The upper bound matters when the device's clock is set back, which would otherwise stall the
    // run.
    const wait = Math.min(1000, run.ticked + 1000 - Date.now());
    this.nextTick = setTimeout(() => {
      this.press();
      this.waitForTick();
    }, wait);
  }

  /**
   * Without an argument this is a plain tick. Presses that arrive when there is no run, or after
   * its end, are ignored, so late answers and buttons need no check of their own.
   */
  private press(press?: Press): void {
    const run = this.run();
    if (run && !run.end) this.take(goOn(run, Date.now(), press));
  }

  private take({ run, happens }: Step): void {
    // Comes first, because the happenings compare themselves with the current run. They are
    // started in order but not awaited, and one that fails is only logged and doesn't keep the
    // others from starting.
    this.run.set(run);
    for (const happening of happens) this.carryOut(happening, run).catch(report);
  }

  private async carryOut(happening: Happening, run: SequenceRun): Promise<unknown> {
    switch (happening.does) {
      case 'sound':
        return this.injector.get(SmartAudioService).play(happening.key);
      case 'vibrate':
        return Haptics.vibrate({ duration: happening.time });
      case 'toggle':
        return this.menus.toggle(happening.menu);
      case 'open':
        return this.openLink(happening.route);
      case 'clear':
        return this.inTurn(async () => (await this.overlays.controller('toasts')).dismiss());
      case 'toast':
        return this.inTurn(() => this.intervalToast(happening.interval, run));
      case 'alert':
        return this.holdUp(this.intervalAlert(happening.interval));
      case 'stopped':
        // Cleared before the message is shown, so another sequence can start while that is still
        // open.
        this.run.set(null);
        return this.feedback.presentAlert('Stopped', null, 'Stopped prior to completion.');
      case 'completed':
        return this.timerComplete(run);
    }
  }

  private inTurn(work: () => Promise<unknown>): Promise<unknown> {
    // The queue goes on after a failure because the error is swallowed here. A `clear` that
    // follows a `toast` waits until the work for that toast is done, and so can't overtake it.
    return (this.toasts = this.toasts.then(work).catch(() => undefined));
  }

  /** Pauses the run until this is answered. */
  private holdUp(asked: Promise<unknown>): Promise<void> {
    // A dialog that fails is logged and counts as answered; otherwise the run would stay on hold.
    return this.forThisRun(asked.catch(report), () => this.press('resume'));
  }

  private intervalAlert({ alertTitle, toastMessage }: SequenceInterval): Promise<unknown> {
    return this.overlays.ask({ header: alertTitle ?? undefined, message: toastMessage ?? '', buttons: ['Ok'] });
  }

  private async intervalToast(interval: SequenceInterval, { start, index }: SequenceRun): Promise<void> {
    // To fetch it for the first time may take longer than the interval
    await this.overlays.controller('toasts');
    // A toast that was queued in interval 2 is dropped if the run has reached 3 by now, or if
    // another run has taken its place.
    const now = this.run();
    if (now?.start !== start || now.index !== index) return;
    const position = interval.toastPosition || 'bottom';
    await this.overlays.toast({
      message: interval.toastMessage ?? '',
      position,
      color: interval.toastColor || 'dark',
      duration: interval.toastDuration || 0,
      buttons: this.toastButtons(interval, position),
      cssClass: 'stays',
    });
  }

  private toastButtons(interval: SequenceInterval, position: string): ToastButton[] {
    const { infoMarkdown, type, hideNavbarTrigger, triggerMessage, forceClose } = interval;
    // An entry whose condition doesn't hold is false and is filtered out at the end.
    const buttons: (ToastButton | false)[] = [
      !!infoMarkdown && {
        side: 'start',
        icon: 'information-circle',
        htmlAttributes: { 'aria-label': 'Detail' },
        handler: () => void this.feedback.presentAlert('Detail', null, infoMarkdown),
      },
      type === 'triggered' && !hideNavbarTrigger && { side: 'end', text: triggerMessage, handler: () => this.triggerNext.set(true) },
      forceClose && {
        side: 'start',
        role: 'cancel',
        icon: position === 'top' ? 'caret-up' : 'caret-down',
        htmlAttributes: { 'aria-label': 'Close' },
      },
    ];
    return buttons.filter((button) => !!button);
  }

  /** Stores the finished run on the device first. It is uploaded when there is a connection. */
  private async timerComplete({ sequence, start, end }: SequenceRun): Promise<void> {
    const completion = { ...newCompletion(this.database.newId(), sequence, start, end!), ...noted(this.associatedNote()) };
    // Only a run with an owner carries a `uid` and `earns`; a guest's is stored without them.
    const owned = this.owner ? { ...completion, uid: this.owner, earns: true } : completion;
    // Stored before sounds, pages and messages, so that nothing going wrong there can lose the
    // run.
    this.auth.unauthSequenceCompletions.update((runs) => [...runs, owned]);
    this.tell('complete_sequence', sequence);

    const { completionSound, completionVibration, completionRoute, completionMessage } = sequence;
    if (completionSound) this.injector.get(SmartAudioService).play(completionSound);
    if (completionVibration) Haptics.vibrate({ duration: 1000 }).catch(report);
    this.injector.get(NativeCalendarService).noteRun(completion);
    // The page opens before the message, which then appears on top of it. Both catch their errors,
    // so that the run is cleared below in any case. Until then `startTimer` refuses another
    // sequence.
    if (completionRoute) await this.openLink(completionRoute).catch(report);
    if (completionMessage) await this.feedback.presentAlert('Complete', null, completionMessage).catch(report);
    this.run.set(null);
  }

  /** What the person can do with the running sequence; nothing while none runs. It waits meanwhile. */
  async timerUtilityActionSheet(): Promise<void> {
    const run = this.run();
    const interval = this.currentInterval();
    if (!run || run.end || !interval) return;
    const { associateCompletionWithNote, noteCollection } = run.sequence;
    // Types other than these two give undefined, and so no such button. A timer interval reads
    // "Skip" unless it has a `triggerMessage`.
    const next = { triggered: { text: 'Next', icon: 'play' }, timer: { text: 'Skip', icon: 'arrow-redo' } }[interval.type];
    const buttons: (ActionSheetButton | false)[] = [
      !!next && { ...next, text: interval.triggerMessage || next.text, handler: () => this.triggerNext.set(true) },
      associateCompletionWithNote && { text: 'Associate', icon: 'list', handler: () => void this.associateNote(noteCollection) },
      { text: 'Stop', icon: 'square', role: 'stop' },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ];
    // Holds the run before the sheet opens, so that no interval passes while the person is
    // choosing.
    this.press('hold');
    const asked = this.overlays.choose(
      'Options',
      buttons.filter((button) => !!button),
    );
    // Choosing to stop leads to a second question. Its promise is part of this one, so this
    // `resume` comes only after that has been answered too.
    await this.holdUp(asked.then(({ role }) => (role === 'stop' ? this.stopTimer() : undefined)));
  }

  async stopTimer(): Promise<void> {
    const sequence = this.subjectTimer();
    if (!sequence) return;
    this.tell('stop_sequence', sequence);
    this.press('hold');
    const asked = this.overlays.choose('Are you sure?', [
      { text: 'Continue', icon: 'close', role: 'cancel' },
      { text: 'Stop', icon: 'square', role: 'stop' },
    ]);
    // The inner promise settles first: a confirmed stop is pressed before the `resume` of
    // `holdUp`. Any other answer just lets the run go on.
    await this.holdUp(this.forThisRun(asked, ({ role }) => role === 'stop' && this.press('stop')));
  }

  /** Lets the person choose a note of theirs, of one notebook or all, for this run. */
  async associateNote(collection: string | null): Promise<void> {
    // Cleared before asking, so closing the choice without a selection leaves the run without a
    // note.
    this.associatedNote.set(null);
    const asked = this.overlays.openNamed<CustomerNoteRecord>('sequenceNote', { collection });
    await this.forThisRun(asked, ({ data, role }) => this.associatedNote.set(role === 'select' ? data! : null));
  }

  private tell(event: string, { id }: SequenceRecord): void {
    this.analytics.sendEvent(event, id!, null, null, { sequence_id: id });
  }
}
