/*
 * Offers chips that complete an address in two steps, first the domain and then its ending. A
 * press only emits the longer text; the chips change once the parent hands it back as `email`.
 */
import { Component, computed, input, output } from '@angular/core';
import { IonChip } from '@ionic/angular/ion-chip';

const reccomendedEmailDomains = ['gmail', 'outlook', 'hotmail', 'yahoo', 'icloud'];
const reccomendedEmailTypes = ['com', 'com.au', 'co', 'org', 'edu.au', 'club'];

/** How an address that somebody is typing may go on. */
@Component({
  selector: 'app-email-endings',
  imports: [IonChip],
  template: `
    @for (text of suggestions(); track text) {
      <!-- The keyboard stays -->
      <ion-chip color="dark" role="button" (mousedown)="$event.preventDefault()" (click)="complete(text)">{{ text }}</ion-chip>
    }
  `,
  styles: `
    :host {
      display: flex;
      overflow-x: auto;
    }
    ion-chip {
      flex: none;
      min-height: 44px;
    }
    ion-chip:first-child {
      margin-inline-start: auto;
    }
  `,
})
export class EmailEndingsComponent {
  readonly email = input.required<string>();
  /** The address so far. It is whole unless a dot ends it. */
  readonly completed = output<string>();

  /**
   * `anna@` brings up the domains and `anna@gmail.` the endings. `anna.` has no at sign yet and
   * gets nothing.
   */
  protected readonly suggestions = computed(() => {
    const email = this.email();
    if (email.endsWith('@')) return reccomendedEmailDomains;
    return email.includes('@') && email.endsWith('.') ? reccomendedEmailTypes : [];
  });

  protected complete(text: string) {
    this.completed.emit(this.email() + text + (this.email().endsWith('@') ? '.' : ''));
  }
}
