/*
 * Lists the automations, or only those with the marker from the address, and tells the shared
 * ordered page how to word, copy and merge them. That page calls the functions in kind, which read
 * the rules at that moment and not when the page was built.
 */
import { Component, inject, input } from '@angular/core';
import { type AutoprocessorRecord, autoprocessorsPath, followerInPlaceOf, triggers } from '#domain/automations';
import { withElementIds } from '#domain/element-ids';
import { live } from '../core/live';
import { type OrderedKind, OrderedPageComponent } from '../kit/ordered-page.component';
import { DATABASE } from '../platform/hosts';
import { automationHelp, automationsRoute } from './help';

/** What happens by itself for members. With a marker in the address, only the rules that one feature keeps. */
@Component({
  selector: 'autoprocess-manager',
  imports: [OrderedPageComponent],
  template: `<app-ordered-page [kind]="kind" [marker]="marker() ?? null" />`,
})
export class AutoprocessManager {
  private readonly database = inject(DATABASE);
  readonly marker = input<string>();
  /** Others may follow than those with the marker. */
  private readonly rules = live(() => this.database.collection<AutoprocessorRecord>(autoprocessorsPath), []);
  protected readonly kind: OrderedKind = {
    heading: 'Automations',
    what: 'automation',
    icon: 'funnel-outline',
    help: automationHelp,
    collection: autoprocessorsPath,
    route: automationsRoute,
    backTo: '/controls',
    copied: true,
    // Returns only the fields that are to differ. When the rule does not move, its triggers are
    // emptied. Without a target that is all; with one, the follower is worked out anew and the
    // steps are passed through withElementIds.
    keeps: (rule, target, moves, from) => {
      // With two of them everybody would get it twice from now on
      const triggers = moves ? {} : { triggerTypes: [] };
      // The local triggers hides the imported list of that name within this function; line() below
      // uses the imported one.
      if (!target) return triggers;
      const [merged, into] = [rule, target] as [AutoprocessorRecord, AutoprocessorRecord];
      return {
        ...triggers,
        followerAutoprocessId: followerInPlaceOf(merged, into, moves ? from : null, this.rules()),
        processTemplates: withElementIds(merged.processTemplates ?? []),
      };
    },
    replaces: 'triggers and steps',
    lost: 'Who is in the middle of it gets none of its old steps any more. After "Merge" it has no trigger until you choose one, so that nobody gets everything twice.',
    about: 'What happens by itself, such as a message to members after their first class.',
    // Labels come in the order of the imported list, not in that of choosing. A record without
    // either field reads "No trigger · 0 steps", and one step goes without the "s".
    line: ({ triggerTypes, processTemplates }: Partial<AutoprocessorRecord>) => {
      const starts = triggers.filter(({ value }) => triggerTypes?.includes(value)).map(({ label }) => label);
      const steps = processTemplates?.length ?? 0;
      return `${starts.join(', ') || 'No trigger'} · ${steps} step${steps === 1 ? '' : 's'}`;
    },
  };
}
