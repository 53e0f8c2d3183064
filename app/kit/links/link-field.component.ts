/*
 * A form field for one address, which staff type or pick in the link selector. While they type,
 * the raw text goes straight into the value and no problem is shown. Leaving the field completes
 * the text to an address where that is possible, and only then is it judged. The button at the end
 * removes a value that is there, and opens the selector when there is none.
 */
import { Component, computed, inject, input, model, output, signal } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { outsideAddress } from '#domain/outside';
import { leadsSomewhere } from '#domain/routes';
import { ownAddress } from '../../core/own-address';
import { Overlays } from '../../platform/overlays/overlays.service';
import { pickLinks } from './pick-links';

/** Holds an address in the app or on the web: typed, or picked from all pages there are. */
@Component({
  selector: 'app-link-field',
  imports: [IonButton, IonIcon, IonInput, IonItem],
  template: `
    <ion-item>
      <ion-input
        labelPlacement="stacked"
        inputmode="url"
        autocapitalize="off"
        [label]="label()"
        [placeholder]="placeholder()"
        [value]="value()"
        [disabled]="disabled()"
        [helperText]="problem()"
        (ionInput)="typing.set(true); value.set($any($event.detail.value) || null)"
        (ionBlur)="complete()"
      />
      <ion-button
        slot="end"
        fill="clear"
        [disabled]="disabled()"
        [attr.aria-label]="(value() ? 'Remove ' : 'Pick ') + label()"
        (click)="value() ? value.set(null) : selectCompletionRoute()"
      >
        <ion-icon slot="icon-only" [name]="value() ? 'close-circle' : 'add-circle-outline'" aria-hidden="true" />
      </ion-button>
    </ion-item>
  `,
})
export class LinkFieldComponent implements FormValueControl<string | null> {
  private readonly overlays = inject(Overlays);
  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly disabled = input(false);
  readonly label = input('Link');
  readonly placeholder = input<string>();
  /**
   * True from the first keystroke until the field is left. It holds back the message, since a half
   * typed address rarely leads anywhere.
   */
  protected readonly typing = signal(false);
  protected readonly problem = computed(() =>
    this.typing() || !this.value() || leadsSomewhere(this.value()!)
      ? undefined
      : 'This leads nowhere. Pick a page, or begin with https://, tel: or mailto:',
  );

  /** Few write "https://" before the address of their website. */
  protected complete() {
    this.typing.set(false);
    const typed = this.value();
    // An address that already leads somewhere is kept from outsideAddress(). Other text is tried
    // as an outside address, and if it is none, it stays as typed so that staff can correct it
    // under the message. ownAddress() gets the result in each case.
    if (typed) this.value.set(ownAddress(leadsSomewhere(typed) ? typed : (outsideAddress(typed) ?? typed)));
    this.touch.emit();
  }

  protected async selectCompletionRoute() {
    // Several may be ticked, and one is kept
    const link = (await pickLinks(this.overlays)).at(-1);
    // Nothing is picked when the selector is left, and the value stays as it was.
    if (link) this.value.set(link.route);
    this.touch.emit();
  }
}
