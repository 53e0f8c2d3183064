import { DestroyRef, ElementRef, Service, afterNextRender, inject } from '@angular/core';
import {
  type CanDeactivateFn,
  NavigationCancel,
  NavigationCancellationCode,
  NavigationEnd,
  NavigationError,
  NavigationSkipped,
  Router,
  type RouterStateSnapshot,
  type RunGuardsAndResolvers,
} from '@angular/router';
import { NavController } from '@ionic/angular/nav-controller';
import { Overlays } from '../platform/overlays/overlays.service';
import { numberTypedAddresses, pagesGivenUp } from './page-stack';

/** What somebody has typed, and not stored yet. */
export interface Unsaved {
  changed(): boolean;
  /** It is being stored, which goes on when the page is left, but not when the app is. */
  isUnderWay?(): boolean;
  /** For what is lost at other addresses than those that give up its page. */
  isLostAt?(url: string): boolean;
  /** As the page's own button does. Tells whether it is stored; if it isn't, people have read why. */
  save?(): Promise<boolean>;
  /** What that button says, where it isn't "Save"; null while the page has none. */
  button?(): string | null;
  discard?(): void;
  /** What becomes of it if they leave, where it isn't lost. */
  otherwise?: string;
}

interface Work extends Unsaved {
  /** None for what outlives the pages, and is lost with the app only. */
  host: HTMLElement | undefined;
}

/** In the `info` of a navigation: whoever uses a menu or a tab has done with the page, although it stays beneath the next one. */
export const elsewhere = 'elsewhere';

/** Asks those who leave before what they have typed is lost, whichever way they go. */
@Service()
export class UnsavedWork {
  private readonly navigation = inject(NavController);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly isOwnBack = numberTypedAddresses(this.router, this.navigation);

  private readonly works = new Set<Work>();
  /** What people have decided about on their way to another page; true is to be forgotten there. */
  private readonly decided = new Map<Work, boolean>();
  private asking: Promise<boolean> | null = null;

  constructor() {
    addEventListener('beforeunload', (event) => this.changed().length && event.preventDefault());
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationEnd) {
        for (const [work, isLeft] of this.decided) if (isLeft) work.discard?.();
        this.decided.clear();
      }
      const goesOn = [NavigationCancellationCode.Redirect, NavigationCancellationCode.SupersededByNewNavigation];
      const isOver = event instanceof NavigationCancel && !goesOn.includes(event.code!);
      if (isOver || event instanceof NavigationError || event instanceof NavigationSkipped) this.decided.clear();
    });
  }

  /** Until the answered function is called. */
  add(work: Work): () => void {
    this.works.add(work);
    return () => void this.works.delete(work);
  }

  /** For an end that nobody is asked about, as that of a session. */
  drop(): void {
    this.works.clear();
  }

  /** What would be lost with the app. */
  readonly changed = () => [...this.works].filter((work) => !this.decided.has(work) && work.changed());

  /** Whether the navigation that has begun is a Back that closes what lies over the page, and nothing else. */
  readonly onlyCloses = () => !this.asking && this.isOwnBack() && this.overlays.isOpen();

  /** Before another page is opened. */
  async mayOpen({ url }: RouterStateSnapshot): Promise<boolean> {
    if (this.onlyCloses()) {
      this.overlays.closeTop();
      return false;
    }
    if (!this.changed().length) return true;
    const { extras } = this.router.currentNavigation()!;
    const pages = pagesGivenUp(this.navigation, url, !!extras.replaceUrl);
    const isLeft = (host: HTMLElement) => !!host.closest('ion-modal') || pages.some((page) => page.contains(host));
    const lost = () =>
      this.changed().filter(
        ({ host, isUnderWay, isLostAt }) =>
          host && !isUnderWay?.() && (isLostAt ? isLostAt(url) : extras.info === elsewhere || isLeft(host)),
      );
    if (!lost().length) return true;
    // Whoever goes back twice is asked once
    return (this.asking ??= this.decide(lost).finally(() => (this.asking = null)));
  }

  /** Before the app is loaded anew, with which all pages go. What is being stored has a moment for it. */
  async mayReload(): Promise<boolean> {
    const isStoring = () => this.changed().some(({ isUnderWay }) => isUnderWay?.());
    for (const end = Date.now() + 5000; isStoring() && Date.now() < end;) await new Promise((resolve) => setTimeout(resolve, 50));
    const lost = () => this.changed().filter(({ host }) => host);
    return !lost().length || this.decide(lost);
  }

  private async decide(lost: () => Work[]): Promise<boolean> {
    const answer = await this.ask(lost());
    if (answer === 'stay') return false;
    if (answer === 'leave') for (const work of lost()) this.decided.set(work, true);
    // The newest first: what is saved in a modal joins a list on its page, which is to be saved then
    for (let work; (work = lost().at(-1)); this.decided.set(work, false)) if (!(await work.save!())) return false;
    return true;
  }

  /** Closes the modal on top, for whoever doesn't press its own button. */
  async closeModal(): Promise<void> {
    const modal = await this.overlays.topModal();
    const works = this.changed().filter(({ host }) => modal?.contains(host ?? null));
    const answer = works.length ? await this.ask(works) : 'leave';
    // The modal's own way to save also closes it
    if (answer === 'save') await works.at(-1)!.save!();
    if (answer !== 'leave') return;
    for (const work of works) work.discard?.();
    await this.overlays.closeModal();
  }

  /** A modal closes by itself only when nothing is lost. */
  mayClose(modal: HTMLElement, role?: string): boolean {
    const isSlip = role === 'gesture' || role === 'backdrop' || role === 'done';
    if (!isSlip || !this.changed().some(({ host }) => modal.contains(host ?? null))) return true;
    void this.closeModal();
    return false;
  }

  private async ask(works: readonly Work[]): Promise<'save' | 'leave' | 'stay'> {
    const buttons = works.map(({ save, button = () => 'Save' }) => save && button());
    // What is sent can't be taken back, so it goes before what is only saved
    const text = buttons.find((button) => button !== 'Save') ?? 'Save';
    const { role } = await this.overlays.ask({
      header: 'Not saved yet',
      message: works.find(({ otherwise }) => otherwise)?.otherwise ?? 'What you have changed is lost if you leave.',
      buttons: [
        ...(buttons.every(Boolean) ? [{ text, role: 'save' }] : []),
        { text: 'Leave', role: 'leave' },
        { text: 'Stay', role: 'cancel' },
      ],
    });
    return role === 'save' || role === 'leave' ? role : 'stay';
  }
}

/** Has those asked who leave the page, or the modal, around the caller while something in it isn't stored. */
export function askBeforeLeaving(work: Unsaved): void {
  const all = inject(UnsavedWork);
  const host = inject<ElementRef<HTMLElement>>(ElementRef, { optional: true })?.nativeElement;
  inject(DestroyRef).onDestroy(all.add({ ...work, host }));
  afterNextRender(() => {
    const modal = host?.closest('ion-modal');
    if (modal) modal.canDismiss = async (_, role) => all.mayClose(modal, role);
  });
}

/** For every page: whichever way somebody leaves it, they come by here. */
export const mayLeave: CanDeactivateFn<unknown> = (_page, _route, _state, next) => inject(UnsavedWork).mayOpen(next);

/** When a route's guards are asked: for another page, not for another "?id=", unless that is a Back which has something to close first. */
export const isGuarded: RunGuardsAndResolvers = (from, to) => `${from.url}` !== `${to.url}` || inject(UnsavedWork).onlyCloses();
