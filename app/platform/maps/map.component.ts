import {
  Component,
  DestroyRef,
  ElementRef,
  ViewEncapsulation,
  afterNextRender,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type * as Leaflet from 'leaflet';
import type { Point } from '#domain/locations';
import { environment } from '../../environment';
import { devicePosition } from '../phone/position';
import { drawMap } from './drawn-map';
import type { FoundPlace } from './geocode';
import { GEOCODER } from './geocoder';

/** Shows the streets around a place. The map that the app draws has none: there, the towns around are what people go by. */
export const streetZoom = environment.mapTiles ? 16 : 11;

interface MapMarker extends Point {
  /** Shown beside the pin. A marker with a label can be pressed. */
  label?: string;
  colour?: string | null;
}

/**
 * A map: tiles from the settings, or one that the app draws by itself, which needs neither key nor network.
 *
 *     <app-map [centre]="location" [markers]="[location]" pick (picked)="setPoint($event)" />
 */
@Component({
  selector: 'app-map',
  imports: [IonIcon],
  encapsulation: ViewEncapsulation.None,
  styleUrl: './map.component.css',
  template: `
    <div
      #frame
      class="frame"
      role="application"
      [attr.aria-label]="'Map. Arrow keys move it, plus and minus zoom' + (pick() ? ', Enter sets the point at the cross.' : '.')"
      (keydown.enter)="pickCentre($event)"
    ></div>
    @if (pick()) {
      <div class="cross" aria-hidden="true"></div>
      <form role="search" (submit)="$event.preventDefault(); goToFirst(search.value)">
        <input #search type="search" placeholder="Find a town" aria-label="Find a town" autocomplete="off" (input)="find(search.value)" />
        <button type="button" aria-label="Go to where I am" [disabled]="locating()" (click)="goToDevice()">
          <ion-icon name="locate" aria-hidden="true" />
        </button>
        @if (found().length) {
          <ul>
            @for (place of found(); track $index) {
              <li>
                <button type="button" (click)="goTo(place)">{{ place.name }}</button>
              </li>
            }
          </ul>
        } @else if (notice()) {
          <p role="status">{{ notice() }}</p>
        }
      </form>
    }
  `,
})
export class MapComponent {
  private readonly geocoder = inject(GEOCODER);
  private readonly frame = viewChild.required<ElementRef<HTMLElement>>('frame');
  private readonly shown = signal<{ L: typeof Leaflet; map: Leaflet.Map; pins: Leaflet.LayerGroup } | null>(null);

  readonly centre = input.required<Point>();
  readonly zoom = input(streetZoom);
  /** Shows all markers at once, and comes no closer than `zoom`. */
  readonly all = input(false, { transform: booleanAttribute });
  readonly markers = input<readonly MapMarker[]>([]);
  /** Whether a click, or Enter on the keyboard, picks a point. */
  readonly pick = input(false, { transform: booleanAttribute });
  readonly picked = output<Point>();
  /** Where a town that was looked for is, or the device. */
  readonly went = output<Point>();
  readonly markerPress = output<MapMarker>();

  /** Stays the same while only other fields of the given record change, so that typing a name doesn't move the map. */
  private readonly middle = computed(() => ({ lat: this.centre().lat, lng: this.centre().lng }), {
    equal: (a, b) => a.lat === b.lat && a.lng === b.lng,
  });
  private wanted = '';

  protected readonly found = signal<readonly FoundPlace[]>([]);
  protected readonly notice = signal('');
  protected readonly locating = signal(false);

  constructor() {
    const destroyed = inject(DestroyRef);
    afterNextRender(async () => {
      // the package's types know nothing of the default export that its bundle has
      const { default: L } = (await import('leaflet')) as unknown as { default: typeof Leaflet };
      if (destroyed.destroyed) return;
      const map = L.map(this.frame().nativeElement, {
        center: this.centre(),
        zoom: this.zoom(),
        minZoom: 1,
        maxZoom: environment.mapTiles ? 19 : 15,
        worldCopyJump: true,
        // the page scrolls until somebody turns to the map
        scrollWheelZoom: false,
        // nor does a thumb that scrolls stay caught in it: two fingers move the map
        dragging: this.pick() || !matchMedia('(pointer: coarse)').matches,
        // a double click would pick a point on its way
        doubleClickZoom: !this.pick(),
      });
      map.attributionControl.setPrefix(false);
      L.control.scale({ imperial: false }).addTo(map);
      map.on('focus', () => map.scrollWheelZoom.enable());
      map.on('blur', () => map.scrollWheelZoom.disable());
      map.on('click', ({ latlng }) => this.pickPoint(latlng));
      const resized = new ResizeObserver(() => map.invalidateSize());
      resized.observe(this.frame().nativeElement);
      destroyed.onDestroy(() => {
        resized.disconnect();
        // A zoom that is still moving would look for its map when it ends
        setTimeout(() => map.remove(), 500);
      });

      const draw = () => void drawMap(L, map).catch((error: unknown) => console.error(error));
      if (environment.mapTiles)
        L.tileLayer(environment.mapTiles, { maxZoom: 19, attribution: environment.mapCredit }).once('tileerror', draw).addTo(map);
      else draw();
      this.shown.set({ L, map, pins: L.layerGroup().addTo(map) });
    });

    let before = untracked(this.zoom);
    effect(() => {
      const { lat, lng } = this.middle();
      const zoom = this.zoom();
      const map = this.shown()?.map;
      // Who has come closer by hand stays there
      map?.setView([lat, lng], zoom === before ? map.getZoom() : Math.max(zoom, map.getZoom()));
      before = zoom;
    });
    effect(() => {
      const shown = this.shown();
      if (!shown) return;
      const pins = this.markers().map((marker) => this.pin(shown.L, marker));
      shown.pins.clearLayers();
      for (const pin of pins) pin.addTo(shown.pins);
      if (this.all() && pins.length > 1)
        shown.map.fitBounds(shown.L.latLngBounds(pins.map((pin) => pin.getLatLng())), { padding: [40, 40], maxZoom: untracked(this.zoom) });
    });
  }

  /** Waits for a pause in typing; only the newest words are answered. */
  protected async find(text: string): Promise<void> {
    this.wanted = text;
    await new Promise((resolve) => setTimeout(resolve, 200));
    if (text !== this.wanted) return;
    let found: FoundPlace[] = [];
    let notice = '';
    if (text.trim().length > 1) {
      try {
        found = await this.geocoder.find(text);
        if (!found.length) notice = 'No place has this name.';
      } catch {
        notice = 'The list of towns could not be loaded.';
      }
    }
    if (text !== this.wanted) return;
    this.found.set(found);
    this.notice.set(notice);
  }

  /** What is found for these words, though somebody pressed Enter before it was. */
  protected async goToFirst(text: string): Promise<void> {
    await this.find(text);
    const [first] = this.found();
    if (first) this.goTo(first);
  }

  protected goTo({ lat, lng }: Point): void {
    this.wanted = '';
    this.found.set([]);
    this.notice.set('');
    this.shown()?.map.setView([lat, lng], streetZoom);
    this.went.emit({ lat, lng });
  }

  protected async goToDevice(): Promise<void> {
    this.locating.set(true);
    const position = await devicePosition();
    this.locating.set(false);
    if (position) this.goTo(position);
    else this.notice.set('This device doesn’t say where it is.');
  }

  protected pickCentre(event: Event): void {
    const map = this.shown()?.map;
    // Enter on a pin or a button of the map is theirs
    if (map && event.target === this.frame().nativeElement) this.pickPoint(map.getCenter());
  }

  private pickPoint(point: Leaflet.LatLng): void {
    if (!this.pick()) return;
    const { lat, lng } = point.wrap();
    this.picked.emit({ lat: Number(lat.toFixed(6)), lng: Number(lng.toFixed(6)) });
  }

  private pin(L: typeof Leaflet, marker: MapMarker): Leaflet.Marker {
    const { lat, lng, label, colour } = marker;
    const icon = document.createElement('span');
    icon.innerHTML =
      '<svg viewBox="0 0 24 32" aria-hidden="true"><path d="M12 1a11 11 0 0 0-11 11c0 8 11 19 11 19s11-11 11-19A11 11 0 0 0 12 1z"/><circle cx="12" cy="12" r="4"/></svg>';
    if (colour) icon.style.color = colour;
    if (label) icon.append(Object.assign(document.createElement('b'), { textContent: label }));
    const pin = L.marker([lat, lng], {
      icon: L.divIcon({ html: icon, className: 'pin', iconSize: [30, 40], iconAnchor: [15, 39] }),
      interactive: !!label,
      keyboard: !!label,
    });
    return pin.on('click', () => this.markerPress.emit(marker));
  }
}
