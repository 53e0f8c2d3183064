import { Location } from '@angular/common';
import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton, IonIcon, IonSpinner } from '@ionic/angular';
import { Overlays } from '../core/overlays.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { Draft } from './draft';

/** Add, save and delete for the draft of an editor page. Each says what happened once it has. */
@Component({
  selector: 'app-editor-actions',
  imports: [IonButton, IonIcon, IonSpinner],
  template: `
    @if (working()) {
      <ion-spinner aria-label="Saving" />
    } @else if (draft().state() === 'new') {
      <ion-button fill="clear" aria-label="Add" [disabled]="!complete()" (click)="add()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
    } @else if (stored()) {
      <ion-button fill="clear" color="danger" aria-label="Delete" (click)="delete()">
        <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
      </ion-button>
      <ion-button [fill]="draft().changed() ? 'solid' : 'clear'" aria-label="Save" [disabled]="!complete()" (click)="save()">
        <ion-icon slot="icon-only" name="save" aria-hidden="true" />
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 4px;
      padding-inline: 8px;
    }
  `,
})
export class EditorActionsComponent {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly location = inject(Location);

  readonly draft = input.required<Draft>();
  /** Whether the record has all that it needs. */
  readonly complete = input(true);
  /** "Saved location" and the like. */
  readonly texts = input.required<{ added: string; saved: string }>();
  /** Where the records of this kind are listed. A record's own page is below it. */
  readonly listRoute = input.required<string>();
  /** Follow-up work of a save that has succeeded. */
  readonly afterSave = input<() => unknown>();

  protected readonly working = signal(false);
  protected readonly stored = computed(() => ['ready', 'deleted'].includes(this.draft().state()));

  protected add() {
    return this.work(async () => {
      const id = await this.draft().add();
      // Going back must not lead to a second empty page for adding
      this.location.replaceState(`${this.listRoute()}/${id}`);
      await this.feedback.presentToast(this.texts().added, 1000);
    });
  }

  save() {
    return this.work(async () => {
      await this.draft().save();
      this.afterSave()?.();
      await this.feedback.presentToast(this.texts().saved, 1000);
    });
  }

  protected async delete() {
    if (!(await this.overlays.confirm('Delete', '', 'Delete'))) return;
    await this.work(async () => {
      await this.draft().delete();
      await this.router.navigateByUrl(this.listRoute(), { replaceUrl: true });
    });
  }

  private async work(task: () => Promise<void>) {
    this.working.set(true);
    try {
      await task();
    } catch (error) {
      console.error(error);
      await this.feedback.presentAlert('Not saved', null, `${(error as Error).message}\nYour changes are still here.`);
    } finally {
      this.working.set(false);
    }
  }
}
