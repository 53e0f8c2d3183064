/*
 * Lets a form field that holds plain strings be edited by a list that works on objects. Going in,
 * each address is wrapped as an object with one property; coming back, the edited objects are
 * stripped to their addresses. The wrapped list is a linked signal, so it can be set by an edit
 * and still follows the value when the form changes it.
 */
import { Component, linkedSignal, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import type { Data } from '#domain/documents';
import { exampleAnalysis, headingAndMessage } from '#domain/analyses';
import { ElementListComponent } from './element-list.component';
import type { ElementKind } from './field-rows';

interface Link {
  address: string | null;
}

const link: ElementKind<Link> = {
  name: 'Analysis',
  fresh: () => ({ address: null }),
  // A line without an address gets no title, and the address isn't parsed.
  title: ({ address }) => address && headingAndMessage(address, 200).heading,
  note: ({ address }) => address,
  rows: [
    {
      label: 'Address',
      key: 'address',
      control: 'link',
      placeholder: exampleAnalysis,
      required: true,
    },
  ],
};

/**
 * Null counts as an empty list. A line that was just added still has a null address, which the
 * cast lets through.
 */
const addressesOf = (links: readonly Data[] | null) => (links ?? []).map(({ address }) => address as string);

/** Holds the addresses of analyses, which are edited like any list. */
@Component({
  selector: 'app-analysis-links',
  imports: [ElementListComponent],
  template: `
    <app-element-list label="Analysis links" [of]="link" [value]="links()" (valueChange)="put($event)" (touch)="touch.emit()" />
  `,
})
export class AnalysisLinksComponent implements FormValueControl<readonly string[]> {
  readonly value = model<readonly string[]>([]);
  readonly touch = output();
  protected readonly link = link as unknown as ElementKind;

  /** Keeps the same objects while the addresses are the same, so that an open line stays open. */
  protected readonly links = linkedSignal<readonly string[], readonly Data[]>({
    source: this.value,
    // Compares by content, as the value can come back as a new array. With one object for "a"
    // before, a new ["a"] keeps that object, while ["a", "b"] makes new objects for both. Null
    // joins as an empty string on both sides, so a line just added matches too.
    computation: (addresses, before) =>
      before && addressesOf(before.value).join('\n') === addresses.join('\n') ? before.value : addresses.map((address) => ({ address })),
  });

  protected put(links: readonly Data[] | null) {
    // Set before the value: when the changed value makes this signal compute again, it finds these
    // very objects with equal addresses and keeps them.
    this.links.set(links ?? []);
    this.value.set(addressesOf(links));
  }
}
