import { Injectable } from '@angular/core';
import { isNative } from '../platform/phone/device';

export interface Sound {
  key: string;
  asset: string;
}

const families = ['Glass', 'Space', 'Wood'];
const names = ['Done', 'Error', 'Musical', 'Note', 'Notification', 'Up&Down'];

/** The app's short sounds. They play in browsers only. */
@Injectable({ providedIn: 'root' })
export class SmartAudioService {
  readonly soundsAvailable = families.flatMap((family) =>
    names.map((name) => ({
      key: `${family}_${name.replace('&', '')}`.toLowerCase(),
      path: `assets/audio/${family}_${name}.wav`,
    })),
  );
  /** Empty in the phone app. */
  readonly sounds: readonly Sound[] = isNative() ? [] : this.soundsAvailable.map(({ key, path }) => ({ key, asset: path }));
  private readonly player = new Audio();

  constructor() {
    // The browser fetches them now, so that they are there when they are needed
    for (const { asset } of this.sounds) new Audio(asset).preload = 'auto';
  }

  getSounds(): readonly Sound[] {
    return this.sounds;
  }

  /** Phones play only what a tap has begun. Whoever calls this in answer to one may play sounds later on. */
  allow(): void {
    this.player.load();
  }

  /** False when there is no such sound here. One that starts takes the place of one that still plays. */
  play(key: string | null | undefined): boolean {
    const sound = this.sounds.find((entry) => entry.key === key);
    if (!sound) return false;
    this.player.src = sound.asset;
    this.player.play().catch(() => undefined);
    return true;
  }
}
