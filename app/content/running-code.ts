import { type Signal, effect, inject, signal, untracked } from '@angular/core';
import type { CodeScript } from '#domain/code-blocks';
import { PagesService } from '../core/pages.service';
import { defineKitElements } from './kit-elements';

/**
 * What staff wrote, as soon as it can be shown: when the kit's tags that it names work, and its first scripts are in. Whenever
 * it changes it starts again. Its scripts end with it, and with the component around the caller.
 */
export function runningCode<T>(code: Signal<T | null>, scriptsOf: (code: T) => readonly CodeScript[][]): Signal<T | null> {
  const pages = inject(PagesService);
  const running = signal<T | null>(null);

  const start = async (its: T, visit: { over: boolean }) => {
    const text = JSON.stringify(its);
    const libraries = text.includes('tuvo') && pages.loadLibraries();
    // First, so that what follows soon after the first scripts finds the markup in its place
    await Promise.all([defineKitElements([text]), libraries]).catch((error: unknown) => console.error(error));
    if (visit.over) return;
    const lists = scriptsOf(its).filter(({ length }) => length);
    await Promise.all(lists.map((scripts) => pages.defineScriptsHandler(scripts, visit)));
    if (!visit.over) running.set(its);
  };

  effect((onCleanup) => {
    const its = code();
    if (!its) return running.set(null);
    const visit = { over: false };
    onCleanup(() => {
      visit.over = true;
      void pages.removeScripts(visit);
    });
    untracked(() => void start(its, visit));
  });
  return running.asReadonly();
}
