import { Location } from '@angular/common';
import { Component, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { NavController } from '@ionic/angular/nav-controller';
import { Overlays } from '../core/overlays.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { AnyDraft } from './draft';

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
      @if (deletable()) {
        <ion-button fill="clear" color="danger" aria-label="Delete" (click)="delete()">
          <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
        </ion-button>
      }
      <ion-button [fill]="draft().changed() ? 'solid' : 'clear'" shape="round" aria-label="Save" [disabled]="!complete()" (click)="save()">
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
    .button-solid ion-icon {
      font-size: 20px;
    }
  `,
})
export class EditorActionsComponent {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly navigation = inject(NavController);
  private readonly location = inject(Location);

  readonly draft = input.required<AnyDraft>();
  /** Whether the record has all that it needs. */
  readonly complete = input(true);
  /** "Saved location" and the like. */
  readonly texts = input.required<{ added: string; saved: string }>();
  /** Where people go when the record is gone. */
  readonly listRoute = input.required<string>();
  readonly deletable = input(true);
  /** Follow-up work of a save that has succeeded. */
  readonly afterSave = input<() => unknown>();

  protected readonly working = signal(false);
  protected readonly stored = computed(() => ['ready', 'deleted'].includes(this.draft().state()));

  protected async add() {
    const address = this.location.path();
    if (!(await this.finish(() => this.draft().add()))) return;
    // Going back must not lead to a second empty page for adding. Who is elsewhere by now stays there.
    if (this.location.path() === address) this.location.replaceState(address.replace(/\/add(\?.*)?$/, `/${this.draft().id()}`));
    await this.feedback.presentToast(this.texts().added, 1000);
  }

  async save() {
    if (!(await this.finish(() => this.draft().save()))) return;
    this.afterSave()?.();
    await this.feedback.presentToast(this.texts().saved, 1000);
  }

  protected async delete() {
    if (!(await this.overlays.confirm('Delete', '', 'Delete'))) return;
    const address = this.location.path();
    const done = await this.finish(() => this.draft().delete());
    if (done && this.location.path() === address) await this.navigation.navigateBack(this.listRoute(), { replaceUrl: true });
  }

  /** One thing at a time: people press twice. */
  private async finish(write: () => Promise<unknown>): Promise<boolean> {
    if (this.working()) return false;
    this.working.set(true);
    const done = await this.feedback.saved(write());
    this.working.set(false);
    return done;
  }
}
