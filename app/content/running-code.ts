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

  const start = async (its: T, visit: object) => {
    const text = JSON.stringify(its);
    await Promise.all([
      Promise.all([defineKitElements([text]), text.includes('tuvo') && pages.loadLibraries()]).catch((error: unknown) =>
        console.error(error),
      ),
      ...scriptsOf(its).map((scripts) => scripts.length && pages.defineScriptsHandler(scripts, visit)),
    ]);
  };

  effect((onCleanup) => {
    const its = code();
    if (!its) return running.set(null);
    const visit = {};
    let over = false;
    onCleanup(() => {
      over = true;
      void pages.removeScripts(visit);
    });
    untracked(() => void start(its, visit).then(() => over || running.set(its)));
  });
  return running.asReadonly();
}
