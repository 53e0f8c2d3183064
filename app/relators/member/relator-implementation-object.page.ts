/*
 * Shows one object that is stored under a shared record, as the fields of its form with the
 * answers filled in. Form and object are loaded separately; the form first gets its dynamic
 * options, then both are combined into the one value that the fields are drawn from. The rights of
 * the shared record decide which actions are offered. Editing takes place on another page, whereas
 * deleting happens here and then leads back to the record.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import type { ActionSheetButton } from '@ionic/angular';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { withRecord } from '#domain/forms/answers';
import { shownFields } from '#domain/forms/fields';
import { type FormObjectRecord, type FormRecord, formsPath } from '#domain/forms/form';
import { recordText } from '#domain/forms/records';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { pageLeaver } from '../../core/leave-page';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { FormDataComponent } from '../../forms/answering/form-data.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import type { Assigned } from './assignments.modal';
import { preparedForm } from './prepared-form';
import { SharedMissingComponent } from './shared-missing.component';
import { sharedRecord } from './shared-record';

/** One thing that people have attached to a shared record, and who has to do with it. */
@Component({
  selector: 'app-relator-implementation-object',
  imports: [FormDataComponent, GoneComponent, IonFab, IonFabButton, IonIcon, MemberPageComponent, NavbarComponent, SharedMissingComponent],
  template: `
    <app-member-page width="form" [named]="name()">
      <app-navbar
        utilityIcon="people"
        utilityLabel="Assignments"
        [defaultBack]="list"
        [utilityEmit]="showUtility()"
        (utilityPress)="handleUtility()"
      />
      @if (!its.record() || !its.relator()) {
        <app-shared-missing [of]="its.waiting" />
      } @else if (filled(); as form) {
        @for (field of fields(); track field.id) {
          <app-form-data [form]="form" [itemId]="field.id" [uid]="auth.uid()" [rid]="its.rid" [riid]="its.riid" />
        }
      } @else {
        <app-gone [of]="waiting" from="/relators" />
      }
      @if (filled() && its.may(fid, 'u')) {
        <ion-fab slot="fixed" vertical="bottom" horizontal="end">
          <ion-fab-button color="light" aria-label="Edit or delete" (click)="handleEdit()">
            <ion-icon name="pencil" aria-hidden="true" />
          </ion-fab-button>
        </ion-fab>
      }
    </app-member-page>
  `,
})
export class RelatorImplementationObjectPage {
  protected readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly parameters = pagePath();

  protected readonly fid = this.parameters.get('fid')!;
  private readonly oid = this.parameters.get('oid')!;
  /**
   * Has to stand before list, path and prepared: fields are initialised from top to bottom, and
   * those read it at once.
   */
  protected readonly its = sharedRecord(this.parameters.get('rid')!, this.parameters.get('riid'));
  protected readonly list = `relators/${this.its.rid}/${this.its.riid}`;
  /**
   * The record's path, then the form, then the object: form "f1" and object "o1" end in /f1/o1.
   */
  private readonly path = `${this.its.path}/${this.fid}/${this.oid}`;

  private readonly form = live(() => this.database.doc<FormRecord>(`${formsPath}/${this.fid}`));
  /**
   * Isn't asked for until the uid is known.
   */
  private readonly object = live(() => (this.auth.uid() ? this.database.doc<FormObjectRecord>(this.path) : null));
  private readonly prepared = preparedForm(this.form, this.its.rid, this.its.riid);
  /**
   * Null until both the prepared form and the object are there, so the fields never appear without
   * their answers.
   */
  protected readonly filled = computed(() => (this.prepared() && this.object() ? withRecord(this.prepared()!, this.object()!) : null));
  protected readonly fields = computed(() => (this.filled() ? shownFields(this.filled()!, this.auth.mygroups()) : []));
  /**
   * Tells the placeholder whether something is still on its way or really isn't there.
   */
  protected readonly waiting = {
    // The last case covers the time when form and object have arrived but the options are still
    // being put together. Without it nothing would count as loading while filled is still null,
    // and an existing object would pass for a missing one.
    loading: () => this.form.loading() || this.object.loading() || (!!this.object() && !!this.form() && !this.prepared()),
    error: () => this.form.error() ?? this.object.error(),
  };

  /**
   * The object's heading, or the form's name if that is empty. Null while the object loads; if it
   * turns out not to exist, the name of the shared record takes over.
   */
  protected readonly name = computed(() => {
    const [form, object] = [this.form(), this.object()];
    if (form && object) return { name: recordText(form, object, form.object_heading_property) || (form.name ?? '') };
    return this.object.loading() ? null : this.its.name();
  });

  /** Who is to be assigned or not, as long as it isn't saved. */
  private readonly changes = signal<Assigned>({});
  /**
   * Needs the object itself as well as the right, since the modal works on it.
   */
  protected readonly showUtility = computed(() => !!this.object() && this.its.may('assignments', 'r'));

  protected async handleUtility(): Promise<void> {
    // Imported on demand, so that the modal's code is fetched only when somebody opens it.
    const { AssignmentsModal } = await import('./assignments.modal');
    // Object and changes are handed over as signals, not as values, so the modal sees later
    // updates. The changes belong to this page and so outlast the modal: what was picked but not
    // saved is still there when it is opened again.
    await this.overlays.openModal(AssignmentsModal, { its: this.its, object: this.object, path: this.path, changes: this.changes });
  }

  /**
   * The button that leads here already requires the right to update. Deleting has a right of its
   * own, without which its entry is false and gets filtered out below.
   */
  protected async handleEdit(): Promise<void> {
    const options: (ActionSheetButton | false)[] = [
      this.its.may(this.fid, 'd') && { text: 'Delete', icon: 'trash', role: 'destructive', handler: () => void this.delete() },
      { text: 'Edit', icon: 'create', handler: () => void this.edit() },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ];
    await this.overlays.choose(
      'What would you like to do?',
      options.filter((option) => option !== false),
    );
  }

  private edit(): Promise<boolean> {
    // The record's id goes along in the query, because the path names only form and object.
    return this.router.navigateByUrl(`/objects/${this.fid}/${this.oid}?riid=${this.its.riid}`);
  }

  private async delete(): Promise<void> {
    // Put together before anything is deleted, as the name changes once the object is gone. An
    // empty or missing name reads as “this”.
    const question = `Delete “${this.name()?.name || 'this'}”?`;
    // The deletion is passed as a function, so it doesn't start by evaluating this line but when
    // the feedback service calls it.
    await this.leaveAfter(
      this.feedback.deleted(question, () => this.database.doc(this.path).delete()),
      `/${this.list}`,
    );
  }
}
