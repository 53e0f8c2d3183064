import type { GeometryCollection, Topology } from 'topojson-specification';
import type { Point } from '#domain/locations';
import { type Town, readPlaces, squaresBetween } from '#domain/towns';

/** The world's larger cities, few enough to come with the map. */
export const cities = once(async () => readPlaces(await (await asset('cities.txt')).text()));

/** Towns from 5,000 people up, cities included. */
export const towns = once(async () => [...(await cities()), ...readPlaces(await (await asset('towns.txt')).text())]);

/** The outlines of land and countries, and the squares in which there are towns. */
export const world = once(async () => (await asset('land.json')).json() as Promise<World>);
type World = Topology<{ countries: GeometryCollection<{ name: string }> }> & { squares: string[] };

const lists = new Map<string, () => Promise<Town[]>>();

/** Towns from 5,000 people up between two corners, and around. */
export async function townsNearby(southWest: Point, northEast: Point): Promise<Town[]> {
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
  return (
    await Promise.all(
      squaresBetween(southWest, northEast)
        .filter((square) => squares.includes(square))
        .map(load),
    )
  ).flat();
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
