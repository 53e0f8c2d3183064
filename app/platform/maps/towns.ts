import type { GeometryCollection, Topology } from 'topojson-specification';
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

/** The outlines of land and countries, and the squares in which there are towns. */
export const world = once(async () => (await asset('land.json')).json() as Promise<World>);
type World = Topology<{ countries: GeometryCollection<{ name: string }> }> & { squares: string[] };

/** In degrees. */
const side = 5;
const squareAt = (row: number, column: number) => `${row}x${column}`;
const place = ({ lat, lng }: Point) => [Math.floor((lat + 90) / side), Math.floor((((lng % 360) + 540) % 360) / side)] as const;
/** The part of the world in which a town lies. The build makes a list for each. */
export const squareOf = (point: Point) => squareAt(...place(point));

const lists = new Map<string, () => Promise<Town[]>>();

/** Towns from 5,000 people up between two corners, and around. */
export async function townsNearby(southWest: Point, northEast: Point): Promise<Town[]> {
  const [bottom, left] = place(southWest);
  const [top, right] = place(northEast);
  const wanted: string[] = [];
  const across = 360 / side;
  for (let row = bottom; row <= top; row++) {
    for (let column = left; ; column = (column + 1) % across) {
      wanted.push(squareAt(row, column));
      if (column === right) break;
    }
  }
  const listOf = async (square: string) => readPlaces(await (await asset(`near/${square}.txt`)).text());
  const load = (square: string) => {
    if (!lists.has(square))
      lists.set(
        square,
        once(() => listOf(square)),
      );
    return lists.get(square)!();
  };
  // nobody lives at sea
  const { squares } = await world();
  return (await Promise.all(wanted.filter((square) => squares.includes(square)).map(load))).flat();
}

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
