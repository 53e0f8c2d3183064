/*
 * Lists the matters that wait for staff and lets them deal with each one. A live query feeds the
 * rows, and without any matters the template draws nothing, not even the note about the time zone.
 * A press goes to open, which either follows the matter's route at once or offers its answers in a
 * sheet. A chosen answer is confirmed if it asks for that and then goes to the backend by the ids
 * of matter and answer.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonList } from '@ionic/angular/ion-list';
import { deviceZone, homeZone } from '#domain/home-zone';
import { type Matter, type MatterAnswer, mattersPath } from '#domain/matters';
import { haveSameClocks } from '#domain/time-zones';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ListRowComponent } from '../../kit/list-row.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** What waits for staff to mend or decide it. */
@Component({
  selector: 'app-matters',
  imports: [IonList, ListRowComponent],
  template: `
    @if (matters().length) {
      <ion-list aria-label="What needs you">
        @for (matter of matters(); track matter.id) {
          <app-list-row
            icon="alert-circle"
            [opens]="!!matter.route || matter.answers.length > 0"
            [heading]="matter.heading"
            [line]="matter.line"
            (press)="open(matter)"
          />
        }
      </ion-list>
      @if (zone(); as zone) {
        <p class="muted">Times are shown in {{ zone }}.</p>
      }
    }
  `,
})
export class MattersComponent {
  private readonly auth = inject(AuthService);
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  /**
   * For people who don't enter the controls the function gives null instead of a query, and the
   * list starts out empty. Since it reads a signal-like check on each run, the query belongs in
   * here and not in a constructor.
   */
  protected readonly matters = live(
    () => (this.auth.entersControls() ? this.database.collection<Matter>(mattersPath).orderBy('since') : null),
    [],
  );

  /** What the backend has written is on the business's clocks. */
  protected readonly zone = computed(() => (haveSameClocks(homeZone(), deviceZone(), new Date()) ? null : homeZone()));

  protected async open({ id, heading, line, route, answers }: Matter) {
    const look = () => void this.router.navigateByUrl(route!);
    // Without answers there is nothing to choose, so the route is followed directly. The template
    // sets opens only for a matter with a route or at least one answer, which is what the
    // assertion in look rests on.
    if (!answers.length) return look();
    await this.overlays.choose(
      heading,
      [
        ...(route ? [{ text: 'Open', icon: 'open', handler: look }] : []),
        ...answers.map((answer) => ({ text: answer.label, icon: 'checkmark', handler: () => void this.answer(id, answer) })),
        { text: 'Cancel', icon: 'close', role: 'cancel' },
      ],
      line,
    );
  }

  private async answer(id: string, { id: answer, label, sure }: MatterAnswer) {
    // The text in sure is both the switch and the question: an answer without it is sent straight
    // away, and a refused confirmation sends nothing.
    if (sure && !(await this.overlays.confirm(label, sure, label))) return;
    // The list isn't touched here. A row goes when the live query no longer returns its matter.
    await this.feedback.saved(this.overlays.busy(() => this.cloud.answerMatter(id, answer)));
  }
}
