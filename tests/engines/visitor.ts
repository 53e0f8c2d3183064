import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import type { Engine } from './engine.ts';

const patience = 20_000;

/** Somebody who uses the app in any browser: with fewer words than `Person`, and none that only one browser knows. */
export class Visitor {
  private readonly engine: Engine;
  private readonly url: string;

  constructor(engine: Engine, url: string) {
    this.engine = engine;
    this.url = url;
  }

  /** Opens the app anew, at an address such as "#/profile". */
  async start(at = '') {
    // The same page with another "#" isn't loaded again
    await this.engine.open('about:blank');
    await this.engine.open(`${this.url}/${at}`);
    await this.engine.run(prepare);
  }

  /** Presses what has this name and nothing above it. */
  async tap(name: string) {
    const { x, y } = await this.wait(`"${name}"`, () => this.engine.run(placeOf, name));
    await this.engine.press(x, y);
  }

  async fill(label: string, text: string) {
    // A sheet that has just opened takes the focus for itself
    await this.wait(`"${text}" in "${label}"`, async () => {
      await this.tap(label);
      await this.engine.type(text);
      return this.engine.run((text) => (document.activeElement as HTMLInputElement).value === text, text);
    });
  }

  async see(text: string) {
    await this.wait(`"${text}"`, () => this.engine.run((text) => document.body.innerText.includes(text), text));
  }

  /** Waits for what the page says of itself. */
  async finds<R>(what: string, look: () => R): Promise<Awaited<R>> {
    return (await this.wait(what, () => this.engine.run(look))) as Awaited<R>;
  }

  private async wait<R>(what: string, look: () => Promise<R>): Promise<NonNullable<R>> {
    for (const end = Date.now() + patience; ; await pause(100)) {
      const found = await look();
      if (found) return found;
      if (Date.now() > end) assert.fail(`${what} never came. There is:\n${await this.engine.run(() => document.body.innerText)}`);
    }
  }
}

/** Whoever is let into the browser's own chooser takes a small picture there. */
function prepare() {
  const open = HTMLInputElement.prototype.showPicker;
  HTMLInputElement.prototype.showPicker = function () {
    open.call(this);
    // Without a screen it closes again
    this.oncancel = null;
    const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 40 });
    canvas.getContext('2d')!.fillRect(0, 0, 30, 30);
    canvas.toBlob((picture) => {
      const chosen = new DataTransfer();
      chosen.items.add(new File([picture!], 'beach.png', { type: 'image/png' }));
      this.files = chosen.files;
      this.dispatchEvent(new Event('change'));
    });
  };
}

/** Where to press the smallest thing with this name, once it stands still and nothing covers it. */
async function placeOf(name: string) {
  const names = (one: HTMLElement) => [
    one.getAttribute('aria-label'),
    (one as HTMLInputElement).placeholder,
    ...[...((one as HTMLInputElement).labels ?? [])].map((label) => label.innerText),
    one.innerText,
  ];
  const middle = (one: HTMLElement) => {
    const { left, top, width, height } = one.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  };
  const all = [...document.querySelectorAll<HTMLElement>('body *')].reverse();
  const found = all.filter((one) => names(one).some((text) => text?.trim().toLowerCase() === name.toLowerCase()));
  for (const one of found) {
    one.scrollIntoView({ block: 'nearest' });
    const before = middle(one);
    await new Promise((done) => setTimeout(done, 100));
    const { x, y } = middle(one);
    const top = document.elementFromPoint(x, y);
    // What can't be used yet lets presses through
    const isFree = top && (one.contains(top) || top === one.closest('ion-item, ion-button, button'));
    if (isFree && x === before.x && y === before.y) return { x, y };
  }
  return null;
}
