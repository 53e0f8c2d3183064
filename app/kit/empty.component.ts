import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSpinner } from '@ionic/angular/ion-spinner';

/** What a `live()` query says of itself, and whatever else can be waited for. */
export interface Waiting {
  loading(): boolean;
  error?(): Failure;
}

type Failure = { message: string; code?: string } | null | undefined;

/**
 * Placeholder for an empty list, for loading, and for errors.
 *
 *     <app-empty [of]="bookings" icon="calendar-outline" heading="No bookings yet" line="Your classes will stand here."
 *       button="Book a class" (press)="toClasses()" />
 */
@Component({
  selector: 'app-empty',
  imports: [IonButton, IonIcon, IonSpinner],
  template: `
    @if (loading() || of()?.loading()) {
      <ion-spinner aria-label="Loading" />
    } @else {
      @if (problem(); as problem) {
        <ion-icon name="cloud-offline-outline" aria-hidden="true" />
        <h2>This can't be shown</h2>
        <p role="alert">{{ problem.code === 'denied' ? forOthers : problem.message }}</p>
      } @else {
        <ion-icon [name]="icon()" aria-hidden="true" />
        <h2>{{ heading() }}</h2>
        @if (line()) {
          <p>{{ line() }}</p>
        }
      }
      @if (button()) {
        <ion-button [fill]="problem() ? 'outline' : 'solid'" (click)="press.emit()">{{ button() }}</ion-button>
      }
    }
  `,
  styles: `
    /* It begins at the same height, however much there is to say */
    :host {
      display: flex;
      flex-direction: column;
      align-items: center;
      min-height: 240px;
      padding: 48px var(--space-24) var(--space-32);
      text-align: center;
      text-wrap: balance;
    }
    ion-icon {
      font-size: 48px;
      color: var(--ink-primary);
    }
    h2 {
      margin: var(--space-12) 0 0;
      font-size: var(--text-20);
      font-weight: 700;
    }
    p {
      max-width: 24rem;
      margin: var(--space-4) 0 0;
      color: var(--muted);
      overflow-wrap: anywhere;
    }
    ion-button {
      margin-top: var(--space-16);
    }
    /* What is there at once needs no spinner */
    ion-spinner {
      animation: appear 0.2s 0.3s both;
    }
    @keyframes appear {
      from {
        opacity: 0;
      }
    }
  `,
})
export class EmptyComponent {
  /** What is waited for: it says by itself whether it is loading, and why it failed. */
  readonly of = input<Waiting>();
  readonly loading = input(false, { transform: booleanAttribute });
  readonly failure = input<Failure>();
  readonly icon = input('file-tray-outline');
  readonly heading = input('None');
  readonly line = input<string>();
  /** Without a text there is no button. */
  readonly button = input<string>();
  readonly press = output();

  /** The backend's own words name the record, which tells people nothing. */
  protected readonly forOthers = 'It is only for some people. You may have to sign in with another account.';
  protected readonly problem = computed(() => this.failure() ?? this.of()?.error?.());
}
