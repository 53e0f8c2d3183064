import { Component, DOCUMENT, computed, inject, input, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { type ToolbarElement, searchTarget } from '#domain/header-bars';
import { pageQuery } from '../../../core/address';
import { visits } from '../../../core/visits';
import { MenuNavigation } from '../menu-navigation';

/** Searches the page on screen while somebody types, or takes them to the page that searches. */
@Component({
  selector: 'app-search-box',
  imports: [IonSearchbar],
  template: `
    <ion-searchbar
      [color]="element().color ?? undefined"
      [debounce]="200"
      [value]="taken()"
      (ionInput)="searchChange($event.detail.value ?? '')"
      (click)="toSearchRoute()"
      (keyup.enter)="search($event)"
    />
  `,
  styles: `
    :host {
      flex: 1;
      min-width: 0;
      max-width: 720px;
    }

    ion-searchbar {
      --border-radius: var(--button-radius);
      --box-shadow: none;
      min-height: 56px;
      padding: var(--space-8);
    }
  `,
})
export class SearchBoxComponent {
  private readonly page = inject(DOCUMENT);
  private readonly router = inject(Router);
  private readonly navigation = inject(MenuNavigation);

  private readonly query = pageQuery();
  private readonly visit = visits();

  readonly element = input.required<ToolbarElement>();
  /** What somebody has typed on the page before. What they type here is in the address a moment later, when they may have typed on. */
  protected readonly taken = computed(() => {
    this.visit();
    const name = this.element().searchQueryParam ?? '';
    return untracked(() => this.query.get(name)) ?? '';
  });

  protected searchChange(text: string): void {
    const name = this.element().searchQueryParam;
    if (name) void this.router.navigate([], { queryParams: { [name]: text }, queryParamsHandling: 'merge', replaceUrl: true });
  }

  protected search(event: Event): void {
    const { value } = event.target as HTMLInputElement;
    const target = searchTarget(this.element().subelements ?? [], value);
    void (target ? this.navigation.ensureMenuCloseRouteTo(this.withText(target, value)) : this.toSearchRoute(value));
  }

  private withText(route: string, text: string): string {
    const name = this.element().searchQueryParam;
    if (!name || !text) return route;
    const address = this.router.parseUrl(route);
    address.queryParams = { ...address.queryParams, [name]: text };
    return this.router.serializeUrl(address);
  }

  /**
   * Typing goes on in the search box of the page that opens. On that page itself the box is the right one already.
   * The focus alone leads nowhere: a box also has it when somebody comes back, or goes on with the Tab key.
   */
  protected async toSearchRoute(text = ''): Promise<void> {
    const route = this.element().searchRoute;
    const path = (address: string) => address.split('?')[0];
    if (!route || path(route) === path(this.router.url)) return;
    await this.navigation.ensureMenuCloseRouteTo(this.withText(route, text));
    setTimeout(() => {
      const boxes = [...this.page.querySelectorAll('ion-searchbar')].filter((box) => box.getClientRects().length);
      void boxes.at(-1)?.setFocus();
    }, 400);
  }
}
