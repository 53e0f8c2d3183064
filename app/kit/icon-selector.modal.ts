/*
 * A modal that lists icon names in one style at a time and closes with the one that is pressed.
 * The catalogue is fetched when the modal is created, and until it arrives the list is empty and
 * the empty state shows as loading. The chosen style and the search text are two signals from
 * which the visible list is computed, so the handlers only set them and never touch the list
 * itself.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { from } from 'rxjs';
import { Overlays } from '../platform/overlays/overlays.service';
import { EmptyComponent } from './empty.component';
import { IconStyle, allIconNames, namesOf } from './icon-names';
import { ModalHeaderComponent } from './modal-header.component';

/** Closes with the name of an icon under the role "set". */
@Component({
  selector: 'icon-selector',
  imports: [EmptyComponent, IonContent, IonIcon, IonLabel, IonSearchbar, IonSegment, IonSegmentButton, IonToolbar, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Icons">
      <ion-toolbar>
        <ion-segment scrollable [value]="mode()" (ionChange)="show($any($event.detail.value))">
          @for (style of styles; track style.value) {
            <ion-segment-button [value]="style.value" layout="icon-start">
              <ion-icon [name]="style.icon" aria-hidden="true" /><ion-label>{{ style.label }}</ion-label>
            </ion-segment-button>
          }
        </ion-segment>
      </ion-toolbar>
      <ion-toolbar><ion-searchbar aria-label="Search" [debounce]="100" (ionInput)="filter($event.detail.value)" /></ion-toolbar>
    </app-modal-header>
    <ion-content>
      <div class="page">
        @if (filteredIcons().length) {
          <div class="list">
            @for (name of filteredIcons(); track name) {
              <button type="button" (click)="select(name)">
                <ion-icon lazy [name]="name" aria-hidden="true" />
                {{ name }}
              </button>
            }
          </div>
        } @else {
          <app-empty icon="search-outline" [loading]="!names()" />
        }
      </div>
    </ion-content>
  `,
  styles: `
    button {
      display: flex;
      align-items: center;
      gap: var(--space-16);
      width: 100%;
      height: 52px;
      margin: 0;
      padding: 0 var(--space-16);
      border: 0 solid var(--ion-border-color);
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
      cursor: pointer;
      content-visibility: auto;
      contain-intrinsic-size: auto 52px;
    }
    button + button {
      border-top-width: 1px;
    }
    ion-icon {
      flex: none;
      font-size: var(--text-24);
    }
    ion-segment-button {
      --padding-start: var(--space-8);
      --padding-end: var(--space-8);
    }
    ion-segment-button ion-icon {
      font-size: var(--text-20);
    }
    /* 400 lines would need 400 more icons */
    button::after {
      content: '';
      width: 8px;
      height: 8px;
      margin-inline-start: auto;
      border: solid var(--muted);
      border-width: 2px 2px 0 0;
      rotate: 45deg;
    }
  `,
})
export class IconSelectorModal {
  protected readonly overlays = inject(Overlays);
  /**
   * Undefined until the fetch is done, which the template takes for loading. If the fetch fails,
   * reading this signal throws the error.
   */
  protected readonly names = toSignal(from(allIconNames()));
  /**
   * The values must be members of IconStyle: the template hands them to show() through $any, so
   * the compiler doesn't check them there.
   */
  protected readonly styles = [
    { value: 'filled', label: 'Filled', icon: 'checkbox' },
    { value: 'outline', label: 'Outline', icon: 'checkbox-outline' },
    { value: 'sharp', label: 'Sharp', icon: 'checkbox-sharp' },
    { value: 'logo', label: 'Logo', icon: 'logo-facebook' },
  ];

  protected readonly mode = signal<IconStyle>('filled');
  private readonly wanted = signal('');
  /**
   * The search runs over full names with their style ending. With "outline" chosen, "circle" finds
   * "add-circle-outline", while typing "outline" keeps the whole list, as each name there ends
   * with it.
   */
  protected readonly filteredIcons = computed(() => {
    const names = this.names();
    return names ? namesOf(this.mode(), names).filter((name) => name.includes(this.wanted())) : [];
  });

  /** Another style starts with its whole list, whatever was searched for. */
  protected show(style: IconStyle) {
    this.mode.set(style);
    this.wanted.set('');
  }

  /**
   * The searchbar may report null or undefined for its text. Both become the empty text, which
   * every name includes, so the whole list comes back.
   */
  protected filter(text: string | null | undefined) {
    this.wanted.set(text ?? '');
  }

  /**
   * The role must stay "set": pickIcon() takes a modal closed under another role as no choice and
   * drops the name.
   */
  protected select(name: string) {
    return this.overlays.closeModal(name, 'set');
  }
}
