import { ElementRef, effect, inject } from '@angular/core';
import { onScreen } from '../core/live';

/** Frames for films and sounds ask for one of these. What is typed in others stays. */
const playing = /autoplay|fullscreen|encrypted-media|picture-in-picture/;

/** Stops the films and sounds inside the caller while its page is covered, as kept pages go on beneath the next ones. */
export function quietWhenCovered(): void {
  const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const shown = onScreen();
  let goOn: (() => void)[] = [];
  effect(() => {
    if (shown()) for (const one of goOn) one();
    goOn = shown() ? [] : [...[...host.querySelectorAll('iframe')].flatMap(takeOut), ...pauseAll(host)];
  });
}

/** Only moving backgrounds go on by themselves. */
const pauseAll = (host: HTMLElement) =>
  [...host.querySelectorAll<HTMLMediaElement>('video, audio')].flatMap((media) => {
    if (media.paused) return [];
    media.pause();
    return media.autoplay && media.muted ? () => void media.play().catch((error: unknown) => console.warn(error)) : [];
  });

/** Nobody can pause what another site plays. Another address would be one more step for "Back", so the frame itself goes. */
function takeOut(frame: HTMLIFrameElement): (() => void) | [] {
  if (!frame.allowFullscreen && !playing.test(frame.allow)) return [];
  const place = document.createComment('');
  frame.replaceWith(place);
  return () => place.replaceWith(frame);
}
