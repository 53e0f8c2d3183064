import { Location } from '@angular/common';
import { Component, computed, effect, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { NavController } from '@ionic/angular/nav-controller';
import { Overlays } from '../platform/overlays/overlays.service';
import { heldRecords } from '../core/held-records';
import { renamePage } from '../core/page-stack';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { AnyDraft } from './draft';

/** What these buttons need to know of a form. */
export type AnyForm = () => {
  errorSummary(): readonly { message?: string }[];
  markAsTouched(): void;
  value(): unknown;
};

/** Add and save for the draft of an editor page, and what `<app-editor-delete>` does. Each says what happened once it has. */
@Component({
  selector: 'app-editor-actions',
  host: { '[title]': 'problem() ?? ""', '(click)': 'explain($event)' },
  imports: [IonButton, IonIcon, IonSpinner],
  template: `
    @if (working()) {
      <ion-spinner aria-label="Saving" />
    } @else if (draft().state() === 'new') {
      <ion-button fill="clear" aria-label="Add" [disabled]="!!problem()" (click)="add()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
    } @else if (stored()) {
      @if (discardable() && draft().changed()) {
        <ion-button fill="clear" color="medium" aria-label="Discard" (click)="draft().discard()">
          <ion-icon slot="icon-only" name="arrow-undo" aria-hidden="true" />
        </ion-button>
      }
      <ion-button [fill]="draft().changed() ? 'solid' : 'clear'" shape="round" aria-label="Save" [disabled]="!!problem()" (click)="save()">
        <ion-icon slot="icon-only" name="save" aria-hidden="true" />
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: var(--space-4);
      padding-inline: var(--space-8);
    }
    .button-solid ion-icon {
      font-size: var(--text-20);
    }
  `,
})
export class EditorActionsComponent {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly navigation = inject(NavController);
  private readonly location = inject(Location);
  private readonly heldRecords = heldRecords();

  readonly draft = input.required<AnyDraft>();
  /** Its rules say whether the record has all that it needs. */
  readonly form = input.required<AnyForm>();
  /** "Saved location" and the like. Without a text for it, `afterSave` says so. */
  readonly texts = input.required<{ added: string; saved: string }>();
  /** Where people go when the record is gone. */
  readonly listRoute = input.required<string>();
  readonly deletable = input(true);
  /** Whether to ask before deleting, also when nothing hangs on it. A text is the question. */
  readonly asksToDelete = input<boolean | string>(true);
  /** Whether there is a button that discards the changes. */
  readonly discardable = input(false);
  /** Before an add, too. False keeps everything as it is. */
  readonly beforeSave = input<() => Promise<boolean>>();
  /** Once staff have said that they want to delete it. False keeps it. */
  readonly beforeDelete = input<() => Promise<boolean>>();
  /** Follow-up work of an add or a save that has succeeded. */
  readonly afterSave = input<() => unknown>();

  protected readonly problem = computed(() => {
    const [error] = this.form()().errorSummary();
    return error && (error.message ?? 'Something is missing');
  });
  protected readonly working = signal(false);
  protected readonly stored = computed(() => ['ready', 'deleted'].includes(this.draft().state()));
  readonly canDelete = computed(() => this.deletable() && this.stored() && !this.working());

  constructor() {
    effect(() => this.draft().savedBy(() => (this.draft().id() ? this.save() : this.add())));
  }

  /** Pressing the disabled button shows what is missing, which may be on another tab. */
  protected explain({ target, currentTarget }: Event) {
    if (target === currentTarget) this.isIncomplete();
  }

  private isIncomplete(): boolean {
    const problem = this.problem();
    if (!problem) return false;
    this.form()().markAsTouched();
    void this.feedback.presentToast(problem, 2000);
    return true;
  }

  private async isReady(): Promise<boolean> {
    return !this.isIncomplete() && ((await this.beforeSave()?.()) ?? true);
  }

  /** Tells whether it is stored; if it isn't, people have read why. */
  async add(): Promise<boolean> {
    if (!(await this.isReady())) return false;
    const address = this.location.path();
    if (!(await this.finish(() => this.draft().add()))) return false;
    this.afterSave()?.();
    // Going back doesn't open the "add" page again. Who saves while they leave is at another address by now
    const its = address.replace(/\/add(\?.*)?$/, `/${this.draft().id()}`);
    if (its !== address && this.location.path() === address) {
      this.location.replaceState(its, '', this.location.getState());
      renamePage(this.navigation, its);
    }
    await this.feedback.presentToast(this.texts().added, 1000);
    return true;
  }

  async save(): Promise<boolean> {
    if (!(await this.isReady())) return false;
    if (!(await this.finish(() => this.draft().save()))) return false;
    this.afterSave()?.();
    if (this.texts().saved) await this.feedback.presentToast(this.texts().saved, 1000);
    return true;
  }

  async delete() {
    if (!(await this.mayDelete())) return;
    if (!((await this.beforeDelete()?.()) ?? true)) return;
    const [address, list] = [this.location.path(), this.listRoute()];
    const done = await this.finish(() => this.draft().delete());
    if (done && this.location.path() === address) await this.navigation.navigateBack(list, { replaceUrl: true });
  }

  private async mayDelete(): Promise<boolean> {
    const [asks, path] = [this.asksToDelete(), this.draft().path()];
    if (this.working() || !path) return false;
    this.working.set(true);
    const { header, told } = await this.heldRecords(path);
    this.working.set(false);
    if (!asks && !told.length) return true;
    const { role } = await this.overlays.ask({
      header: header ?? 'Delete',
      message: [typeof asks === 'string' ? asks : this.question(), ...told.map(({ has, after }) => `${has} ${after}`)]
        .filter(Boolean)
        .join('\n\n'),
      cssClass: 'keeps-line-breaks',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Delete', role: 'destructive' },
      ],
    });
    return role === 'destructive';
  }

  /** So that people see whether it is the one that they mean. */
  private question(): string {
    const record = this.form()().value() as Partial<Record<'name' | 'title' | 'heading', unknown>>;
    const name = record.name || record.title || record.heading;
    return typeof name === 'string' ? `Delete "${name}"?` : '';
  }

  /** Ignores a second press. */
  private async finish(write: () => Promise<unknown>): Promise<boolean> {
    if (this.working()) return false;
    this.working.set(true);
    const done = await this.feedback.saved(write());
    this.working.set(false);
    return done;
  }
}
