import { computed, signal } from '@angular/core';

/** How far uploads that run side by side are. It stays up until the last of them has ended. */
export function uploadProgress() {
  /** From 0 to 1, one for each upload since the last pause. */
  const parts = signal<readonly number[]>([]);
  let running = 0;

  return {
    underway: computed(() => parts().length > 0),
    percentage: computed(() => (parts().length ? (100 * parts().reduce((sum, part) => sum + part, 0)) / parts().length : 0)),

    async follow<T>(upload: (report: (fraction: number) => void) => Promise<T>): Promise<T> {
      const index = parts().length;
      const report = (fraction: number) => parts.update((all) => all.with(index, fraction));
      parts.update((all) => [...all, 0]);
      running++;
      try {
        return await upload(report);
      } finally {
        running--;
        if (running) report(1);
        else parts.set([]);
      }
    },
  };
}
