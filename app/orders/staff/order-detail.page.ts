/*
 * Follows a single live order and turns it into what staff may do with it next. The stored copy
 * passes through the refunds service into the order signal, and the computed values and actions
 * below read that signal, so a change to the record reaches them together. Actions hand their
 * writes to updateCopies or to the status flow and let the feedback service report on the direct
 * ones. Which steps exist, and so whether archiving is offered, comes from the flow for 'orders'.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { optionsText } from '#domain/cart';
import { DocumentError } from '#domain/documents';
import { isByCard, paidNow } from '#domain/payments';
import { hasLeft, mayBeHere, mayBeMistaken, owes, paymentIn } from '#domain/refunds';
import { nameOf } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { paymentMistake } from '../../checkout/payment-mistake';
import { paymentQuestion } from '../../checkout/payment-question';
import { RefundsService } from '../../checkout/refunds.service';
import { dateWriter } from '../../core/dates';
import { moneyWriter } from '../../core/money';
import { updateCopies } from '../../core/update-copies';
import { copyOfPage } from '../../core/live-copy';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import type { Help } from '../../kit/editor-help.modal';
import { BadgesComponent } from '../../kit/badges.component';
import { EmptyComponent } from '../../kit/empty.component';
import { HistoryTab } from '../../kit/history-tab.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { statusFlow } from '../../statuses/status-flow';
import { FactsComponent } from '../../kit/facts.component';
import { OrderShippingModal } from './order-shipping.modal';

/**
 * No paragraphs of its own, just the same lessons key that the orders manager uses.
 */
const help: Help = { paragraphs: [], lessons: 'products' };

/** One order, as staff work through it: paid, packed, sent, given back, and put away. */
@Component({
  selector: 'order-detail',
  imports: [
    BadgesComponent,
    EmptyComponent,
    FactsComponent,
    HistoryTab,
    IonButton,
    IonFooter,
    IonIcon,
    IonList,
    IonToolbar,
    ListRowComponent,
    StaffPageComponent,
  ],
  templateUrl: './order-detail.page.html',
  styles: `
    .note {
      white-space: pre-line;
    }
  `,
})
export class OrderDetail {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  protected readonly nameOf = nameOf;
  protected readonly asTitle = asTitle;
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly refunds = inject(RefundsService);
  private readonly askPayment = paymentQuestion();
  protected readonly takePaymentBack = paymentMistake();
  protected readonly flow = statusFlow('orders');
  protected readonly router = inject(Router);
  protected readonly help = help;
  protected readonly optionsText = optionsText;

  protected readonly stored = copyOfPage('orders');
  /**
   * The rest of the class reads this signal rather than stored, so whatever follow contributes is
   * already included.
   */
  protected readonly order = this.refunds.follow('orders', this.stored);
  /**
   * The exclamation mark checks nothing at run time. Computed signals are lazy, so this and its
   * neighbours must first be read once the order is there.
   */
  protected readonly owes = computed(() => owes(this.order()!));
  /**
   * Tests the order itself, unlike its neighbours, so it can be read before the record has arrived
   * and is then simply falsy.
   */
  protected readonly returnNextOrderStatus = computed(() => this.order() && this.flow.next(this.order()!));
  /** Whether staff have to say if it was handed out. */
  private readonly mayBeHere = computed(() => mayBeHere(this.order()!, this.flow.steps()));
  /** What somebody has paid for is handed out or refunded first. */
  protected readonly canArchive = computed(() => {
    // Without loaded steps nobody can tell how far the order has come, so archiving stays closed.
    // An order refunded by 500 may go at any step; one with refundedAmount 0 and a next status
    // needs hasLeft or mayBeHere to be true.
    const [order, steps] = [this.order()!, this.flow.steps()];
    if (order.archived || !steps) return false;
    return order.refundedAmount > 0 || !this.returnNextOrderStatus() || hasLeft(order, steps) || this.mayBeHere();
  });
  protected readonly byCard = computed(() => isByCard(this.order()!.paymentType, this.order()!));
  protected readonly mayBeMistaken = computed(() => mayBeMistaken('orders', this.order()!));
  /** In cents. */
  protected readonly left = computed(() => paymentIn('orders', this.order()!).left);

  protected displayInvoice() {
    return this.overlays.openNamed('invoice', { type: 'order', order: this.order() });
  }

  protected async selectPaymentMethod() {
    const method = await this.askPayment('Payment');
    // Anything but a string means no method was picked, and nothing is written.
    if (typeof method === 'string') await this.markInstorePayment(method);
  }

  private markInstorePayment(paymentType: string) {
    // The changes come from a function so that paid is tested on the record it is handed, not on
    // the one on screen. Throwing there means no changes are returned, which keeps a second
    // payment from being recorded over the first.
    const pay = updateCopies(this.database, 'orders', this.order()!, ({ paid }) => {
      if (paid) throw new DocumentError('denied', 'This order has been paid meanwhile.');
      return { paymentType, ...paidNow(paymentType) };
    });
    return this.feedback.saved(pay);
  }

  protected async displayShipping() {
    const { role } = await this.overlays.openModal(OrderShippingModal, { order: this.order()! });
    // The modal writes nothing itself: its role decides, and closing it any other way leaves
    // shipped as it was.
    if (role === 'save') await this.feedback.saved(updateCopies(this.database, 'orders', this.order()!, { shipped: true }));
  }

  protected promptRefundAmount() {
    return this.refunds.ask('orders', this.order()!);
  }

  protected advanceOrderStatus(next: string) {
    return this.flow.move(this.order()!, next);
  }

  protected async archiveOrder() {
    // Held in a constant so that the order asked about is the one archived, even if the signal
    // changes while the question is open.
    const order = this.order()!;
    // An empty object is truthy, so an order that needs no question goes straight on, while null
    // from the question stops here. The alert waits for archive to return something truthy.
    const answer = this.mayBeHere() ? await this.askWhetherHandedOut() : {};
    if (answer && (await this.flow.archive(order, answer))) await this.feedback.presentAlert('Archived', null, 'Successfully archived');
  }
  /** Null where they think better of it. */
  private async askWhetherHandedOut() {
    const { role } = await this.overlays.ask({
      header: 'Was it handed out?',
      message: 'If not, the order is cancelled: the goods are for sale again, what was paid in points goes back, and the buyer is told.',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'No', role: 'no' },
        { text: 'Yes', role: 'yes' },
      ],
    });
    // Dismissing the question without a button counts as Cancel, since just 'yes' and 'no' yield
    // an answer: 'no' gives { handedOut: false }, which is still truthy and archives.
    return role === 'yes' || role === 'no' ? { handedOut: role === 'yes' } : null;
  }
}
