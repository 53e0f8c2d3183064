/*
 * Shares the window's inner width as one read-only signal, set anew on each resize.
 */
import { signal } from '@angular/core';

const width = signal(window.innerWidth);
window.addEventListener('resize', () => width.set(window.innerWidth));

/** In pixels. */
export const windowWidth = width.asReadonly();
