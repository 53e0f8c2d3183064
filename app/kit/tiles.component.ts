/*
 * Lays out tiles that share one face, drawn from a template: a tile with a route becomes a link,
 * and one without becomes a button that hands the whole tile to the parent. Names are sorted by a
 * pattern into words and acronyms, and only words get the class for them. In "IN-STORE" the hyphen
 * keeps "IN" from counting as an acronym, and "STORE" is too long for one.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { StaffControl } from '#domain/dashboard-tiles';

/** A grid of tiles. Each opens a page or does something. */
@Component({
  selector: 'app-tiles',
  imports: [IonBadge, IonIcon, NgTemplateOutlet, RouterLink],
  template: `
    <ng-template #face let-tile>
      <ion-icon [name]="tile.icon" aria-hidden="true" />
      <span [class.word]="!acronym.test(tile.name)">{{ tile.name }}</span>
      @if (tile.note) {
        <span class="note">{{ tile.note }}</span>
      }
      @if (tile.badge) {
        <ion-badge color="tertiary">{{ tile.badge }}</ion-badge>
      }
    </ng-template>
    <!-- A tile moves with its icon: one that is renamed while it loads may keep the old picture -->
    @for (tile of tiles(); track tile.icon + tile.name) {
      @if (tile.route) {
        <a [routerLink]="tile.route" [queryParams]="tile.queryParams">
          <ng-container [ngTemplateOutlet]="face" [ngTemplateOutletContext]="{ $implicit: tile }" />
        </a>
      } @else {
        <button type="button" (click)="pressed.emit(tile)">
          <ng-container [ngTemplateOutlet]="face" [ngTemplateOutletContext]="{ $implicit: tile }" />
        </button>
      }
    }
  `,
  styleUrl: './tiles.component.css',
})
export class TilesComponent {
  /** "POS" and "SMS" stay as they are, "IN-STORE" is a word. */
  protected readonly acronym = /(?<![\w-])\w{1,3}(?![\w-])/;
  /**
   * Icon and name together are the key of a tile in the loop, so no two tiles should agree in
   * both.
   */
  readonly tiles = input.required<readonly StaffControl[]>();
  /** A tile without an address of its own. */
  readonly pressed = output<StaffControl>();
}
