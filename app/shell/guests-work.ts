/*
 * Hands over what a guest did on this device to the account that signs in afterwards, in two
 * stages. First offerGuestsWork asks the person which of the waiting work is theirs, forgets the
 * rest and ties what is left to their uid. Then storeGuestsForms sends the held forms that carry
 * this uid. Both run as effects that also depend on the minute, so what was left open or failed
 * comes up again without anybody doing anything.
 */
import { type Injector, type Signal, effect, runInInjectionContext, untracked } from '@angular/core';
import { DocumentError } from '#domain/documents';
import { nameOf, toldName } from '#domain/user-records';
import { GuestWork } from '../accounts/guest-work';
import { waitingWork } from '../accounts/waiting-work';
import { AuthService } from '../core/auth.service';
import { everyMinute } from '../core/clock';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE, FILES } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** What was done here before somebody signed in goes along if they say that it was them: the device may have had other guests. */
export function offerGuestsWork(injector: Injector): void {
  const [auth, overlays] = [injector.get(AuthService), injector.get(Overlays)];
  const work = runInInjectionContext(injector, waitingWork);
  const guest = new GuestWork(auth);

  const ask = async (uid: string) => {
    // The list is read once, before the dialog opens. What is forgotten later is measured against
    // what the person was shown, so work that appears in the meantime isn't dropped unseen.
    const [all, user] = [work(), auth.userObject()!];
    const isOne = all.length === 1;
    const { data, role } = await overlays.ask<string>({
      header: `Send ${isOne ? `“${all[0]!.text}”` : 'these'} as ${nameOf(user)}?`,
      message: 'This was done here before you signed in. What isn’t yours is deleted.',
      backdropDismiss: false,
      inputs: isOne ? [] : all.map(({ id, text }) => ({ type: 'checkbox', label: text, value: id, checked: true })),
      buttons: [
        { text: isOne ? 'Not mine' : 'None is mine', role: 'delete' },
        { text: 'Send', role: 'send' },
      ],
    });
    // The dialog can stay open for long, and somebody else may be signed in by the time it is
    // answered. Then, or when it closed without either button, nothing is deleted or handed over.
    if (auth.uid() !== uid || (role !== 'send' && role !== 'delete')) return;
    // With three pieces of work of which two are ticked, Send gives two ids and the loop below
    // forgets the third. A single piece has no checkboxes, so its own id is used, and the delete
    // button leaves the list empty, which forgets everything.
    const sent = role === 'delete' ? [] : isOne ? [all[0]!.id] : data!.values;
    for (const { id } of all) if (!sent.includes(id)) guest.forget(id);
    // Comes after the forgetting, so that what was disowned is no longer there to be tied to this
    // uid.
    guest.addSequenceCompletionToSignin(uid);
    const { email, photo, activeLocation = null } = user;
    const location = auth.knownLocation() ?? activeLocation;
    guest.addFormSubmissionToSignin({ uid, email, name: toldName(user), profileImage: photo || null, location, keepsPhone: true });
  };

  // A plain variable and not a signal: resetting it doesn't run the effect again. The next
  // question comes with the next change of a signal, at the latest with the minute.
  let isAsking = false;
  effect(
    () => {
      const uid = auth.uid();
      // Who went back without an answer is asked once more
      if (!uid || auth.entering() || !auth.signedIn() || !auth.viewerKnown() || !work().length || !everyMinute() || isAsking) return;
      isAsking = true;
      // The first part of ask runs at once and reads signals. Untracked, those reads don't become
      // reasons for this effect to run.
      untracked(
        () =>
          void ask(uid)
            .catch(console.error)
            .finally(() => (isAsking = false)),
      );
    },
    { injector },
  );
}

/** What this person has taken over is sent as soon as there is a connection, and again each minute until it has arrived. */
export function storeGuestsForms(injector: Injector, connected: Signal<boolean>): void {
  const { uid, unauthFormSubmissions: held } = injector.get(AuthService);
  const [feedback, overlays] = [injector.get(UiFeedbackService), injector.get(Overlays)];
  // Ids of forms that the database has denied. They are kept in memory only, so after a restart
  // such a form is tried and asked about anew.
  const refused = new Set<unknown>();

  const store = async (owner: string) => {
    const { finishForms } = await import('../accounts/guests-form');
    const { sent, failed } = await finishForms(injector.get(DATABASE), injector.get(FILES), held, owner);
    if (sent) await feedback.presentToast('Your answers are sent.', 2000);
    for (const { form, error } of failed) {
      console.warn(error);
      // Only a denial is put before the person. Other errors are logged, and the form stays held
      // for the next minute's attempt.
      const isRefused = error instanceof DocumentError && error.code === 'denied';
      if (!isRefused || refused.has(form['id'])) continue;
      // Noted before the question is asked, so that another pass during the open dialog doesn't
      // ask about the same form again.
      refused.add(form['id']);
      const message = `“${form['form'].name || 'Form'}”: ${error.message}`;
      if (await overlays.confirm('Not sent', message, 'Delete', 'Try later'))
        held.update((all) => all.filter(({ id }) => id !== form['id']));
    }
  };
  effect(
    () => {
      const owner = uid();
      // A denied form no longer starts a pass by itself, but it is still in held when another form
      // starts one.
      const waits = owner && held().some((form) => form['uid'] === owner && !refused.has(form['id']));
      if (waits && connected() && everyMinute()) untracked(() => void store(owner).catch(console.error));
    },
    { injector },
  );
}
