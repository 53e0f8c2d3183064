/*
 * Picks one of three notices from a single visibility rule: wrong location first, then not signed
 * in, then everything else. The first two ask isVisible again with one obstacle taken away, to
 * learn whether that is what stands between this person and the content. In each notice staff's
 * restrictedMessage goes before the standard line.
 */
import { Component, computed, inject, input } from '@angular/core';
import { type VisibilityRule, isVisible } from '#domain/visibility';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { linkOpener } from '../../core/open-link';
import { EmptyComponent } from '../empty.component';

/**
 * Gives "A", "A or B" or "A, B, or C", and an empty string for an empty list, which the template
 * takes as no place to name.
 */
const inWords = new Intl.ListFormat('en', { type: 'disjunction' });

/**
 * Stands in place of what this person may not see, with what staff say there. Guests whom it could be for can sign in, and come back.
 * Where it is only at another location, people read at which, and can change to it.
 */
@Component({
  selector: 'app-not-shown',
  imports: [EmptyComponent],
  template: `
    @if (places(); as places) {
      <app-empty
        icon="location-outline"
        [heading]="'Only at ' + places"
        [line]="rule().restrictedMessage || 'Your location is ' + own() + '.'"
        [button]="auth.signedIn() ? 'Change location' : 'Sign in'"
        (press)="auth.signedIn() ? open('/location') : auth.toSignIn()"
      />
    } @else if (isForMembers()) {
      <app-empty
        icon="person-circle-outline"
        heading="For members"
        [line]="rule().restrictedMessage || 'Sign in to see it.'"
        button="Sign in"
        (press)="auth.toSignIn()"
      />
    } @else {
      <app-empty
        icon="lock-closed-outline"
        heading="This isn’t open to you"
        [line]="rule().restrictedMessage || whatToDo()"
        [button]="rule().restrictedRoute ? 'Continue' : undefined"
        (press)="open(rule().restrictedRoute!)"
      />
    }
  `,
})
export class NotShownComponent {
  protected readonly auth = inject(AuthService);
  private readonly locations = inject(LocationService);
  protected readonly open = linkOpener();

  readonly rule = input.required<VisibilityRule>();

  /**
   * Only platforms and sign-in states are tested, with the viewer taken as signed in. The rule's
   * other conditions are left out, so a guest may sign in and still not be let in.
   */
  protected readonly isForMembers = computed(() => {
    const { platforms, authStates } = this.rule();
    return !this.auth.signedIn() && isVisible({ platforms, authStates }, { ...this.auth.viewer(), signedIn: true });
  });
  protected readonly whatToDo = computed(() =>
    this.auth.entersControls() ? 'You can change whom it is for where you edit it.' : 'If you think that it should be, please ask staff.',
  );
  protected readonly own = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid())?.name);
  protected readonly places = computed(() => {
    const rule = this.rule();
    // With the location condition lifted the rule must pass, else changing location wouldn't help
    // and the later notices apply.
    if (!isVisible({ ...rule, availableAt: null }, this.auth.viewer())) return '';
    // Names follow the order of the locations list, and ids without a location there drop out.
    return inWords.format(this.locations.locations().flatMap(({ id, name }) => (rule.availableAt?.includes(id) ? name : [])));
  });
}
