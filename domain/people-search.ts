/** How staff find people: a name with any apostrophe, with accents or none, a phone number however it is written. */

import { countryCodeList } from './countries.ts';
import type { Condition } from './documents.ts';
import { type Named, type UserRecord, fullName } from './user-records.ts';
import { storedName } from './users.ts';

/** What somebody has typed to find a member. */
export type PersonSought = Partial<Record<'firstName' | 'lastName' | 'phone' | 'email', string | null>>;

/** Letters that are no plain letter with an accent, as keyboards without them write them. */
const plain: Record<string, string> = { ß: 'ss', ø: 'o', ł: 'l', đ: 'd', ð: 'd', þ: 'th', æ: 'ae', œ: 'oe', ı: 'i' };

/** Has come from a list that was read wrongly: "L�a". */
export const isGarbled = (name: string | null | undefined): boolean => !!name?.includes('\ufffd');

/** Whether both are called the same, as far as both have a name. Of a garbled one, what is left has to fit. */
export function haveSameName(known: Partial<Named>, told: Partial<Named>): boolean {
  const [its, others] = [known, told].map((person) => plainName(fullName(person))) as [string, string];
  return !its || !others || its === others || (isGarbled(its) && isLeftOf(its, others));
}

function isLeftOf(garbled: string, name: string): boolean {
  const letters = [...name];
  // A lost letter may have left a wrong one behind it, or taken the next one with it
  const parts = garbled.match(/\ufffd.?|./gu)!;
  const ends = parts.reduce<Set<number>>(
    (places, part) => new Set([...places].flatMap((at) => (isGarbled(part) ? [at + 1, at + 2] : letters[at] === part ? [at + 1] : []))),
    new Set([0]),
  );
  return ends.has(letters.length);
}

/** Without accents, and without the vowel signs that Hebrew and Arabic may leave out. Those of Indian names are letters like others. */
const plainName = (name: unknown) =>
  (typeof name === 'string' ? name : '')
    .normalize('NFD')
    .toLowerCase()
    .replace(/(?=[\u0300-\u06ff])\p{M}|['’‘‛ʼʻ`´′＇]/gu, '')
    .replace(/[ßøłđðþæœı]/g, (letter) => plain[letter]!)
    .replace(/\s+/g, ' ')
    .trim();

const codes = [...new Set(countryCodeList.map(({ code }) => code))];

/** The digits, and if they begin with a country's code those that are dialled inside it. */
function readPhone(phone: unknown) {
  const typed = (typeof phone === 'string' ? phone : '').replace(/\(0\)/g, '').replace(/[^\d+]/g, '');
  const abroad = /^(?:\+|00(?:11)?)([1-9]\d+)$/.exec(typed)?.[1];
  const digits = abroad ?? typed.replace(/\D/g, '').replace(/^0+/, '');
  const inside = abroad ? codes.filter((code) => abroad.startsWith(code)).map((code) => abroad.slice(code.length).replace(/^0/, '')) : [];
  return { digits, inside, isAbroad: !!abroad };
}

/** A number without its country's code is in any country: it is found by each form, and numbers of two countries never by each other. */
function phoneTexts(phone: unknown): string[] {
  const { digits, inside, isAbroad } = readPhone(phone);
  if (!digits) return [];
  return isAbroad ? [`phone +${digits}`, ...[digits, ...inside].map((text) => `phone ${text}`)] : [`phone ${digits}`, `phone 0${digits}`];
}

function phonesSought(phone: unknown): string[] {
  const { digits, inside, isAbroad } = readPhone(phone);
  return isAbroad ? [`phone +${digits}`, ...[digits, ...inside].map((text) => `phone 0${text}`)] : [`phone ${digits}`];
}

/** Enough to tell anybody from most others. */
const longestHalf = 12;
const wordsOf = (person: Partial<Named>) =>
  plainName(fullName(person))
    .split(/[\s-]+/)
    .filter(Boolean);

/** "a", "an", "ann": what somebody has typed of a name by then. */
function halvesOf(word: string): string[] {
  const letters = [...word].slice(0, longestHalf);
  return letters.map((_, place) => `begins ${letters.slice(0, place + 1).join('')}`);
}

/** By what a member is found. The backend keeps it in their record. */
export function searchTexts({ firstName, lastName, phone, internationalPhone }: Partial<UserRecord>): string[] {
  const [first, last] = [plainName(firstName), plainName(lastName)];
  const whole = [first, last].filter(Boolean).join(' ');
  const texts = [first && `first ${first}`, last && `last ${last}`, whole && `first ${whole}`, whole && `last ${whole}`];
  const halves = wordsOf({ firstName, lastName }).slice(0, 6).flatMap(halvesOf);
  return [...new Set([...texts.filter(Boolean), ...phoneTexts(internationalPhone ?? phone), ...halves])];
}

const has = (texts: string[]): Condition => ({ field: 'searchTexts', op: 'array-contains-any', value: texts });

/** Finds whoever fits all that was typed. Each name field takes the whole name, too. */
export function whoIs({ firstName, lastName, phone, email }: PersonSought): Condition[] {
  return [
    ...(firstName?.trim() ? [has([`first ${plainName(firstName)}`])] : []),
    ...(lastName?.trim() ? [has([`last ${plainName(lastName)}`])] : []),
    ...(phone?.trim() ? [has(phonesSought(phone))] : []),
    ...(email?.trim() ? [{ field: 'email', op: '==', value: storedName(email) } as const] : []),
  ];
}

/** Finds whose names begin with what was typed, in whichever field. Nothing where no name was. */
export function whoBeginsWith({ firstName, lastName, ...others }: PersonSought): Condition[] {
  const halves = wordsOf({ firstName, lastName }).map((word) => has(halvesOf(word).slice(-1)));
  return halves.length ? [...halves, ...whoIs(others)] : [];
}
