import type { Point } from './locations.ts';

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
  return text.split(/\r?\n/).map((line) => {
    const [name, country, lat, lng, people, state] = line.split('\t') as [string, string, string, string, string, string?];
    return { name, country, lat: Number(lat) / 1000, lng: Number(lng) / 1000, people: Number(people), state };
  });
}

/** In degrees. */
const side = 5;
const squareAt = (row: number, column: number) => `${row}x${column}`;
const place = ({ lat, lng }: Point) => [Math.floor((lat + 90) / side), Math.floor((((lng % 360) + 540) % 360) / side)] as const;
/** The part of the world in which a town lies. The build makes a list for each. */
export const squareOf = (point: Point) => squareAt(...place(point));

/** All squares that an area touches. */
export function squaresBetween(southWest: Point, northEast: Point): string[] {
  const [bottom, left] = place(southWest);
  const [top, right] = place(northEast);
  const found: string[] = [];
  const across = 360 / side;
  for (let row = bottom; row <= top; row++) {
    for (let column = left; ; column = (column + 1) % across) {
      found.push(squareAt(row, column));
      if (column === right) break;
    }
  }
  return found;
}
