import { distance, type LocationAddress, type Point } from '#domain/locations';
import type { Town } from '#domain/towns';
import { countriesToo, states } from './also-called.ts';

export interface FoundPlace extends Point {
  /** "Bendigo, Australia", and "Bristol, CT, United States" where several towns of a country have one name. */
  name: string;
}

/** Turns words into places and places into addresses. */
export interface Geocoder {
  find(text: string): Promise<FoundPlace[]>;
  /** Parts that nobody knows are null; null when nothing is near. */
  addressAt(point: Point): Promise<LocationAddress | null>;
}

const countryNames = new Intl.DisplayNames('en', { type: 'region' });

const countryNameOf = (code: string | undefined) => (code ? countryNames.of(code.toUpperCase()) : undefined);

/** Without "é", capitals, dots and hyphens, so that people find places as they type them. */
const plain = (text: string) =>
  text
    .normalize('NFD')
    .replace(/[\p{M}.'’]/gu, '')
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .toLowerCase();

/** An offline geocoder: knows towns, but no streets. */
export function townGeocoder(towns: () => Promise<readonly Town[]>): Geocoder {
  let labels: { label: string; place: Town }[] | null = null;
  let namesakes = new Set<string>();
  const nameOf = ({ name, country, state }: Town) =>
    [name, ...(state && namesakes.has(`${country} ${name}`) ? [state] : []), countryNames.of(country)].join(', ');

  return {
    async find(text) {
      const known = await towns();
      const words = plain(text).split(' ').filter(Boolean);
      if (!words.length) return [];
      if (!labels) {
        const once = new Set<string>();
        const again = ({ country, name }: Town) => once.size === once.add(`${country} ${name}`).size;
        namesakes = new Set(known.filter(again).map(({ country, name }) => `${country} ${name}`));
        const labelOf = ({ name, country, state = '' }: Town) =>
          ` ${plain([name, state, states[country]?.[state], countryNames.of(country), country, countriesToo[country]].join(' '))} `;
        labels = known.map((place) => ({ label: labelOf(place), place }));
      }
      // "Bath" is that town before it is the beginning of a larger one's name
      const typed = ` ${words.join(' ')} `;
      const startsAlike = ({ label, place }: { label: string; place: Town }) =>
        Number(label.startsWith(` ${words[0]}`)) + Number(typed.startsWith(` ${plain(place.name)} `));
      return labels
        .filter(({ label }) => words.every((word) => label.includes(` ${word}`)))
        .sort((a, b) => startsAlike(b) - startsAlike(a) || b.place.people - a.place.people)
        .slice(0, 6)
        .map(({ place }) => ({ name: nameOf(place), lat: place.lat, lng: place.lng }));
    },

    async addressAt({ lat, lng }) {
      let nearest: Town | null = null;
      let least = Infinity;
      for (const place of await towns()) {
        const kilometres = distance(lat, lng, place.lat, place.lng);
        if (kilometres < least) [nearest, least] = [place, kilometres];
      }
      if (!nearest || least > 500) return null;
      return {
        streetAddress: null,
        city: least < 30 ? nearest.name : null,
        state: (least < 30 && nearest.state) || null,
        postcode: null,
        country: countryNames.of(nearest.country) ?? null,
      };
    },
  };
}

interface ServiceAnswer {
  lat: string;
  lon: string;
  display_name: string;
  address?: Partial<
    Record<'house_number' | 'road' | 'city' | 'town' | 'village' | 'suburb' | 'state' | 'postcode' | 'country' | 'country_code', string>
  >;
}

/** Asks a search service that speaks the usual "/search" and "/reverse", and the other geocoder where that fails. */
export function serviceGeocoder(service: string, otherwise: Geocoder): Geocoder {
  async function ask<T>(call: string, query: Record<string, string>): Promise<T> {
    const answer = await fetch(`${service}/${call}?${new URLSearchParams({ format: 'jsonv2', ...query })}`, {
      signal: AbortSignal.timeout(8000),
    });
    if (!answer.ok) throw new Error(`The map search answered ${answer.status}`);
    return answer.json() as Promise<T>;
  }

  return {
    async find(text) {
      try {
        const found = await ask<ServiceAnswer[]>('search', { q: text, limit: '6' });
        return found.map(({ display_name, lat, lon }) => ({ name: display_name, lat: Number(lat), lng: Number(lon) }));
      } catch {
        return otherwise.find(text);
      }
    },

    async addressAt(point) {
      try {
        const { address } = await ask<ServiceAnswer>('reverse', { lat: String(point.lat), lon: String(point.lng), addressdetails: '1' });
        if (!address) return null;
        return {
          streetAddress: [address.house_number, address.road].filter(Boolean).join(' ') || null,
          city: address.city ?? address.town ?? address.village ?? address.suburb ?? null,
          state: address.state ?? null,
          postcode: address.postcode ?? null,
          // The service may speak another language
          country: countryNameOf(address.country_code) ?? address.country ?? null,
        };
      } catch {
        return otherwise.addressAt(point);
      }
    },
  };
}
