/*
 * Shows the app's name from the environment under a badge with its first letter, followed by a
 * fixed greeting.
 */
import { Component } from '@angular/core';
import { environment } from '../../environment';

/** Greets whoever stands at the door of a business that shows no logo there. */
@Component({
  selector: 'app-sign-welcome',
  template: `
    <span class="letter" aria-hidden="true">{{ name.charAt(0) }}</span>
    <h1>{{ name }}</h1>
    <p>Good to see you. Come on in.</p>
  `,
  styles: `
    :host {
      display: block;
      text-align: center;
    }
    .letter {
      display: grid;
      place-items: center;
      width: 76px;
      height: 76px;
      margin: 0 auto var(--space-16);
      border-radius: 26px;
      background: var(--feature);
      color: var(--on-feature);
      font-size: var(--text-32);
      font-weight: 700;
      text-transform: uppercase;
    }
    h1 {
      margin: 0;
      font-size: clamp(2rem, 8vw, 3rem);
      font-weight: 800;
      letter-spacing: -0.02em;
      overflow-wrap: anywhere;
    }
    p {
      margin: var(--space-8) 0 0;
      font-size: var(--text-16);
      opacity: 0.8;
    }
  `,
})
export class SignWelcomeComponent {
  /**
   * A plain string, read once, as the environment isn't a signal. For 'bakery' the badge shows B,
   * made a capital by the styles, while the heading keeps 'bakery'. The badge is hidden from
   * screen readers because the heading already says the name.
   */
  protected readonly name = environment.appName;
}
