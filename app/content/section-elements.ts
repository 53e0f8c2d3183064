import { Signal, computed, effect, inject, signal, untracked } from '@angular/core';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import type { Data } from '#domain/documents';
import type { DynamicPage } from '#domain/dynamic-elements';
import type { Asking } from '#domain/dynamic-query';
import { compareValues } from '#domain/queries';
import { pageQuery } from '../core/address';
import { AuthService } from '../core/auth.service';
import { isOffline } from '../core/is-offline';
import { visits } from '../core/visits';
import { DynamicCtaHelpersService } from './dynamic-cta-helpers.service';

/** In milliseconds, before what nobody has seen yet is asked for again. Each try waits for a connection by itself. */
const pause = 1000;

const equal = (a: unknown, b: unknown) => compareValues(a, b) === 0;

interface SectionElements {
  /** Those that this person may see. */
  readonly elements: Signal<CtaElement[]>;
  /** Until the first records are there. */
  readonly loading: Signal<boolean>;
  /** Whether more records can be read. */
  readonly more: Signal<boolean>;
  readonly asking: Signal<Asking>;
  /** Reads on, or begins again at the first page. Rejects when that fails; what is shown then stays. */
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
 * the person or the page's address changes, and with each visit. What is read stays here; the stored section isn't touched.
 */
export function sectionElements(content: () => ContentPageRecord): SectionElements {
  const auth = inject(AuthService);
  const helpers = inject(DynamicCtaHelpersService);

  const section = computed(content, { equal });
  const asking = askingHere();
  const page = signal<DynamicPage | null>(null, { equal });
  /** The record after which the page on screen begins. */
  let start: Data | null = null;
  const loading = signal(false);
  let turns = 0;

  async function turn(direction: 'next' | 'first' | 'same'): Promise<void> {
    const mine = ++turns;
    const after = direction === 'next' ? (page()?.next ?? null) : direction === 'same' ? start : null;
    try {
      const found = await helpers.defineDynamicCtas(section(), asking(), after);
      if (mine !== turns) return;
      start = after;
      page.set(found);
    } catch (error) {
      console.error(error);
      throw error;
    } finally {
      if (mine === turns) loading.set(false);
    }
  }

  const visit = visits();
  let asked: unknown[] = [];
  effect((onCleanup) => {
    const now = [asking(), section()];
    visit();
    if (!section().dynamicPath || !auth.checkedLoginStatus()) return;
    // Who comes back finds the same page of it, with what is there by now
    const isSame = now.every((part, index) => part === asked[index]);
    asked = now;
    let isOver = false;
    let again: ReturnType<typeof setTimeout> | undefined;
    onCleanup(() => {
      isOver = true;
      clearTimeout(again);
    });
    const read = () => {
      loading.set(!page());
      turn(isSame ? 'same' : 'first').catch((error: unknown) => {
        // Who has something to look at goes on from there
        if (isOffline(error) && !page() && !isOver) again = setTimeout(read, pause);
      });
    };
    untracked(read);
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
    more: computed(() => !!page()?.next),
    asking,
    turn,
  };
}
