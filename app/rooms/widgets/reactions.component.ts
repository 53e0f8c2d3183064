/*
 * Draws one chip for each reaction with its count and emoji, and tells the parent the id of the
 * one pressed. It changes no counts itself: new numbers show once the parent passes a new list.
 */
import { Component, input, output } from '@angular/core';
import { IonChip } from '@ionic/angular/ion-chip';
import { PressedDirective } from '../../kit/pressed.directive';

/**
 * The chips are tracked by id, so no two reactions in a list may share one.
 */
interface Reaction {
  id: string;
  /**
   * Read out in place of the emoji when there is one: a name of "Like" with a count of 3 gives the
   * label "Like, 3".
   */
  name: string | null;
  emoji: string | null;
  count: number;
  own: boolean;
}

/** How often each reaction was given. One's own stand out. */
@Component({
  selector: 'app-reactions',
  imports: [IonChip, PressedDirective],
  template: `
    @for (reaction of reactions(); track reaction.id) {
      <ion-chip
        [appPressed]="reaction.own"
        [attr.aria-label]="(reaction.name || reaction.emoji) + ', ' + reaction.count"
        (click)="press.emit(reaction.id)"
        >{{ reaction.count }} {{ reaction.emoji }}</ion-chip
      >
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      max-width: 100%;
      gap: var(--space-4);
    }
    ion-chip {
      margin: 0;
    }
  `,
})
export class ReactionsComponent {
  readonly reactions = input.required<readonly Reaction[]>();
  readonly press = output<string>();
}
