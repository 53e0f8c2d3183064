import { Signal, computed, effect, inject, signal, untracked } from '@angular/core';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { DocumentError } from '#domain/documents';
import type { DynamicPage } from '#domain/dynamic-elements';
import { type Asking, dynamicRead } from '#domain/dynamic-query';
import { compareValues } from '#domain/queries';
import { pageQuery } from '../core/address';
import { AuthService } from '../core/auth.service';
import { isOffline } from '../core/is-offline';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { visits } from '../core/visits';
import { DynamicCtaHelpersService, type Found } from './dynamic-cta-helpers.service';

/** In milliseconds, before what nobody has seen yet is asked for again. Each try waits for a connection by itself. */
const pause = 1000;

const equal = (a: unknown, b: unknown) => compareValues(a, b) === 0;

/** What isn't for somebody is simply not there, and what is wrong with the settings is for staff to mend. */
const isTold = (error: unknown): error is DocumentError =>
  error instanceof DocumentError && (error.code === 'offline' || error.code === 'failed');

interface SectionElements {
  /** Those that this person may see. */
  readonly elements: Signal<CtaElement[]>;
  /** Until the first records are there. */
  readonly loading: Signal<boolean>;
  /** Why there is nothing to see. */
  readonly problem: Signal<DocumentError | null>;
  /** Whether more records can be read. */
  readonly more: Signal<boolean>;
  readonly asking: Signal<Asking>;
  /** Reads on, or begins again at the first page. Rejects when that fails, which people have read; what is shown then stays. */
  turn(direction: 'next' | 'first'): Promise<void>;
}

/** Who asks, with the parameters of the page around the caller, which may be covered by one with another address. */
export function askingHere(): Signal<Asking> {
  const auth = inject(AuthService);
  const query = pageQuery();
  return computed(() => ({ uid: auth.uid(), parameters: query.all() }), {
    equal,
  });
}

/**
 * The elements of a section: those that staff placed, or those that its query finds. They are read again when the section,
 * the person or the page's address changes, and with each visit. Only another query, or another person, begins with nothing. What is read
 * stays here; the stored section isn't touched. `all`: with the records that aren't for this person.
 */
export function sectionElements(content: () => ContentPageRecord, all: () => boolean): SectionElements {
  const auth = inject(AuthService);
  const feedback = inject(UiFeedbackService);
  const helpers = inject(DynamicCtaHelpersService);

  const section = computed(content, { equal });
  const asking = askingHere();
  /** Who reads what. Null where the settings are no query. */
  const question = computed(
    () => {
      const { uid } = asking();
      try {
        return { uid, read: dynamicRead(section(), asking()) };
      } catch {
        return null;
      }
    },
    { equal },
  );
  /** What members' lists look at before they show a record. */
  const viewer = computed(() => auth.viewerKnown() && auth.viewer(), { equal });
  const page = signal<DynamicPage | null>(null, { equal });
  /** What the page on screen is made of. */
  let found: Found | null = null;
  const loading = signal(false);
  const problem = signal<DocumentError | null>(null);
  let turns = 0;

  const show = (now: Found | null) => {
    found = now;
    page.set(now && helpers.defineDynamicCtas(section(), asking(), now));
  };

  async function turn(direction: 'next' | 'first' | 'same'): Promise<void> {
    const mine = ++turns;
    const after = direction === 'next' ? (page()?.next ?? null) : direction === 'same' ? (found?.after ?? null) : null;
    try {
      // Its texts and links may name the parameters, whatever the query asks
      if (direction === 'same' && found) show(found);
      const now = await helpers.find(section(), asking(), after, all());
      if (mine !== turns) return;
      show(now);
      problem.set(null);
      loading.set(false);
    } catch (error) {
      console.error(error);
      // Without a connection it is asked for again, so people see that it is still to come
      if (mine === turns && (page() || !isOffline(error))) {
        loading.set(false);
        if (!page() && isTold(error)) problem.set(error);
      }
      throw error;
    }
  }

  const visit = visits();
  let asked: unknown;
  effect((onCleanup) => {
    const now = question();
    asking();
    section();
    visit();
    const isKnown = !!viewer();
    if (!section().dynamicPath || !auth.checkedLoginStatus()) return;
    let isOver = false;
    let again: ReturnType<typeof setTimeout> | undefined;
    onCleanup(() => {
      isOver = true;
      clearTimeout(again);
    });
    const read = () => {
      loading.set(!page() && !problem());
      // Who comes back finds the same page of it, with what is there by now
      turn('same').catch((error: unknown) => {
        // Who has something to look at goes on from there
        if (isOffline(error) && !page() && !isOver) again = setTimeout(read, pause);
      });
    };
    untracked(() => {
      // What was found for another choice, or for somebody else, is no answer to this one
      if (now !== asked) {
        show(null);
        problem.set(null);
      }
      asked = now;
      if (isKnown) read();
      else loading.set(!page());
    });
  });

  return {
    elements: computed(
      () =>
        ((section().dynamicPath ? page()?.elements : section().ctas) ?? []).filter(
          (element) => element.position === 'inline' && auth.checkAssetRestrictedPassed(element),
        ),
      { equal: (a, b) => a.length === b.length && a.every((element, place) => element === b[place]) },
    ),
    loading: computed(() => !!section().dynamicPath && loading()),
    problem: computed(() => (section().dynamicPath ? problem() : null)),
    more: computed(() => !!page()?.next),
    asking,
    turn: (direction) =>
      turn(direction).catch((error: unknown) => {
        if (isTold(error)) void feedback.presentToast(error.message, 4000);
        throw error;
      }),
  };
}
