/*
 * Shows the tiles of one area, picked by the control input, and carries out the few tiles that do
 * something on the spot. The rows are computed from that input together with the person's roles,
 * except for 'entities', whose single row is built from two live collections. A pressed tile
 * reaches act, which looks up its action: showing the terms, packaging the app or deleting the
 * data. The last two ask first and go on only after a clear yes.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonModal } from '@ionic/angular/ion-modal';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { type ControlAction, type Presence, type StaffControl, entityControls, returnStaffRows } from '#domain/dashboard-tiles';
import { isManager } from '#domain/roles';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { DATABASE } from '../../platform/hosts';
import { TuvoService } from '../../core/tuvo.service';
import { AppPackaging } from './app-packaging.service';
import { AppReset } from './app-reset.service';
import { TilesComponent } from '../../kit/tiles.component';

/** The second level of the back office: the tiles of one area. */
@Component({
  selector: 'subcontrols',
  imports: [IonBackButton, IonButtons, IonContent, IonHeader, IonModal, IonTitle, IonToolbar, ModalHeaderComponent, TilesComponent],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start"><ion-back-button text="" aria-label="Back" defaultHref="/controls" /></ion-buttons>
        <ion-title><img class="maker" src="assets/logo-text-dark.png" alt="Zorvant" /></ion-title>
      </ion-toolbar>
      <ion-toolbar>
        <h1 class="capitalize">{{ heading() }}</h1>
      </ion-toolbar>
    </ion-header>
    <ion-content>
      <div class="page grid">
        @for (row of returnStaffRows(); track $index) {
          <app-tiles class="centred" [tiles]="row" (pressed)="act($event)" />
        }
      </div>
    </ion-content>

    <ion-modal aria-label="Terms" [isOpen]="showTerms()" [breakpoints]="[0, 1]" [initialBreakpoint]="1" (didDismiss)="showTerms.set(false)">
      <ng-template>
        <app-modal-header heading="Terms" />
        <ion-content>
          <div class="page" [innerHTML]="connector.termsAndCondition()?.businessTerms"></div>
        </ion-content>
      </ng-template>
    </ion-modal>
  `,
  styles: `
    .maker {
      height: 22px;
      vertical-align: middle;
    }
    h1 {
      margin: 0;
      padding: var(--space-4) var(--space-16) var(--space-12);
      font-size: var(--text-24);
      font-weight: 700;
    }
    app-tiles + app-tiles {
      margin-top: var(--space-24);
    }
  `,
})
export class Subcontrols {
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  private readonly auth = inject(AuthService);
  private readonly reset = inject(AppReset);
  private readonly packaging = inject(AppPackaging);
  protected readonly connector = inject(TuvoService);

  /**
   * An undefined name becomes an empty string, so that heading can call string methods on it and
   * the comparison with 'entities' simply fails.
   */
  readonly control = input('', { transform: (name?: string) => name ?? '' });
  /** Addresses run some words together. */
  protected readonly heading = computed(() =>
    this.control()
      .replace('_', ' ')
      .replace(/^(user|data)(?=[a-z])/, '$1 '),
  );
  /**
   * Set by the terms action and put back when the modal is dismissed. Without the second step the
   * signal would still be true, setting it to true again would change nothing, and the terms would
   * open only once.
   */
  protected readonly showTerms = signal(false);

  /**
   * One condition for both queries and for the choice of rows, so the collections are asked for
   * just where their tiles are shown.
   */
  private readonly entities = computed(() => this.control() === 'entities');
  /**
   * Of all forms, only those with object set to true are wanted here. In other areas the function
   * gives null and the rows don't read this list.
   */
  private readonly forms = live(
    () => (this.entities() ? this.database.collection('forms/forms/forms').where('object', '==', true) : null),
    [],
  );
  private readonly relators = live(() => (this.entities() ? this.database.collection('relators') : null), []);

  /**
   * The call inside is to the imported function of the same name. The member itself is reached
   * only through this, so there is no recursion. An active agent id puts 'agent' into the set of
   * things present, and without one the set is empty.
   */
  readonly returnStaffRows = computed(() => {
    if (this.entities()) return [entityControls(this.forms(), this.relators())];
    const present = new Set<Presence>(this.connector.activeAgentId() ? ['agent'] : []);
    return returnStaffRows(this.control(), { developer: this.auth.developer(), manager: isManager(this.auth.mygroups()), present });
  });

  protected act({ action }: StaffControl): void {
    // The Record type asks for a handler for every ControlAction, so an action added to the domain
    // type doesn't compile until it is handled here.
    const actions: Record<ControlAction, () => unknown> = {
      terms: () => this.showTerms.set(true),
      package: () => this.confirmPackageApp(),
      delete: () => this.deleteHandler(),
    };
    // A tile without an action does nothing here.
    if (action) actions[action]();
  }

  async confirmPackageApp(): Promise<void> {
    if (await this.overlays.confirm('Package', 'Save current app settings into a package?', 'Package')) await this.packaging.packageApp();
  }

  /**
   * Asks two questions one after the other, and deleteAll runs only when both were answered with
   * Delete. The second sheet opens after the first has closed, because each choice is awaited.
   */
  async deleteHandler(): Promise<void> {
    const questions = ["DANGER DANGER DANGER! Deleting data cannot be undone. DON'T DO IT!", "Really....... Don't do it!"];
    for (const question of questions) {
      const { role } = await this.overlays.choose(question, [
        { text: 'Delete', icon: 'trash', role: 'destructive' },
        { text: 'Cancel', icon: 'close', role: 'cancel' },
      ]);
      // Anything but the destructive role counts as a no, including a sheet that was closed
      // without a choice. The return leaves the whole method and not just the loop, so one no is
      // enough.
      if (role !== 'destructive') return;
    }
    await this.reset.deleteAll();
  }
}
