import { Component, type ElementRef, afterNextRender, booleanAttribute, input, output, viewChild } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonNote } from '@ionic/angular/ion-note';
import { PictureDirective } from './picture.directive';

/**
 * A line of a list: an icon or a picture, a heading with a line below it, a note at the end. With `opens` all of it can be
 * pressed. Content adds to the text; with `slot="start"` or `slot="end"` it stands at that end. Buttons of its own are marked
 * `actions`, and stand beside the line, or with the class `below` under it. The classes `capitalize`, `struck`, `faded` and `chosen` change how it looks, and `pictures`
 * gives an icon as much room as an image.
 *
 *     <ion-list>
 *       @for (booking of bookings(); track booking.id) {
 *         <app-list-row opens icon="calendar" [heading]="booking.name" [line]="booking.when" note="$12" (press)="open(booking)" />
 *       }
 *     </ion-list>
 */
@Component({
  selector: 'app-list-row',
  imports: [IonIcon, IonItem, IonLabel, IonNote, PictureDirective],
  template: `
    <ion-item
      [class.leads]="opens() && detail()"
      [button]="opens()"
      [disabled]="disabled()"
      [detail]="opens() && detail()"
      (click)="opens() ? press.emit() : null"
    >
      @if (image(); as image) {
        <img appPicture slot="start" [src]="image" alt="" loading="lazy" />
      } @else if (icon()) {
        <ion-icon slot="start" color="primary" [name]="icon()" aria-hidden="true" />
      }
      <ng-content select="[slot=start]" />
      <ion-label class="ion-text-wrap">
        <h3>{{ heading() }}</h3>
        @if (line()) {
          <p>{{ line() }}</p>
        }
        <ng-content />
      </ion-label>
      @if (note()) {
        <ion-note slot="end">{{ note() }}</ion-note>
      }
      <ng-content select="[slot=end]" />
    </ion-item>
    <div #beside class="beside"><ng-content select="[actions]" /></div>
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
    }
    :host(.capitalize) {
      text-transform: none;
    }
    /* Some names are stored in lower case. In others the capitals are people's own */
    :host(.capitalize) h3::first-letter {
      text-transform: uppercase;
    }
    :host(.struck) h3 {
      text-decoration: line-through;
    }
    :host(.faded) img {
      opacity: 0.3;
    }
    :host(.chosen) {
      background: color-mix(in srgb, var(--ink-primary) 12%, transparent);
    }
    :host(.chosen) ion-item {
      --background: transparent;
      --color: var(--ink-primary);
    }
    /* With large text they go below the line before a word of it breaks */
    .beside {
      display: flex;
      align-items: center;
      margin-inline-start: auto;
    }
    :host(.below) {
      flex-flow: column;
      align-items: stretch;
    }
    :host(.below) ion-item {
      flex: none;
    }
    :host(.below) .beside {
      justify-content: end;
      padding: 0 var(--space-16) var(--space-8);
    }
    .beside:empty {
      display: none;
    }
    ion-item {
      flex: 1 1 11rem;
      min-width: 0;
    }
    /* What stands at the end goes below the text where that would have to break a word */
    ion-item::part(inner) {
      flex-wrap: wrap;
    }
    ion-item::part(container) {
      flex: 1 1 min-content;
    }
    /* The arrow stays where it is */
    .leads {
      --inner-padding-end: 42px;
    }
    .leads::part(detail-icon) {
      position: absolute;
      inset-block: 0;
      inset-inline-end: var(--space-16);
      margin-block: auto;
    }
    :host(.pictures) ion-item {
      --min-height: 72px;
    }
    :host(.pictures) ion-icon[slot='start'] {
      width: 56px;
    }
    img {
      width: 56px;
      height: 56px;
      margin-block: var(--space-8);
      border-radius: var(--picture-radius);
      object-fit: cover;
    }
  `,
})
export class ListRowComponent {
  readonly heading = input.required<string>();
  readonly line = input<string | null>();
  readonly note = input<string | null>();
  readonly icon = input<string | null>();
  /** Goes before the icon. */
  readonly image = input<string | null>();
  readonly opens = input(false, { transform: booleanAttribute });
  /** Whether a line that opens something has an arrow. */
  readonly detail = input(true);
  readonly disabled = input(false);
  readonly press = output();

  private readonly beside = viewChild.required<ElementRef<HTMLElement>>('beside');

  constructor() {
    // A list consists of items alone, also for who hears it
    afterNextRender({
      write: () => {
        const { nativeElement } = this.beside();
        if (nativeElement.closest('ion-list')) nativeElement.role = 'listitem';
      },
    });
  }
}
