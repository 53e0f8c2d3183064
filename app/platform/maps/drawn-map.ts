import type * as Leaflet from 'leaflet';
import { feature, mesh } from 'topojson-client';
import type { Town } from '#domain/towns';
import { cities, townsNearby, world } from './towns';

/** The map that the app draws by itself, for when there are no tiles to be had: land, borders and the names of places. */

const land = '#f6f3ec';
const border = '#cfc8ba';
/** Below this zoom the larger cities fill the map. */
const townsFrom = 8;

type Box = [left: number, top: number, right: number, bottom: number];
interface Shape {
  path: Path2D;
  box: Box;
}
interface Label {
  name: string;
  lat: number;
  lng: number;
  /** Larger ones take their place first. */
  weight: number;
  kind: 'country' | 'town';
}

/** Its page may be left while places are still on their way. */
const isGone = (map: Leaflet.Map) => !map.getPane('mapPane');

export async function drawMap(L: typeof Leaflet, map: Leaflet.Map): Promise<void> {
  const topology = await world();
  if (isGone(map)) return;
  const countries = feature(topology, topology.objects.countries).features;
  const polygons = countries.flatMap(({ geometry, properties }) => {
    const parts = geometry.type === 'MultiPolygon' ? geometry.coordinates : geometry.type === 'Polygon' ? [geometry.coordinates] : [];
    return parts.map((rings) => rings.map(unbroken)).map((rings) => ({ name: properties.name, rings, shape: shapeOf(rings) }));
  });
  const borders = mesh(topology, topology.objects.countries, (a, b) => a !== b).coordinates.map((line) => shapeOf([line]));

  const tiles = L.GridLayer.extend({
    createTile(coords: Leaflet.Coords) {
      return drawTile(
        coords,
        polygons.map(({ shape }) => shape),
        borders,
      );
    },
  }) as unknown as new (options: Leaflet.GridLayerOptions) => Leaflet.GridLayer;
  new tiles({ maxZoom: 15, updateWhenZooming: false, attribution: 'Towns: GeoNames, CC BY 4.0' }).addTo(map);

  const largest = new Map<string, { area: number; label: Label }>();
  for (const { name, rings, shape } of polygons) {
    const [left, top, right, bottom] = shape.box;
    const area = (right - left) * (bottom - top);
    if (area > (largest.get(name)?.area ?? 0))
      largest.set(name, { area, label: { name, ...middleOf(rings[0]!), weight: right - left, kind: 'country' } });
  }
  labelMap(
    L,
    map,
    [...largest.values()].map(({ label }) => label),
  );
}

const tileSize = 256;

/** Coordinates from 0 to 1 across the square that web maps make of the world. */
const across = (lng: number) => (lng + 180) / 360;
function down(lat: number): number {
  const sine = Math.sin((Math.max(-85.0511, Math.min(85.0511, lat)) * Math.PI) / 180);
  return 0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI);
}

/** A line that crosses the date line goes on past 180 degrees instead of jumping to the other end of the map. */
function unbroken(line: number[][]): number[][] {
  let turn = 0;
  return line.map(([lng, lat], i) => {
    const step = i ? lng! - line[i - 1]![0]! : 0;
    // around the pole the jump is meant
    if (Math.abs(step) > 180 && Math.abs(lat!) < 80) turn -= 360 * Math.sign(step);
    return [lng! + turn, lat!];
  });
}

function shapeOf(lines: number[][][]): Shape {
  const path = new Path2D();
  const box: Box = [Infinity, Infinity, -Infinity, -Infinity];
  for (const line of lines) {
    line.forEach(([lng, lat], i) => {
      const [x, y] = [across(lng!), down(lat!)];
      if (i) path.lineTo(x, y);
      else path.moveTo(x, y);
      box[0] = Math.min(box[0], x);
      box[1] = Math.min(box[1], y);
      box[2] = Math.max(box[2], x);
      box[3] = Math.max(box[3], y);
    });
  }
  return { path, box };
}

function drawTile({ x, y, z }: Leaflet.Coords, polygons: Shape[], borders: Shape[]): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  const size = tileSize * Math.min(2, Math.ceil(devicePixelRatio));
  canvas.width = canvas.height = size;
  const context = canvas.getContext('2d')!;
  const scale = 2 ** z;
  context.lineJoin = 'round';
  context.lineWidth = 1 / (scale * tileSize);

  // what goes on past the date line shows at the other end of the map as well
  for (const shift of [0, 1, -1]) {
    const inTile = ({ box: [left, top, right, bottom] }: Shape) =>
      (left + shift) * scale <= x + 1 && (right + shift) * scale >= x && top * scale <= y + 1 && bottom * scale >= y;
    context.setTransform(scale * size, 0, 0, scale * size, (shift * scale - x) * size, -y * size);
    context.fillStyle = context.strokeStyle = land;
    for (const { path } of polygons.filter(inTile)) {
      context.fill(path, 'evenodd');
      // closes the hairline between neighbours
      context.stroke(path);
    }
    context.strokeStyle = border;
    for (const { path } of borders.filter(inTile)) context.stroke(path);
  }
  return canvas;
}

/** The centre of gravity of a closed line, which lies inside most countries. */
function middleOf(ring: number[][]): { lat: number; lng: number } {
  let [area, lat, lng] = [0, 0, 0];
  for (let i = 1; i < ring.length; i++) {
    const [[x1, y1], [x2, y2]] = [ring[i - 1] as [number, number], ring[i] as [number, number]];
    const cross = x1 * y2 - x2 * y1;
    area += cross;
    lng += (x1 + x2) * cross;
    lat += (y1 + y2) * cross;
  }
  return { lat: lat / (3 * area), lng: lng / (3 * area) };
}

/** Writes names where they have room, the weightiest first, anew after each move. */
function labelMap(L: typeof Leaflet, map: Leaflet.Map, countries: Label[]): void {
  const pane = map.createPane('names');
  let places: Town[] = [];
  let nearby: Town[] = [];

  const write = () => {
    if (isGone(map)) return;
    const zoom = map.getZoom();
    const bounds = map.getBounds().pad(0.2);
    if (zoom >= townsFrom) {
      townsNearby(bounds.getSouthWest(), bounds.getNorthEast()).then(
        (known) => {
          if (known.length === nearby.length && known.every((town, i) => town === nearby[i])) return;
          nearby = known;
          write();
        },
        () => undefined,
      );
    }
    const centre = map.getCenter().lng;
    // names keep a distance while whole countries are on screen
    const air = zoom < townsFrom ? 12 : 4;
    const candidates: Label[] = [
      // a country is named while it is about as wide as its name, and no wider than the map
      ...countries.filter(({ name, weight }) => {
        const width = weight * tileSize * 2 ** zoom;
        return width > name.length * 7 && width < 2500;
      }),
      ...(zoom < 4
        ? []
        : [...places, ...(zoom < townsFrom ? [] : nearby)].map(({ name, lat, lng, people }) => ({
            name,
            lat,
            lng,
            weight: people / 1e9,
            kind: 'town' as const,
          }))),
    ].sort((a, b) => b.weight - a.weight);

    const taken: Box[] = [];
    const names: HTMLElement[] = [];
    for (const { name, lat, lng, kind } of candidates) {
      // the copy of the world that is on screen
      const at = L.latLng(lat, lng + 360 * Math.round((centre - lng) / 360));
      if (!bounds.contains(at)) continue;
      const { x, y } = map.latLngToLayerPoint(at);
      const width = name.length * 7 + 12;
      const box: Box =
        kind === 'country' ? [x - width / 2, y - 8 - air, x + width / 2, y + 8 + air] : [x - 6, y - 8 - air, x + width + air, y + 8 + air];
      if (taken.some((other) => other[0] < box[2] && box[0] < other[2] && other[1] < box[3] && box[1] < other[3])) continue;
      taken.push(box);
      const label = document.createElement('span');
      label.className = kind;
      label.textContent = name;
      label.style.left = `${x}px`;
      label.style.top = `${y}px`;
      names.push(label);
    }
    pane.replaceChildren(...names);
  };

  map.on('zoomstart', () => pane.replaceChildren());
  map.on('moveend', write);
  write();
  cities().then(
    (known) => {
      places = known;
      write();
    },
    () => undefined,
  );
}
