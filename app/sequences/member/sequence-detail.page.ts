/*
 * Shows one sequence and keeps the page in step with the shared timer. The stored record passes
 * through the access rule before it becomes `sequence`, while a run of this same sequence goes
 * before both. Colours, intervals and slides all derive from `sequence`. Starting and advancing
 * only tell the timer service; its current interval then comes back through two effects, one that
 * moves the slide and one that scrolls the current card into view.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, afterRenderEffect, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { colorsOn } from '#domain/page-colors';
import type { SequenceRecord } from '#domain/sequences';
import { type ColorFamily, asColor, familyColor } from '#domain/theme';
import { segmentsOf } from '#domain/visibility';
import { CarouselComponent } from '../../content/carousel.component';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { linkOpener } from '../../core/open-link';
import { SanitizePipe } from '../../core/sanitize.pipe';
import { ThemeService } from '../../core/theme.service';
import { TimerService } from '../../core/timer.service';
import { GoneComponent } from '../../kit/page/gone.component';
import { GroundDirective } from '../../kit/page/ground.directive';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NotShownComponent } from '../../kit/page/not-shown.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SequenceCompletionCrudModal } from './sequence-completion-crud.modal';

/** Somebody starts a sequence here, and follows it: as a list of its intervals, or one slide at a time. */
@Component({
  selector: 'sequence-detail',
  imports: [
    CarouselComponent,
    GoneComponent,
    GroundDirective,
    IonButton,
    IonIcon,
    IonProgressBar,
    MemberPageComponent,
    NavbarComponent,
    NgTemplateOutlet,
    NotShownComponent,
    SanitizePipe,
  ],
  templateUrl: './sequence-detail.page.html',
  styleUrl: './sequence-detail.page.css',
})
export class SequenceDetail {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  private readonly theme = inject(ThemeService).defaults;
  private readonly openLink = linkOpener();
  protected readonly timer = inject(TimerService);
  readonly tid = input.required<string>();

  protected readonly stored = live(() => this.database.doc<SequenceRecord>(`sequences/${this.tid()}`));
  /**
   * The timer is shared, so it may be running another sequence; comparing ids keeps that run from
   * taking over this page.
   */
  private readonly running = computed(() => {
    const running = this.timer.subjectTimer();
    return running?.id === this.tid() ? running : null;
  });
  private readonly asMet = asMet('sequences');
  /** The rule that keeps this person out. */
  protected readonly closed = computed(() => {
    const its = this.stored();
    // The record's own segments count only once everything has loaded and the viewer doesn't enter
    // the controls. In other cases an empty rule is checked. The result is null when the check
    // passes, so a value here is the very rule that failed.
    const rule = its && !this.waiting.loading() && !this.auth.entersControls() ? segmentsOf(this.asMet(its)) : {};
    return this.auth.checkAssetRestrictedPassed(rule) ? null : rule;
  });
  protected readonly waiting = {
    // Waits for the viewer as well as the record: before it is known who is looking, `closed`
    // could not judge the rule.
    loading: () => this.stored.loading() || this.asMet.loading() || !this.auth.viewerKnown(),
    error: this.stored.error,
  };
  /** Whoever is in the middle of it goes on with what they have begun, whatever staff change meanwhile. */
  protected readonly sequence = computed(() => this.running() ?? (this.waiting.loading() || this.closed() ? null : this.stored()));
  protected readonly name = computed(() => {
    // Passes over `closed` on purpose: the page keeps its title and picture even when `sequence`
    // is null because of the rule.
    const its = this.running() ?? this.stored();
    return its ? { name: its.name ?? '', description: its.description, icon: its.icon, image: its.image } : null;
  });
  protected readonly intervals = computed(() => this.sequence()?.intervals ?? []);
  protected readonly ctas = computed(() => (this.sequence()?.ctas ?? []).filter(({ position }) => position === 'inline'));

  /** Of what starts it; in a list it is the one thing to press. */
  protected readonly color = computed(() => this.sequence()?.startColor || (this.sequence()?.displaySlides ? 'light' : 'primary'));
  protected readonly background = computed(() => this.colorOf(this.sequence()?.contentColor));
  /**
   * Without an active colour the current interval falls back to "medium"; without an inactive one
   * the others get null, so no look at all. `background` comes after the spread and therefore wins
   * over a background from `colorsOn`.
   */
  private readonly looks = computed(() => {
    const { activeColor, inactiveColor } = this.sequence() ?? {};
    const look = (color: string | null) => (color ? { ...colorsOn(this.theme(), color), background: color } : null);
    return { current: look(this.colorOf(activeColor || 'medium')), other: look(this.colorOf(inactiveColor)) };
  });
  protected readonly lookOf = (place: number) => this.looks()[this.isCurrent(place) ? 'current' : 'other'];

  /** The description is the first one. */
  protected readonly slides = computed(() => [null, ...this.intervals()]);
  /**
   * An index into `slides`, one ahead of the interval's own place: with three intervals it runs
   * from 0 to 3, and interval 0 is on slide 1.
   */
  protected readonly slide = signal(0);

  constructor() {
    // A plain variable and not a signal, so that writing it at the end of the effect doesn't set
    // the effect off again.
    let wasRunning = false;
    effect(() => {
      // Null when the timer runs some other sequence, even though it then has a current interval.
      const place = this.running() ? this.timer.currentIntervalIndex() : null;
      // What `afterRun` reads, such as the intervals and the completion route, must not become a
      // dependency: only the timer's progress should move the slide.
      untracked(() => {
        if (place !== null) this.slide.set(place + 1);
        else if (wasRunning) this.slide.update((slide) => this.afterRun(slide));
      });
      // Set after the comparison, so the step from running to not running is seen exactly once,
      // and later passes leave the slide where the reader puts it.
      wasRunning = place !== null;
    });
    // Injected here because the callback below runs later, outside the injection context, where
    // `inject` would throw.
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Runs after rendering, since the element with the class `current` must be in the page before
    // it can be found.
    afterRenderEffect((onCleanup) => {
      if (!this.sequence() || this.timer.currentIntervalIndex() === null) return;
      const card = host.querySelector('.current');
      if (!card) return;
      // It also grows when its button is there, and when people come back to this page
      const sizes = new ResizeObserver(() => card.scrollIntoView({ block: 'center', behavior: 'smooth' }));
      // An observer also reports once when it begins to observe, so this brings about the first
      // scroll too.
      sizes.observe(card);
      // Without this the card of the previous interval would still be observed, and could pull the
      // page back to itself.
      onCleanup(() => sizes.disconnect());
    });
  }

  /** Back to the description after the last interval, unless another page comes next; else to the first interval. */
  private afterRun(slide: number): number {
    // With three intervals, a run that stops on slide 2 goes to slide 1, while one that stops on
    // slide 3 goes on to the next line.
    if (slide !== this.intervals().length) return 1;
    // There it returns to 0, or stays on 3 when a completion route is set. A sequence of one
    // interval stays on slide 1, which is its first and its last.
    return slide === 1 || this.sequence()?.completionRoute ? slide : 0;
  }

  private colorOf(name: string | null | undefined): string | null {
    if (!name) return null;
    // Red and green are the same in every theme
    const fixed = () => getComputedStyle(document.documentElement).getPropertyValue(`--ion-color-${name}`);
    // The theme is asked first. `fixed` is a function so that the computed style is read only when
    // the theme has no such colour.
    return familyColor(this.theme(), name as ColorFamily) ?? asColor(fixed()) ?? null;
  }

  protected isCurrent(place: number): boolean {
    // Places count from 0. With no interval under way the index is null, which equals no place.
    return this.timer.currentIntervalIndex() === place;
  }

  protected play(): void {
    // The id is set from the address because `running` compares the timer's id with `tid`. The `!`
    // checks nothing, so this belongs only where a sequence is shown.
    this.timer.startTimer({ ...this.sequence()!, id: this.tid() });
  }

  protected next(): void {
    // Only raises a flag on the timer service. The slide doesn't move here but once the timer's
    // current interval changes.
    this.timer.triggerNext.set(true);
  }

  protected async manualLog(): Promise<void> {
    // A run is logged under an account, so without one this leads to sign-in and stops; the modal
    // doesn't open by itself afterwards.
    if (!this.auth.uid()) return void (await this.auth.toSignIn());
    const sequence = { ...this.sequence()!, id: this.tid() };
    await this.overlays.openModal(SequenceCompletionCrudModal, { mode: 'add', sequence }, { cssClass: 'form-sheet' });
  }

  protected async pressCta(route: string | null): Promise<void> {
    if (route) await this.openLink(route);
  }
}
