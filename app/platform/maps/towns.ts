import type { Point } from '#domain/locations';

/** A town that the app's own map knows. */
export interface Town extends Point {
  name: string;
  /** ISO 3166, two letters. */
  country: string;
  /** In thousands. */
  people: number;
  /** "CO", where addresses have a state. */
  state?: string;
}

export function readPlaces(text: string): Town[] {
  return text.split('\n').map((line) => {
    const [name, country, lat, lng, people, state] = line.split('\t') as [string, string, string, string, string, string?];
    return { name, country, lat: Number(lat) / 1000, lng: Number(lng) / 1000, people: Number(people), state };
  });
}

/** The world's larger cities, few enough to come with the map. */
export const cities = once(async () => readPlaces(await (await asset('cities.txt')).text()));

/** Towns from 5,000 people up, cities included. */
export const towns = once(async () => [...(await cities()), ...readPlaces(await (await asset('towns.txt')).text())]);

/** The outlines of land and countries. */
export const world = once(async () => (await asset('countries-50m.json')).json());

async function asset(file: string): Promise<Response> {
  const answer = await fetch(`assets/maps/${file}`);
  if (!answer.ok) throw new Error(`The map's ${file} is missing: ${answer.status}`);
  return answer;
}

/** Loads once, and again after a failure. */
function once<T>(load: () => Promise<T>): () => Promise<T> {
  let loaded: Promise<T> | null = null;
  return () =>
    (loaded ??= load().catch((error: unknown) => {
      loaded = null;
      throw error;
    }));
}
