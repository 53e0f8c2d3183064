import { Signal, computed, effect, inject, signal, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import type { DynamicPage } from '#domain/dynamic-elements';
import type { Asking } from '#domain/dynamic-query';
import { compareValues } from '#domain/queries';
import { AuthService } from '../core/auth.service';
import { DynamicCtaHelpersService } from './dynamic-cta-helpers.service';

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
  const query = toSignal(inject(ActivatedRoute).queryParamMap, { requireSync: true });
  return computed(() => ({ uid: auth.uid(), parameters: Object.fromEntries(query().keys.map((key) => [key, query().get(key) ?? ''])) }), {
    equal,
  });
}

/**
 * The elements of a section: those that staff placed, or those that its query finds. They are read again when the section,
 * the person or the page's address changes. What is read stays here; the stored section isn't touched.
 */
export function sectionElements(content: () => ContentPageRecord): SectionElements {
  const auth = inject(AuthService);
  const helpers = inject(DynamicCtaHelpersService);

  const section = computed(content, { equal });
  const asking = askingHere();
  const page = signal<DynamicPage | null>(null);
  const loading = signal(false);
  let turns = 0;

  async function turn(direction: 'next' | 'first'): Promise<void> {
    const mine = ++turns;
    try {
      const found = await helpers.defineDynamicCtas(section(), asking(), direction === 'next' ? page()?.next : null);
      if (mine === turns) page.set(found);
    } catch (error) {
      console.error(error);
      throw error;
    } finally {
      if (mine === turns) loading.set(false);
    }
  }

  effect(() => {
    asking();
    if (!section().dynamicPath || !auth.checkedLoginStatus()) return;
    untracked(() => {
      loading.set(!page());
      turn('first').catch(() => undefined);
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
    more: computed(() => !!page()?.next),
    asking,
    turn,
  };
}
