/*
 * Gives the template of a header bar element what it draws from: the element's settings, the bar
 * around it and the overlays. The class computes nothing itself.
 */
import { Component, inject, input } from '@angular/core';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonButton } from '@ionic/angular/ion-button';
import { IonMenuButton } from '@ionic/angular/ion-menu-button';
import type { ToolbarElement } from '#domain/header-bars';
import { Overlays } from '../../../platform/overlays/overlays.service';
import { OpensDirective } from '../menu-navigation';
import type { NavbarComponent } from '../navbar.component';
import { PlateDirective } from '../plate.directive';
import { BreadcrumbsComponent } from './breadcrumbs.component';
import { HeaderButtonComponent } from './header-button.component';
import { HeaderLinksComponent } from './header-links.component';
import { SearchBoxComponent } from './search-box.component';

/** What staff put into a header bar, by its type. */
@Component({
  selector: 'app-toolbar-element',
  imports: [
    BreadcrumbsComponent,
    HeaderButtonComponent,
    HeaderLinksComponent,
    IonBackButton,
    IonButton,
    IonMenuButton,
    OpensDirective,
    PlateDirective,
    SearchBoxComponent,
  ],
  templateUrl: './toolbar-element.component.html',
  styleUrl: './toolbar-element.component.css',
})
export class ToolbarElementComponent {
  protected readonly overlays = inject(Overlays);

  readonly element = input.required<ToolbarElement>();
  /**
   * The bar's own instance, handed in as an input instead of being injected. Its class is imported
   * as a type only, so this file doesn't load the navbar at run time; a value import would make a
   * circle if the navbar in turn imports this component.
   */
  readonly header = input.required<NavbarComponent>();
}
