import { Injectable, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { dayAlone } from '#domain/dates';
import { newId } from '#domain/documents';
import { posMode } from '#domain/pos';
import { newStaffNote } from '#domain/staff-notes';
import { newStaffTask } from '#domain/staff-tasks';
import { type UserRecord, nameOf } from '#domain/user-records';
import { typedName } from '#domain/users';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-api';
import { PaymentService } from '../core/payment.service';
import { DATABASE } from '../platform/hosts';
import type { CardElement } from '../platform/payments/payments';
import { PosTransaction } from './sale';
import type { Say } from './stop';

/** What `submit()` does about the customer before anything is sold: their account, segments, note, task and card. Each is done once. */
@Injectable()
export class CustomerStepsService {
  private readonly auth = inject(AuthService);
  private readonly pos = inject(PosTransaction);
  private readonly database = inject(DATABASE);
  private readonly payments = inject(PaymentService);

  /** Made beforehand, so that a second try and another tab write the same record. */
  private readonly ids = signal({ note: newId(), task: newId() });
  readonly kept = { writtenAs: this.ids };
  /** It saves the card that was typed in, once, however often that is tried. Another card or person has another one. */
  private cardSecret: { uid: string; entry: CardElement; secret: string } | null = null;

  async addUser(): Promise<void> {
    const { pos } = this;
    const email = pos.emailNameSearch()!.trim();
    const activeLocation = this.auth.getCurrentActiveLocationLid();
    const { uid } = await firstValueFrom(
      this.payments.addUserPasswordUnset({ email, emailVerified: false, activeLocation }, posMode),
    ).catch(({ status, message, error }: ApiError) => {
      // who has this address already is told by an answer that is no JSON
      if (status === 200 && typeof error['text'] === 'string') return { uid: error['text'] };
      throw new Error(message);
    });
    const user = await this.database.doc<UserRecord>(`users/${uid}`).get();
    if (!user) throw new Error('This account has no record.');
    const typed = {
      firstName: typedName(pos.firstNameSearch() ?? ''),
      lastName: typedName(pos.lastNameSearch() ?? ''),
      phone: pos.telephoneSearch(),
    };
    // what nobody typed stays as it is in an account that was there before
    const changes = Object.fromEntries(Object.entries(typed).filter(([, value]) => value));
    await this.database.doc(`users/${uid}`).update(changes);
    pos.selectedUser.set({ ...user, ...changes, uid });
    pos.addDesignation.set(false);
  }

  /** Segments, the note and the task. Nobody waits or pays again because of them: what fails is told when all else is done. */
  async writeDown(say: Say): Promise<string[]> {
    const { pos } = this;
    const isWritten = (what: 'note' | 'task') => this.ids.update((ids) => ({ ...ids, [what]: newId() }));
    const { uid, photo, ...person } = pos.customer();
    if (!uid) return [];
    const failed: string[] = [];
    const attempt = async (what: string, doing: string, write: () => Promise<void>) => {
      say(doing);
      await write().catch((error: Error) => {
        console.error(error);
        failed.push(`${what}: ${error.message}`);
      });
    };

    if (pos.addUserGrouping()) {
      await attempt('Segments', 'Managing groups', async () => {
        const batch = this.database.batch();
        for (const segment of pos.returnGroups('activate')) batch.set(`users/${uid}/groups/${segment.id}`, { ...segment });
        for (const { id } of pos.returnGroups('deactivate')) batch.delete(`users/${uid}/groups/${id}`);
        await batch.commit();
        pos.clearGroups();
      });
    }
    const content = pos.userNotes();
    if (content && pos.noteMode() === 'record' && pos.addNote()) {
      await attempt('Note', 'Adding record', async () => {
        const id = this.ids().note;
        await this.database.doc(`users/${uid}/staffNotes/${id}`).set({ ...newStaffNote(), id, content, source: 'pos transaction' });
        isWritten('note');
        pos.clearNote();
      });
    }
    const [name, due] = [pos.userTaskText(), pos.userTaskDueDate()];
    if (name && due && pos.addTask()) {
      await attempt('Task', 'Adding task', async () => {
        const id = this.ids().task;
        const task = { ...newStaffTask(), id, name, dueTime: dayAlone(due), userName: nameOf(person), userImage: photo };
        await this.database.doc(`users/${uid}/staffTasks/${id}`).set(task);
        isWritten('task');
        pos.clearTask();
      });
    }
    return failed;
  }

  /** Saves the card that was typed in, and has it pay if it is to. */
  async addCard(): Promise<void> {
    const { pos } = this;
    const uid = pos.returnUserProperty('uid');
    if (!uid) throw new Error('There is nobody whose card this could be.');
    await this.saveCard(uid);
    const [newest] = await pos.reloadCards();
    const pays = pos.newCardPays();
    if (pays && !newest) throw new Error('The card is not in their account yet.');
    this.cardSecret = null;
    pos.clearCardAdd();
    if (pays) pos.paymentSource.set(newest!);
  }

  private async saveCard(uid: string): Promise<void> {
    const entry = this.pos.cardEntry()!;
    const { error: typed } = await entry.submit();
    if (typed) throw new Error(typed.message);
    if (this.cardSecret?.uid !== uid || this.cardSecret.entry !== entry) {
      const { setupIntent } = await this.payments.getIntentForElements(uid);
      this.cardSecret = { uid, entry, secret: setupIntent!.client_secret };
    }
    const { error } = await entry.confirm(this.cardSecret.secret);
    if (error) throw new Error(error.message);
  }
}
