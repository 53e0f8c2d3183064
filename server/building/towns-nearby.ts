import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { readPlaces, squareOf } from '#domain/towns';

/** Cuts the list of towns into squares: a map of one town needs no others than its neighbours. */
export async function writeTownsNearby(folder: string): Promise<void> {
  const maps = join(folder, 'assets/maps');
  const squares = new Map<string, string[]>();
  for (const line of (await readFile(join(maps, 'towns.txt'), 'utf8')).split('\n')) {
    const square = squareOf(readPlaces(line)[0]!);
    squares.set(square, [...(squares.get(square) ?? []), line]);
  }
  await mkdir(join(maps, 'near'));
  await Promise.all([...squares].map(([square, lines]) => writeFile(join(maps, 'near', `${square}.txt`), lines.join('\n'))));
}
