import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';

/** The screen of a phone: 400 by 560 points at 1.8 pixels each. Above it is a line of text, since players lay their buttons over the foot. */
export const screen = { width: 400, height: 560, scale: 1.8 };
const size = { width: 720, height: 1152 };
/** Frames a second. Little moves. */
const rate = 10;

/** Where somebody pressed, in points. */
export interface Press {
  x: number;
  y: number;
}

/** A film made of pictures of the screen, in the format that every phone plays. The browser encodes it. */
export class Film {
  private readonly page: Page;

  private constructor(page: Page) {
    this.page = page;
  }

  static async start(browser: Browser): Promise<Film> {
    const page = await browser.newPage();
    const bundle = join(import.meta.dirname, '../../node_modules/mediabunny/dist/bundles/mediabunny.min.mjs');
    // Only a page with an address of this machine may encode
    await page.route('http://localhost/**', async (route) =>
      route.request().url().endsWith('.mjs')
        ? route.fulfill({ contentType: 'text/javascript', body: await readFile(bundle) })
        : route.fulfill({ contentType: 'text/html', body: '<canvas></canvas>' }),
    );
    await page.goto('http://localhost/');
    await page.evaluate(begin, { size, rate, screen, library: '/mediabunny.mjs' });
    return new Film(page);
  }

  /** Shows a picture for so many seconds, with the text above it, and a press that spreads at its end. */
  async show(picture: Buffer, text: string, seconds: number, press?: Press) {
    const frames = Math.max(1, Math.round(seconds * rate));
    await this.page.evaluate((shot) => window.film.show(shot), { picture: picture.toString('base64'), text, frames, press });
  }

  async end(): Promise<Buffer> {
    const film = await this.page.evaluate(() => window.film.end());
    await this.page.close();
    return Buffer.from(film, 'base64');
  }
}

interface Shot {
  picture: string;
  text: string;
  frames: number;
  press?: Press;
}

declare global {
  interface Window {
    film: { show(shot: Shot): Promise<void>; end(): Promise<string> };
  }
}

interface Setup {
  size: { width: number; height: number };
  screen: { height: number; scale: number };
  rate: number;
  library: string;
}

/** Runs in the page that encodes. */
async function begin({ size, screen, rate, library }: Setup) {
  const { BufferTarget, CanvasSource, Mp4OutputFormat, Output } = (await import(library)) as typeof import('mediabunny');
  const canvas = Object.assign(document.querySelector('canvas')!, size);
  const context = canvas.getContext('2d')!;
  const head = size.height - screen.height * screen.scale;
  const target = new BufferTarget();
  const output = new Output({ format: new Mp4OutputFormat({ fastStart: 'in-memory' }), target });
  const source = new CanvasSource(canvas, {
    codec: 'avc',
    fullCodecString: 'avc1.64001f',
    bitrate: 250_000,
    bitrateMode: 'variable',
    keyFrameInterval: 60,
    contentHint: 'text',
  });
  output.addVideoTrack(source, { frameRate: rate });
  await output.start();
  let frame = 0;

  const write = (text: string) => {
    context.fillStyle = '#20242c';
    context.fillRect(0, 0, size.width, head);
    context.fillStyle = '#fff';
    context.font = '600 31px "Open Sans", sans-serif';
    context.textAlign = 'center';
    context.textBaseline = 'middle';
    const lines = [''];
    for (const word of text.split(' ')) {
      const longer = `${lines.at(-1)} ${word}`.trim();
      if (context.measureText(longer).width > size.width - 64) lines.push(word);
      else lines[lines.length - 1] = longer;
    }
    lines.forEach((line, n) => context.fillText(line, size.width / 2, head / 2 + (n - (lines.length - 1) / 2) * 42));
  };

  window.film = {
    async show({ picture, text, frames, press }) {
      const image = new Image();
      image.src = `data:image/png;base64,${picture}`;
      await image.decode();
      const spread = press ? 5 : 0;
      for (let n = -frames; n < spread; n++) {
        context.drawImage(image, 0, head, size.width, size.height - head);
        write(text);
        if (press && n >= 0) {
          context.beginPath();
          context.arc(press.x * screen.scale, head + press.y * screen.scale, 22 + 8 * n, 0, 2 * Math.PI);
          context.fillStyle = `rgb(30 110 240 / ${0.55 - 0.09 * n})`;
          context.fill();
        }
        await source.add(frame++ / rate, 1 / rate);
      }
    },
    async end() {
      await output.finalize();
      const bytes = new Uint8Array(target.buffer!);
      let text = '';
      for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000));
      return btoa(text);
    },
  };
}
