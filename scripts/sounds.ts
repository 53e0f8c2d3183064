/** Makes the app's short sounds, six tunes on each of three instruments: node scripts/sounds.ts */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

const rate = 16_000;

/** An instrument gives the swing of a tone of this pitch, so many seconds after it was struck. */
type Instrument = (pitch: number, time: number) => number;

const tone = (pitch: number, time: number) => Math.sin(2 * Math.PI * pitch * time);

const instruments: Record<string, Instrument> = {
  // A bell's overtones don't fit its pitch, and the high ones fade first.
  Glass: (pitch, time) =>
    tone(pitch, time) * Math.exp(-5 * time) +
    0.45 * tone(pitch * 2.76, time) * Math.exp(-9 * time) +
    0.2 * tone(pitch * 5.4, time) * Math.exp(-16 * time),
  // Two slightly different pitches that beat against each other, swelling softly.
  Space: (pitch, time) =>
    (tone(pitch / 2, time + 0.0008 * Math.sin(30 * time)) + 0.7 * tone(pitch / 2 + 3, time) + 0.3 * tone(pitch, time)) *
    Math.min(1, time / 0.04) *
    Math.exp(-4.5 * time),
  // A struck bar: short, with a knock at the start.
  Wood: (pitch, time) =>
    tone(pitch / 2, time) * Math.exp(-13 * time) +
    0.35 * tone(pitch * 2, time) * Math.exp(-32 * time) +
    0.25 * tone(pitch * 4.6, time) * Math.exp(-90 * time),
};

// prettier-ignore
/** Steps above a' with the moment at which each is struck. */
const tunes: Record<string, [time: number, step: number][]> = {
  Done: [[0, 3], [0.11, 10]],
  Error: [[0, -2], [0.14, -8]],
  Musical: [[0, 3], [0.1, 7], [0.2, 10], [0.3, 15]],
  Note: [[0, 7]],
  Notification: [[0, 10], [0.12, 10], [0.24, 15]],
  'Up&Down': [[0, 3], [0.11, 10], [0.22, 3]],
};

function play(instrument: Instrument, tune: [number, number][]): Float64Array {
  const length = Math.max(...tune.map(([time]) => time)) + 0.6;
  const sound = new Float64Array(Math.round(length * rate));
  for (const [start, step] of tune) {
    const pitch = 440 * 2 ** (step / 12);
    for (let i = Math.round(start * rate), time = 0; i < sound.length; i++, time += 1 / rate) {
      sound[i]! += instrument(pitch, time) * Math.min(1, time / 0.002);
    }
  }
  const loudest = sound.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  const fade = 0.08 * rate;
  return sound.map((value, i) => (0.6 * value * Math.min(1, (sound.length - 1 - i) / fade)) / loudest);
}

function wav(sound: Float64Array): Buffer {
  const file = Buffer.alloc(44 + sound.length * 2);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20); // plain samples
  file.writeUInt16LE(1, 22); // one channel
  file.writeUInt32LE(rate, 24);
  file.writeUInt32LE(rate * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(sound.length * 2, 40);
  sound.forEach((value, i) => file.writeInt16LE(Math.round(value * 32_767), 44 + i * 2));
  return file;
}

const folder = join(import.meta.dirname, '../app/assets/audio');
await mkdir(folder, { recursive: true });
for (const [family, instrument] of Object.entries(instruments)) {
  for (const [name, tune] of Object.entries(tunes)) {
    await writeFile(join(folder, `${family}_${name}.wav`), wav(play(instrument, tune)));
  }
}
