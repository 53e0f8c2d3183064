import { Component, inject, input, model } from '@angular/core';
import { Router } from '@angular/router';
import { IonBackButton } from '@ionic/angular/ion-back-button';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Overlays } from '../platform/overlays/overlays.service';
import type { Help } from './editor-help.modal';
import { type Tab, TabStripComponent } from './tab-strip.component';

/**
 * The frame of a staff page: back, logo, help, title, tabs, and the content in its column.
 * What is marked `actions` stands beside the title, `aside` above it beside the help, and `top` below the tabs, where it stays while the page scrolls; what has `slot="fixed"` stays in its corner while the page scrolls.
 * An `<ion-footer>` stands at its foot.
 */
@Component({
  selector: 'app-staff-page',
  imports: [IonBackButton, IonBadge, IonButton, IonButtons, IonContent, IonHeader, IonIcon, IonTitle, IonToolbar, TabStripComponent],
  template: `
    <ion-header>
      <ion-toolbar>
        <ion-buttons slot="start">
          @if (inside(); as step) {
            <ion-button [attr.aria-label]="step.label" (click)="step.press()">
              <ion-icon slot="icon-only" [name]="step.icon" aria-hidden="true" />
            </ion-button>
          } @else {
            <ion-back-button text="" aria-label="Back" [defaultHref]="backTo()" />
          }
        </ion-buttons>
        <ion-title><img src="assets/logo-text-dark.png" alt="" /></ion-title>
        <ion-buttons slot="end">
          <ng-content select="[aside]" />
          @if (note()) {
            <ion-badge class="note" color="light">{{ note() }}</ion-badge>
          }
          @if (changes()) {
            <ion-button aria-label="History" title="History" (click)="showChanges()">
              <ion-icon slot="icon-only" name="time-outline" aria-hidden="true" />
            </ion-button>
          }
          @if (help()) {
            <ion-button aria-label="Help" [id]="helpId()" (click)="showHelp()">
              <ion-icon slot="icon-only" name="help-circle-outline" aria-hidden="true" />
            </ion-button>
          }
        </ion-buttons>
      </ion-toolbar>
      <ion-toolbar class="head">
        <h1>
          {{ heading() }}
          @if (badge()) {
            <ion-badge color="light">{{ badge() }}</ion-badge>
          }
          @if (place()) {
            <ion-badge>{{ place() }}</ion-badge>
          }
        </h1>
        <ion-buttons slot="end"><ng-content select="[actions]" /></ion-buttons>
      </ion-toolbar>
      @if (tabs().length > 1) {
        <app-tab-strip [tabs]="tabs()" [(tab)]="tab" />
      }
      <ng-content select="[top]" />
    </ion-header>
    <ion-content>
      <ng-content select="[slot=fixed]" />
      <div class="page"><ng-content /></div>
    </ion-content>
    <ng-content select="ion-footer" />
  `,
  styles: `
    :host {
      display: contents;
    }
    img {
      height: 22px;
      vertical-align: middle;
    }
    .note {
      margin-inline: var(--space-8);
    }
    @media (max-width: 600px) {
      ion-toolbar:has(.note) img {
        display: none;
      }
    }
    /* Its ends stand above those of the content */
    .head {
      --padding-start: 0;
      --padding-end: 4px;
      padding-inline: max(0px, calc((100% - var(--page-width)) / 2 - var(--space-16)));
    }
    h1 {
      margin: 0;
      padding: var(--space-4) var(--space-16) var(--space-8);
      font-size: var(--text-20);
      font-weight: 700;
    }
  `,
})
export class StaffPageComponent {
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  readonly heading = input.required<string>();
  /** Without a text there is none. */
  readonly badge = input('Editor');
  /** The location that this is about, where there are several. */
  readonly place = input<string>();
  /** What else there is to know of the record, beside the help. */
  readonly note = input<string>();
  readonly backTo = input.required<string>();
  /** While there is a way back within the page, it stands in the place of the one out of it. */
  readonly inside = input<{ icon: string; label: string; press(): void } | null>();
  /** The path of what this page edits or lists: a button leads to all that staff have changed there, and back from it. */
  readonly changes = input<string | null>();
  readonly help = input<Help>();
  readonly helpId = input<string>();
  readonly tabs = input<readonly Tab[]>([]);
  readonly tab = model<string>();

  protected showChanges() {
    return this.router.navigate(['/trackedChanges'], { queryParams: { path: this.changes()!.replaceAll('/', '-') } });
  }

  protected async showHelp() {
    const { EditorHelpModal } = await import('./editor-help.modal');
    await this.overlays.openModal(EditorHelpModal, { heading: this.heading(), badge: this.badge(), help: this.help() });
  }
}
