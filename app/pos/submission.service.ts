/*
 * Brings a till transaction into storage, in two phases. First come the questions that can still
 * call it off: the location, what is sold already, a missing address, memberships without a card
 * or held twice, bookings that clash. Then the writes follow in a fixed order: the new user, what
 * is to be written down, the card, the sale, the memberships and the forms. Memberships and forms
 * leave the transaction one by one as they are stored, so pressing the button again deals with the
 * rest. Expected failures travel as `Stop` errors and end in one alert, together with what had
 * been sold before.
 */
import { Injectable, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { type FormLine, type SubscriptionLine, posMode } from '#domain/pos';
import { DocumentError } from '#domain/documents';
import { storedAnswer } from '#domain/forms/answers';
import { sentFields } from '#domain/forms/fields';
import { newSubmission } from '#domain/forms/form';
import { type SubscriptionRecord, newSubscription, priceOf } from '#domain/subscriptions';
import { type UserRecord, toldName } from '#domain/user-records';
import { AuthService } from '../core/auth.service';
import { placeTimeWriter } from '../core/dates';
import { moneyWriter } from '../core/money';
import { setCopies } from '../core/update-copies';
import { LocationService } from '../core/location.service';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { withUploads } from '../forms/answer-uploads';
import { DATABASE, FILES } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { RewardProgramsService } from '../rewards/reward-programs.service';
import { Catalogue } from './catalogue/catalogue';
import { PosTransaction } from './sale';
import { CustomerStepsService } from './customer-steps.service';
import { SaleService } from './sale.service';
import { SoldBefore } from './sold-before.service';
import { type Say, Stop, plural, refused, stopping } from './stop';
import { Way } from './way';

/**
 * Checked twice: in `submit` before anything is stored, and in `subscribe` once the user and the
 * card may just have been added.
 */
const needsCard = 'Must select a customer and payment card on account to subscribe with POS.';

/**
 * The refusal arrives wrapped, as the `cause` of the error that ended the attempt. Only the code
 * "taken" counts; for anything else this is null, which ends the loop in `submit`.
 */
const refusalIn = (stopped: Error | null) => {
  const cause = stopped?.cause;
  return cause instanceof DocumentError && cause.code === 'taken' ? cause : null;
};

/** Stores what the till's transaction holds. What has succeeded isn't done again, however often staff press the button. */
@Injectable()
export class SubmissionService {
  private readonly auth = inject(AuthService);
  private readonly catalogue = inject(Catalogue);
  private readonly pos = inject(PosTransaction);
  private readonly customer = inject(CustomerStepsService);
  private readonly money = moneyWriter();
  private readonly time = placeTimeWriter();
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly files = inject(FILES);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly rewards = inject(RewardProgramsService);
  private readonly router = inject(Router);
  private readonly sale = inject(SaleService);
  private readonly soldBefore = inject(SoldBefore);
  private readonly way = inject(Way);

  /** "To the user's page afterwards" */
  readonly toUserOnSubmit = signal(false);
  readonly kept = { toUserOnSubmit: this.toUserOnSubmit };

  /** Tells staff how it went. Once nothing is left of the transaction, the till begins anew. */
  async submit(): Promise<void> {
    // A transaction without a location of its own skips this check.
    const begunAt = this.pos.begunAt();
    if (begunAt && begunAt !== this.auth.getCurrentActiveLocationLid()) {
      const place = this.locations.returnLocationObjectFromId(begunAt)?.name;
      const message = place
        ? `This sale was begun at ${place}. Go back there under "Locations", or empty it and begin anew.`
        : 'This sale was begun at a location that is deleted by now. Please empty it and begin anew.';
      return this.feedback.presentAlert('You work elsewhere now', null, message);
    }
    this.pos.keepPrices();
    // The map outlives a press of the button. Left as it was, the alerts of this press would
    // repeat lines that an earlier one had found.
    this.soldBefore.told.clear();
    const unknown = await this.attempt(() => this.sale.takeOutSold());
    if (unknown) return this.tellStopped(unknown);
    const undeliverable = this.pos.undeliverable();
    if (undeliverable) {
      const text = `"${undeliverable.name}" needs an address. Please choose one under “Customer”.`;
      return this.tellStopped(new Stop(text, { header: 'Where does it go?' }));
    }
    // Somebody who is just being added is no guest: `run` creates their account before it comes to
    // the memberships.
    const isGuest = !this.pos.selectedUser() && !this.pos.addDesignation();
    if (this.pos.subscribableCart().length && (isGuest || !this.pos.paysByCard())) return this.tellStopped(new Stop(needsCard));
    // Does two jobs: its sentences are what staff are asked about, and its length decides further
    // down whether a second membership may be sold on purpose.
    const held = this.pos.subscribableCart().length ? await this.overlays.busy(() => this.heldAlready()) : [];
    const payTwice = [...held, 'Another one is charged besides.'].join(' ');
    if (held.length && !(await this.overlays.confirm('Sell it all the same?', payTwice, 'Sell anyway'))) return;
    // Holds the lines as they were before the first attempt. The loop below needs their ids.
    const bookings = this.pos.bookingCart();
    const problems = bookings.length ? await this.overlays.busy(() => this.bookingProblems()) : new Map<string, string>();
    // Two lines for the same thing at the same time have the same text, so the set shows it once.
    const bookAnyway = (told: Iterable<string>) =>
      this.overlays.confirm('Book all the same?', [...new Set(told)].join('\n'), 'Book anyway');
    if (problems.size && !(await bookAnyway(problems.values()))) return;
    // The keys are the ids of the lines staff have agreed to. The map grows with each further
    // refusal, so a later attempt carries the earlier agreements too.
    const run = (anyway: Iterable<string>) => this.attempt((say) => this.run({ anyway: new Set(anyway), twice: held.length > 0 }, say));
    let stopped = await run(problems.keys());
    // another till was faster, perhaps with several of them, and the refusal names the first
    for (let refusal = refusalIn(stopped); refusal && this.pos.bookingCart().length; refusal = refusalIn(stopped)) {
      const found = await this.overlays.busy(() => this.bookingProblems());
      // Only what staff haven't agreed to yet is asked. If they accepted line a as full, and now a
      // and b are full with the same text for a, just b is news. The key '' means that the
      // question itself failed, so there is nothing to compare.
      const news = found.has('') ? [] : [...found].filter(([id, problem]) => problems.get(id) !== problem);
      // Without news the refusal itself is put to staff. If they decline, `stopped` is still set,
      // and they are told of it below.
      if (!(await bookAnyway(news.length ? news.map(([, problem]) => problem) : [refusal.message]))) break;
      // Agreeing to a bare refusal covers the lines noted before the first attempt. Their text
      // becomes '', so a real problem found for one of them in a later round differs from it and
      // is asked again.
      for (const [id, problem] of news.length ? news : bookings.map(({ id }) => [id, ''] as const)) problems.set(id, problem);
      stopped = await run(problems.keys());
    }
    if (stopped) return this.tellStopped(stopped);
    // Read before the transaction is emptied, as the page to open below depends on it.
    const uid = this.pos.returnUserProperty('uid');
    this.pos.empty();
    // what was left out of this sale is no part of the next one either
    this.catalogue.closeAll();
    // Waited for, because this may go back in the browser's history, and an alert opened before
    // that has ended could close again.
    await this.way.show(null);
    const toUser = this.toUserOnSubmit() && !!uid;
    if (toUser) await this.router.navigateByUrl(`/controls/users/${uid}`);
    const sold = this.soldAlready();
    // On the way to the user's page, the alert appears only if something was left out as sold
    // already.
    if (!toUser || sold) await this.feedback.presentAlert('Transaction complete', null, sold);
  }

  /** Returns what has stopped it. */
  private attempt(work: (say: Say) => Promise<void>): Promise<Error | null> {
    // Turns a rejection into a plain value, so that `submit` can branch on null or an error and go
    // on asking, with no try block around each attempt.
    const result = (say: Say) =>
      work(say).then(
        () => null,
        (error: Error) => error,
      );
    return this.overlays.busy(result, 'Starting transaction');
  }

  private tellStopped(stopped: Error): Promise<void> {
    // `stopping` has logged the cause of its own errors, so just the unexpected ones are logged
    // here. For those the empty `Stop` lends nothing but its default header; the message is still
    // their own.
    if (!(stopped instanceof Stop)) console.error(stopped);
    const { header, subHeader } = stopped instanceof Stop ? stopped : new Stop('');
    return this.feedback.presentAlert(header, subHeader, [stopped.message, this.soldAlready()].filter(Boolean).join('\n\n'));
  }

  /**
   * Empty if nothing was found, which `tellStopped` filters out and `submit` takes as a reason to
   * show no alert on the way to the user's page.
   */
  private soldAlready(): string {
    const sold = [...this.soldBefore.told.values()];
    return sold.length ? ['Sold already, and not sold again:', ...sold].join('\n') : '';
  }

  /** Who is about to be added may have an account already. */
  private async findCustomer(): Promise<string | null> {
    const { database, pos } = this;
    // Falsy unless somebody is being added and an address was typed; then no query is made. It is
    // compared in lower case and without outer spaces. The uid of a customer known to the
    // transaction goes before a match.
    const email = pos.addDesignation() && pos.emailNameSearch()?.trim().toLowerCase();
    const people = email ? await database.collection<UserRecord>('users').where('email', '==', email).limit(1).get() : [];
    return pos.returnUserProperty('uid') ?? people[0]?.uid ?? null;
  }

  /** What speaks against these bookings, by the ids of their lines. Staff may book all the same, once they know. */
  private async bookingProblems(): Promise<Map<string, string>> {
    // Read once for both the question and the answer: the problems come back by position, so the
    // first one belongs to the first line. Reading the cart anew after the wait could shift them.
    const lines = this.pos.bookingCart();
    const wanted = lines.map(({ bookable, bookableItem, startTime, waits }) => {
      return { bookableId: bookable.id, bookableItemId: bookableItem.id, startTime, waits };
    });
    // Looking up the customer is part of it, so that a failure there ends in the same `catch` as
    // one of the backend.
    const ask = async () => this.payments.bookingProblems(await this.findCustomer(), wanted);
    // The type tells the outcomes apart: a string is the message of a failed question, anything
    // else holds the answers.
    const problems = await ask().catch((error: Error) => (console.error(error), error.message));
    // It belongs to none of them, so the backend still looks at each when they are stored
    if (typeof problems === 'string') return new Map([['', `Nobody knows whether there is room. ${problems}`]]);
    return new Map(
      lines.flatMap(({ id, bookable, bookableItem, startTime }, place) => {
        // Without a start time this stays empty and is dropped from the text, which then names
        // just the two things booked.
        const when = startTime && this.time(startTime, bookable.availableAt);
        const what = [bookable.name, bookableItem.name, when].filter(Boolean).join(', ');
        return problems[place] ? [[id, `${what}: ${problems[place]}`]] : [];
      }),
    );
  }

  /** Memberships that the customer has by now, or that are in this transaction twice. The backend refuses those of which nobody was asked. */
  private async heldAlready(): Promise<string[]> {
    const lines = this.pos.subscribableCart();
    const find = async () => {
      const uid = await this.findCustomer();
      if (!uid) return [];
      return this.database.collection<SubscriptionRecord>('subscriptions').where('uid', '==', uid).where('status', '==', 'active').get();
    };
    // A failed lookup counts as nothing held, and the sale goes on. Only a membership twice in the
    // transaction is noticed then.
    const stored = await find().catch((error: unknown) => (console.error(error), []));
    // A membership is stored under the id of its line. One with such an id is therefore this very
    // line from an earlier attempt, not another one.
    const held = stored.filter(({ id }) => !lines.some((line) => line.id === id));
    return lines.flatMap(({ subscribable }, place) => {
      const { id, title } = subscribable;
      const own = held.find(({ subscribableId }) => subscribableId === id);
      // Keeps the sentences apart for lines of the same membership. If they hold it already, the
      // first line says so and a second one adds nothing; if they don't, the first is silent and
      // the second is reported as being there twice.
      const isFirst = !lines.slice(0, place).some((line) => line.subscribable.id === id);
      if (!own) return isFirst ? [] : [`"${title}" is in this transaction twice.`];
      const price = priceOf(own);
      return isFirst ? [`They have "${title}" already, for ${this.money(price.amount, price)} each ${price.interval}.`] : [];
    });
  }

  /**
   * The order matters: the memberships need the uid and the card that the first steps may create.
   * A step that throws leaves the ones after it undone, while what lands in `failed` is told at
   * the end and holds up nothing.
   */
  private async run({ anyway, twice }: { anyway: ReadonlySet<string>; twice: boolean }, say: Say): Promise<void> {
    const { pos, customer } = this;
    if (pos.addDesignation() && pos.emailNameSearch()?.trim()) {
      say('Adding user');
      await customer.addUser().catch(stopping('Failed to add user.'));
    }
    const failed = await customer.writeDown(say);
    if (pos.addsCard()) {
      say('Adding card');
      // A card that has to pay for this transaction ends it when refused. One that is merely put
      // on account, or with nothing to pay, is just noted as failed.
      const isNeeded = pos.newCardPays() && pos.hasToBePaid();
      const goOn = (error: Error) => {
        console.error(error);
        failed.push(`Card: ${error.message}`);
      };
      await customer.addCard().catch(isNeeded ? refused('Could not add card.') : goOn);
    }
    await this.sale.sell(anyway, say);
    await this.subscribe(twice, say);
    failed.push(...(await this.submitForms(say)));
    // Thrown last, when the sale and the memberships have gone through. `submit` then doesn't
    // empty the transaction, so what failed can be tried again.
    if (failed.length) throw new Stop(failed.join('\n'), { header: 'Not saved', subHeader: 'Press the button again. All else is done.' });
  }

  private async subscribe(twice: boolean, say: Say): Promise<void> {
    const lines = this.pos.subscribableCart();
    if (!lines.length) return;
    // Read only now, after `run` has had the chance to add a card.
    const card = this.pos.paymentSource();
    if (!card || !this.pos.returnUserProperty('uid')) throw new Stop(needsCard);
    say(`Adding subscription${plural(lines)}`);
    // One after the other, each taken out as soon as it is stored. If the second of three fails,
    // the second and third are left, and the first isn't charged again.
    for (const line of lines) {
      await this.submitSubscribe(line, card.id, twice).catch((error: Error) =>
        stopping(error.message, { header: 'Transaction failed' })(error),
      );
      this.pos.subscribableCart.update((left) => left.filter(({ id }) => id !== line.id));
    }
  }

  private async submitSubscribe({ id, subscribable, plan }: SubscriptionLine, cardId: string, anyway: boolean): Promise<void> {
    const { uid, stripeCustomerId: customerId, ...person } = this.pos.customer();
    // The plan that was chosen goes before the membership's own.
    const planId = plan?.stripePlanId ?? subscribable.stripePlanId;
    const what = { subscribableId: subscribable.id, recordId: id, anyway };
    // Charging comes before storing. The line's id goes along as `recordId` and is also the id of
    // the record below, so both sides name the same membership.
    const subscriptionId = await this.payments.subscribeHere(uid!, cardId, planId, what);
    // No id means that there is no subscription to record. Throwing here keeps the line in the
    // transaction.
    if (!subscriptionId) throw new Error('Their bank was not answered, so nothing was charged.');
    const batch = this.database.batch();
    const record = newSubscription({ uid: uid!, ...person }, subscribable, {
      id,
      subscriptionId,
      customerId,
      planId,
      shippingAddress: this.pos.selectedShippingAddress(),
      location: subscribable.availableAt || this.pos.begunAt(),
    });
    setCopies(batch, 'subscriptions', anyway ? record : { ...record, onlyIfNew: true });
    await batch.commit();
  }

  /** One that can't be stored holds up no other. Tells what went wrong. */
  private async submitForms(say: Say): Promise<string[]> {
    const lines = this.pos.formCart();
    const failed: string[] = [];
    if (lines.length) say(`Submitting form${plural(lines)}`);
    // Goes through the list as it was at the start, so taking out stored lines on the way skips
    // none. A failed one stays for the next press.
    for (const line of lines) {
      try {
        await this.submitForm(line);
        this.pos.formCart.update((left) => left.filter(({ id }) => id !== line.id));
      } catch (error) {
        console.error(error);
        failed.push(`${line.form.name ?? 'Form'}: ${(error as Error).message}`);
      }
    }
    return failed;
  }

  private async submitForm({ id, form }: FormLine): Promise<void> {
    const { uid, email, photo, ...person } = this.pos.customer();
    const batch = this.database.batch();
    // The same moment serves the uploads and the record.
    const time = new Date();
    // a guest has no folder
    const owner = { id, uid: uid ?? this.auth.uid()!, name: form.name, time };
    // The uploads are given the same batch as the record, which is committed once at the end.
    const uploaded = await withUploads(this.files, sentFields(form.items), owner, batch);
    // places stay as staff entered them
    const items = uploaded.map((field) => (field.type === 'location' ? field : { ...field, value: storedAnswer(field) }));
    setCopies(batch, 'formSubmissions', {
      ...newSubmission(),
      id,
      uid,
      email,
      name: toldName(person) || null,
      profileImage: photo,
      mode: posMode,
      form: { ...form, items },
      formId: form.id,
      formGroupId: form.collection,
      location: this.pos.begunAt(),
      submissionTime: time,
      submitted: true,
    });
    await batch.commit();
    // Comes after the commit, so a form that wasn't stored earns nothing. It isn't waited for, and
    // guests without an account are passed over.
    if (uid) void this.rewards.earnFor('forms', id, uid);
  }
}
