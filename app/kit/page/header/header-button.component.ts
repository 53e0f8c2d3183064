/*
 * Draws one icon button in the colours of a toolbar element and reports a press to its parent,
 * which decides what happens. As the icon itself is hidden from screen readers, the button always
 * takes its aria-label from a computed name.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ToolbarElement } from '#domain/header-bars';

/** A round button with an icon. */
@Component({
  selector: 'app-header-button',
  imports: [IonButton, IonIcon],
  template: `
    <ion-button
      fill="clear"
      [color]="element().color ?? undefined"
      [style.--background]="element().backgroundOverride"
      [attr.aria-label]="name()"
      (click)="press.emit()"
    >
      <ion-icon slot="icon-only" [name]="icon()" aria-hidden="true" />
    </ion-button>
  `,
  styles: `
    ion-button {
      --color: currentColor;
      --border-radius: 50%;
      --padding-start: 0;
      --padding-end: 0;
      flex: none;
      width: 44px;
      height: 44px;
      margin: 0;
    }

    ion-icon {
      font-size: var(--text-24);
    }
  `,
})
export class HeaderButtonComponent {
  readonly element = input.required<ToolbarElement>();
  readonly icon = input.required<string>();
  /** Without it, the icon's name says what the button does. */
  readonly label = input<string>();
  readonly press = output();

  protected readonly name = computed(() => {
    const icon = this.icon();
    // An icon that starts with "ellipsis" is read as "options". Others lose their style ending and
    // their hyphens: "add-circle-outline" becomes "add circle".
    return this.label() ?? (icon.startsWith('ellipsis') ? 'options' : icon.replace(/-(outline|sharp)$/, '').replaceAll('-', ' '));
  });
}
