/*
 * Shows the wizard's steps one at a time and takes each with the same button. `currentMainSlide`
 * is the state from which the step, its component and the button's text follow. A press runs
 * `handleNext`: it lets the step's component store what was entered, marks the step as done and
 * slides to the next one. Steps that have been opened stay in the page, hidden, so their entries
 * survive going back and forth. While the page is on screen it also keeps the menu beside it away,
 * and on leaving it restores the saved setting.
 */
import { Component, computed, effect, inject, signal, untracked, viewChildren } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { type WizardStep, wizardSteps } from '#domain/wizard';
import { AuthService } from '../core/auth.service';
import { StaffDisplayService } from '../core/staff-display.service';
import { ThemeService } from '../core/theme.service';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { environment } from '../environment';
import { DATABASE } from '../platform/hosts';
import { ColorsStepComponent } from './colors-step.component';
import { finishing } from './finish';
import { HoursStepComponent } from './hours-step.component';
import { LocationStepComponent } from './location-step.component';
import { LogoStepComponent } from './logo-step.component';
import { PaymentStepComponent } from './payment-step.component';
import type { StepBody } from './step';
import { TemplateStepComponent } from './template-step.component';

/** Leads whoever opens a business from nothing to a running app. One button takes each step. */
@Component({
  selector: 'app-wizard',
  imports: [
    ColorsStepComponent,
    HoursStepComponent,
    IonButton,
    IonFooter,
    IonIcon,
    IonProgressBar,
    IonSpinner,
    ListRowComponent,
    LocationStepComponent,
    LogoStepComponent,
    PaymentStepComponent,
    StaffPageComponent,
    TemplateStepComponent,
  ],
  template: `
    <app-staff-page
      backTo="/controls"
      [heading]="step().heading"
      [badge]="currentMainSlide() + 1 + ' of ' + steps.length"
      [inside]="back()"
    >
      <ion-progress-bar top color="dark" aria-label="Done" [value]="returnProgress()" />
      <div class="columns" [class.welcome]="step().id === 'wel'">
        <nav class="list" aria-label="Steps">
          @for (one of steps; track one.id; let place = $index) {
            <app-list-row
              opens
              [detail]="false"
              [class.chosen]="one === step()"
              [icon]="one.icon"
              [heading]="one.name"
              (press)="slideTo(place)"
            >
              @if (returnIsComplete(one.completion)) {
                <ion-icon slot="end" color="success" name="checkmark-circle" aria-label="Done" />
              }
            </app-list-row>
          }
        </nav>
        <div>
          @if (step().id !== 'wel') {
            <p class="muted" role="status">{{ step().description }}</p>
          }
          @for (id of opened(); track id) {
            <div [hidden]="id !== step().id">
              @switch (id) {
                @case ('wel') {
                  <p>This wizard will help you get your app up and running in less than 5 minutes. Press "Start" to begin.</p>
                  <p class="muted">{{ step().description }}</p>
                  <p class="muted">
                    Mails, payments and the sign-in call your business “{{ appName }}”. Whoever runs the server changes that with the
                    setting <code>APP_NAME</code>.
                  </p>
                  @if (auth.userWasAutosignedIn()) {
                    <p>Ps. You were automatically signed in to a staff account set up for "{{ auth.userObject()?.email }}".</p>
                  }
                }
                @case ('them') {
                  <app-colors-step #body />
                }
                @case ('log') {
                  <app-logo-step #body />
                }
                @case ('loc') {
                  <app-location-step #body />
                }
                @case ('hour') {
                  <app-hours-step #body />
                }
                @case ('stripe') {
                  <app-payment-step #body />
                }
                @case ('pack') {
                  <app-template-step #body />
                }
                @case ('fin') {
                  <p>Well done. You have completed the setup wizard. Press finish to continue learning and setting up your app.</p>
                }
              }
            </div>
          }
        </div>
      </div>
      <ion-footer>
        <div class="foot columns">
          <ion-button expand="block" [fill]="returnCta() === 'Skip' ? 'outline' : 'solid'" [disabled]="working()" (click)="handleNext()">
            @if (working()) {
              <ion-spinner slot="start" aria-hidden="true" />
            } @else {
              <ion-icon slot="start" [name]="returnCta() === 'Skip' ? 'arrow-redo' : 'checkmark-circle'" aria-hidden="true" />
            }
            {{ returnCta() }}
          </ion-button>
        </div>
      </ion-footer>
    </app-staff-page>
  `,
  styles: `
    p {
      margin: 0 0 var(--space-12);
      line-height: 1.5;
    }
    .columns {
      display: grid;
    }
    .columns > * {
      min-width: 0;
    }
    nav {
      order: 1;
    }
    @media (max-width: 1000px) {
      .columns:not(.welcome) nav {
        display: none;
      }
    }
    @media (min-width: 1001px) {
      .columns {
        grid-template-columns: 200px minmax(0, 1fr);
        column-gap: var(--space-32);
        align-items: start;
      }
      nav {
        order: 0;
      }
      .foot ion-button {
        grid-column: 2;
      }
    }
    ion-spinner {
      width: 20px;
      height: 20px;
      margin-inline-end: var(--space-8);
    }
  `,
})
export class WizardPage {
  private readonly database = inject(DATABASE);
  private readonly display = inject(StaffDisplayService);
  private readonly finish = finishing();
  private readonly theme = inject(ThemeService);
  protected readonly auth = inject(AuthService);
  protected readonly steps = wizardSteps;
  protected readonly appName = environment.appName;

  protected readonly currentMainSlide = signal(0);
  /**
   * The assertion holds only for places within `wizardSteps`. Nothing checks this, so callers of
   * `slideTo` have to pass an index that exists.
   */
  protected readonly step = computed<WizardStep>(() => wizardSteps[this.currentMainSlide()]!);
  /** What somebody has entered in a step is there when they come back to it. */
  protected readonly opened = signal<readonly WizardStep['id'][]>(['wel']);
  /**
   * Finds the components marked `#body` in the template. A new step component needs that mark, or
   * its `take` and `leave` are never called.
   */
  private readonly bodies = viewChildren<StepBody>('body');
  /**
   * Searched by id, because the components stand in the order in which they were first opened, not
   * in the order of the steps. It is undefined for "wel" and "fin", which have no component.
   */
  private readonly body = computed(() => this.bodies().find(({ id }) => id === this.step().id));
  /**
   * Null on the first step, where no step comes before. From then on it goes back one step, not
   * out of the wizard.
   */
  protected readonly back = computed(() =>
    this.currentMainSlide() ? { icon: 'chevron-back', label: 'Back', press: () => this.slideTo(this.currentMainSlide() - 1) } : null,
  );

  /**
   * This text also steers `handleNext`, which stores nothing when it is "Skip". That is the answer
   * too while a step's component isn't there yet, so a press in that moment can't store anything.
   */
  protected readonly returnCta = computed(() => {
    if (this.step().id === 'wel') return 'Start';
    return this.step().id === 'fin' ? 'Finish' : (this.body()?.cta() ?? 'Skip');
  });
  protected readonly working = signal(false);

  /**
   * Only a real `true` counts. While the display isn't loaded, or has no such flag, the step shows
   * as open.
   */
  protected readonly returnIsComplete = (flag: string) => this.display.staffDisplay()?.[flag] === true;
  /**
   * Counts flags, not the place reached: with 2 of 8 steps done the bar stands at 0.25, whichever
   * step is open.
   */
  protected readonly returnProgress = computed(
    () => wizardSteps.filter(({ completion }) => this.returnIsComplete(completion)).length / wizardSteps.length,
  );

  /**
   * Limits the effect to the time in which this page is visible. Without it, the effect would go
   * on hiding the menu for other pages as long as this page is kept alive.
   */
  private readonly onScreen = signal(false);

  constructor() {
    // Each change of the theme puts the menu back beside the page
    effect(() => {
      // Both signals are read here, so the effect runs on entering and again whenever something
      // sets `splitDisabled` back to false. Its own write makes the condition false, which ends
      // the round.
      if (this.onScreen() && !this.theme.splitDisabled()) untracked(() => this.theme.splitDisabled.set(true));
    });
  }

  ionViewWillEnter() {
    this.onScreen.set(true);
  }

  ionViewWillLeave() {
    // Has to be false before the effect runs again, or that would undo the value restored in the
    // next statement.
    this.onScreen.set(false);
    // Goes back to the saved setting, not to what was in force on entering. A missing setting
    // counts as false.
    this.theme.splitDisabled.set(!!this.theme.savedDefaults().booleansplitdisabled);
    // Tells each step that has been opened, not just the visible one, since hidden ones may hold
    // entries that weren't stored too.
    for (const body of this.bodies()) body.leave?.();
  }

  protected slideTo(place: number) {
    this.currentMainSlide.set(place);
    // Read after the place is set, so this is already the new step. Its id is added once at most;
    // it is what makes the template create the step's component, and it is never taken out again.
    const { id } = this.step();
    this.opened.update((ids) => (ids.includes(id) ? ids : [...ids, id]));
  }

  protected async handleNext() {
    // Kept from before the waiting, because the list of steps can still be pressed while a step is
    // being stored. The tick then goes to the step that was taken, not to the one on screen.
    const [step, place] = [this.step(), this.currentMainSlide()];
    // Disables the button, so that a second press can't store the same step twice at once.
    this.working.set(true);
    try {
      // With "Skip" nothing is stored, yet the step is marked as done all the same. When `take`
      // answers false there is neither a tick nor a move.
      if (this.returnCta() !== 'Skip' && !(await this.take(step))) return;
      this.complete(step);
      // Moves on only if the person is still where they pressed the button; somebody who has gone
      // elsewhere meanwhile isn't pulled away. After "fin" it stays put.
      if (step.id !== 'fin' && place === this.currentMainSlide()) this.slideTo(place + 1);
    } finally {
      // Also reached by the early return and by an error, so the button can be used again in each
      // case.
      this.working.set(false);
    }
  }

  private async take({ id }: WizardStep): Promise<boolean> {
    if (id === 'fin') return this.finish(this.display.activeLocationStaffDisplay());
    // A step without a component has nothing to store and counts as taken. That is how "Start"
    // gets past "wel".
    return this.body()?.take() ?? true;
  }

  /** Nobody waits for a tick. */
  private complete({ completion }: WizardStep) {
    const location = this.display.activeLocationStaffDisplay();
    // Without an active location there is no document to write to, so the step gets no tick, but
    // the wizard still moves on.
    if (!location) return;
    // Not awaited: a failure is only logged, and the step just stays unticked.
    this.database
      .doc(`staffDisplay/${location}`)
      .update({ [completion]: true })
      .catch((error: unknown) => console.error(error));
  }
}
