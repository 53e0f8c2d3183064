import type { Message } from '../business.ts';

/** Push services take 4096 bytes, of which the encryption for browsers needs some. */
const mostBytes = 3900;
const mostOfTitle = 1000;

const sizeOf = (notification: unknown) => Buffer.byteLength(JSON.stringify(notification));

/** Makes a notification with as much of the text as push services take. */
export function fitting<N>({ title, text }: Extract<Message, { kind: 'push' }>, make: (title: string, text: string) => N): N {
  const heading = beginning(title, (part) => sizeOf(part) <= mostOfTitle);
  return make(
    heading,
    beginning(text, (part) => sizeOf(make(heading, part)) <= mostBytes),
  );
}

function beginning(text: string, fits: (part: string) => boolean): string {
  if (fits(text)) return text;
  const letters = Array.from(text.slice(0, mostBytes));
  const upTo = (length: number) => `${letters.slice(0, length).join('').trimEnd()}…`;
  let [enough, tooMany] = [0, letters.length];
  while (tooMany - enough > 1) {
    const middle = Math.floor((enough + tooMany) / 2);
    if (fits(upTo(middle))) enough = middle;
    else tooMany = middle;
  }
  return upTo(enough);
}
