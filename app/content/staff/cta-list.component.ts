import { Component, computed, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ContentPageRecord } from '#domain/content';
import { type CtaElement, linkElement, newCtaElement } from '#domain/cta-element';
import { ElementListComponent } from '../../kit/element-list.component';
import type { ElementKind } from '../../kit/field-rows';
import { Overlays } from '../../platform/overlays/overlays.service';
import { pickLinks } from '../../kit/links/pick-links';

/** Something to tap, and the section around it, which decides about its look, too. A sequence has none. */
export interface CtaKind extends ElementKind<CtaElement> {
  section(): Partial<ContentPageRecord> | null;
}

/**
 * Holds what people can tap on a page or in a sequence. Staff make elements one by one, or several at once from links:
 *
 *     <app-cta-list [formField]="form.ctas" [section]="draft.record()" (edited)="save()" />
 */
@Component({
  selector: 'app-cta-list',
  imports: [ElementListComponent, IonButton, IonIcon],
  template: `
    <app-element-list
      [label]="label()"
      [of]="$any(kind)"
      [value]="$any(value())"
      (valueChange)="value.set($any($event))"
      (touch)="touch.emit()"
      (edited)="edited.emit()"
    >
      <ion-button slot="end" fill="clear" aria-label="Make elements from links" (click)="quickCtas()">
        <ion-icon slot="icon-only" name="color-wand-outline" aria-hidden="true" />
      </ion-button>
    </app-element-list>
  `,
})
export class CtaListComponent implements FormValueControl<readonly CtaElement[] | null> {
  private readonly overlays = inject(Overlays);

  readonly value = model<readonly CtaElement[] | null>([]);
  readonly touch = output();
  /** Somebody has edited an element that was there, and is done with it. */
  readonly edited = output();
  /** The page that shows the elements. */
  readonly section = input<Partial<ContentPageRecord> | null>(null);

  protected readonly label = computed(() => {
    const display = this.section()?.ctaDisplayType;
    return display === 'slide' ? 'Slides' : display === 'grid' ? 'Columns' : 'Elements';
  });

  protected readonly kind: CtaKind = {
    name: 'Element',
    fresh: newCtaElement,
    section: this.section,
    // An element may lack everything. The modal has its rows
    rows: [],
    title: ({ cta }) => cta,
    note: ({ route }) => route,
    icon: ({ icon, audio, video }) => icon ?? (video ? 'videocam-outline' : audio ? 'mic-outline' : null),
    image: ({ image }) => image,
    modal: () => import('./content-cta-crud.modal').then((m) => m.ContentCtaCrudModal),
  };

  protected async quickCtas() {
    const links = await pickLinks(this.overlays);
    if (links.length) this.value.update((all) => [...(all ?? []), ...links.map(linkElement)]);
  }
}
