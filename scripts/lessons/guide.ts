import type { Person } from '../../tests/person.ts';
import type { Film, Press } from './film.ts';

/** Shows the app on a film: what they do there can be seen, with what they say above it. */
export class Guide {
  private readonly film: Pick<Film, 'show'>;
  private readonly person: Person;
  private text = '';

  constructor(film: Pick<Film, 'show'>, person: Person) {
    this.film = film;
    this.person = person;
  }

  /** For as long as it takes to read. */
  async say(text: string) {
    this.text = text;
    await this.show(1.5 + text.length * 0.055);
  }

  async tap(name: string) {
    const { page } = this.person;
    const target = page.getByText(name, { exact: true }).filter({ visible: true }).last();
    if (await target.count()) await target.scrollIntoViewIfNeeded();
    const before = await page.screenshot();
    await page.evaluate(() => {
      const note = ({ clientX: x, clientY: y }: PointerEvent) => ((window as { pressed?: Press }).pressed = { x, y });
      addEventListener('pointerdown', note, { capture: true, once: true });
    });
    await this.person.tap(name);
    const press = await page.evaluate(() => (window as { pressed?: Press }).pressed);
    await this.film.show(before, this.text, 0.6, press);
    await this.settle(before);
    await this.show(0.6);
  }

  /** Words in a few pieces, as if they were typed. */
  async fill(label: string, text: string) {
    const field = await (await this.person.field(label)).elementHandle();
    const parts = /[a-z]/i.test(text) ? 3 : 1;
    for (let part = 1; part <= parts; part++) {
      await field!.fill(text.slice(0, Math.ceil((part / parts) * text.length)));
      await this.show(0.3);
    }
  }

  /** Goes there without showing the way. */
  async open(address: string) {
    const before = await this.person.page.screenshot();
    await this.person.open(address);
    await this.settle(before);
  }

  private async show(seconds: number) {
    await this.film.show(await this.person.page.screenshot(), this.text, seconds);
  }

  /** Waits until something else is on the screen, and nothing moves there. */
  private async settle(before: Buffer) {
    const { page } = this.person;
    let last = before;
    for (let tries = 0; tries < 40; tries++) {
      await page.waitForTimeout(400);
      const now = await page.screenshot();
      if (now.equals(last) && !now.equals(before)) return;
      last = now;
    }
  }
}
