/*
 * Lets a person pick a saved card or type a test card, and reports whether the entry is complete.
 * The inputs keep bare digits in signals, from which the card, its problems and its completeness
 * are computed, while the spacing exists only in what is shown. Problems are known at once but
 * appear for fields that were left, or for all of them after check. The owner calls check before
 * sending and entry to read the result.
 */
import { Component, computed, effect, input, linkedSignal, output, signal } from '@angular/core';
import { brandName, cardBrand, cardLength, cardProblems, codeLength, spaced, testCards } from '#domain/test-cards';
import type { CardEntry, CardField, TestCard } from '#domain/test-cards';
import type { StripePaymentMethod } from '#domain/payments';
import { cardImagePath } from './card-image';

/**
 * Shared by all instances, so that the ids and radio names of two forms on one page don't clash.
 * The first form's number field is "card-1-number".
 */
let count = 0;

/** The card fields of the test mode. */
@Component({
  selector: 'app-test-card',
  styleUrl: './test-card.component.css',
  template: `
    <p class="notice"><strong>This is a test.</strong> No money moves. Real cards don't work here.</p>

    @if (saved().length) {
      <fieldset class="saved">
        <legend>Pay with</legend>
        @for (one of saved(); track one.id) {
          <label>
            <input type="radio" [name]="id" [checked]="savedCard() === one.id" (change)="savedCard.set(one.id)" />
            <img [src]="picture(one.card.brand)" alt="" />
            <span>{{ brandName(one.card.brand) }} ending in {{ one.card.last4 }}</span>
          </label>
        }
        <label>
          <input type="radio" [name]="id" [checked]="!savedCard()" (change)="savedCard.set(null)" />
          <img [src]="picture('')" alt="" />
          <span>Another card</span>
        </label>
      </fieldset>
    }

    @if (!savedCard()) {
      <div class="choices" role="group" aria-label="Fill in a test card">
        @for (card of testCards; track card.number) {
          <button type="button" [attr.aria-pressed]="number() === card.number" (click)="choose(card)">{{ card.label }}</button>
        }
      </div>

      <div class="fields">
        <div class="field wide">
          <label [for]="id + 'number'">Card number</label>
          <input
            [id]="id + 'number'"
            inputmode="numeric"
            autocomplete="off"
            placeholder="1234 1234 1234 1234"
            [value]="spaced(number())"
            [attr.aria-invalid]="!!problem('number')"
            [attr.aria-describedby]="id + 'number-problem'"
            (input)="number.set(typed($event, cardLength, spaced))"
            (blur)="leave('number')"
          />
          <img [src]="picture(brand())" alt="" />
          <p [id]="id + 'number-problem'" class="problem" aria-live="polite">{{ problem('number') }}</p>
        </div>
        <div class="field">
          <label [for]="id + 'expiry'">Expiration date</label>
          <input
            [id]="id + 'expiry'"
            inputmode="numeric"
            autocomplete="off"
            placeholder="MM / YY"
            [value]="asExpiry(expiry())"
            [attr.aria-invalid]="!!problem('expiry')"
            [attr.aria-describedby]="id + 'expiry-problem'"
            (input)="expiry.set(typed($event, four, asExpiry))"
            (blur)="leave('expiry')"
          />
          <p [id]="id + 'expiry-problem'" class="problem" aria-live="polite">{{ problem('expiry') }}</p>
        </div>
        <div class="field">
          <label [for]="id + 'code'">Security code</label>
          <input
            [id]="id + 'code'"
            inputmode="numeric"
            autocomplete="off"
            [placeholder]="codeLength(number()) === 4 ? 'CVVV' : 'CVC'"
            [value]="code()"
            [attr.aria-invalid]="!!problem('code')"
            [attr.aria-describedby]="id + 'code-problem'"
            (input)="code.set(typed($event, four, asTyped))"
            (blur)="leave('code')"
          />
          <p [id]="id + 'code-problem'" class="problem" aria-live="polite">{{ problem('code') }}</p>
        </div>
      </div>

      @if (pays()) {
        <label class="save"><input type="checkbox" [checked]="save()" (change)="save.set(!save())" /> Save this card for next time</label>
      }
    }
  `,
})
export class TestCardComponent {
  readonly saved = input<StripePaymentMethod[]>([]);
  /** Whether this is a payment, where saving the card is a choice. */
  readonly pays = input(false);
  readonly changed = output<{ error: string | null; complete: boolean }>();

  protected readonly id = `card-${++count}-`;
  /**
   * Starts with the first saved card and goes back to it whenever the list changes; a choice made
   * in between replaces it. Null stands for another card, whose fields are then shown.
   */
  protected readonly savedCard = linkedSignal<string | null>(() => this.saved()[0]?.id ?? null);
  protected readonly number = signal('');
  protected readonly expiry = signal('');
  protected readonly code = signal('');
  protected readonly save = signal(false);
  /**
   * Fields whose problems may be shown. A field left twice is listed twice, which does no harm
   * because the list is only searched.
   */
  private readonly left = signal<readonly CardField[]>([]);

  protected readonly brand = computed(() => cardBrand(this.number()));
  /**
   * The expiry is held as up to four digits: "0428" gives month 4 and year 2028. With fewer than
   * four the year is NaN, so that a half-typed year isn't taken for a real one.
   */
  private readonly card = computed<CardEntry>(() => ({
    number: this.number(),
    month: Number(this.expiry().slice(0, 2)),
    year: this.expiry().length === 4 ? 2000 + Number(this.expiry().slice(2)) : NaN,
    code: this.code(),
  }));
  /**
   * The date is read when the card changes, not as time passes.
   */
  private readonly problems = computed(() => cardProblems(this.card(), new Date()));
  /**
   * A saved card is complete whatever the hidden fields hold.
   */
  private readonly complete = computed(() => !!this.savedCard() || !Object.keys(this.problems()).length);

  /**
   * A template reaches only members of its class, so the imported helpers are repeated as fields.
   */
  protected readonly testCards = testCards;
  protected readonly spaced = spaced;
  protected readonly cardLength = cardLength;
  protected readonly codeLength = codeLength;
  protected readonly brandName = brandName;
  protected readonly picture = (brand: string) => cardImagePath(brandName(brand));
  /**
   * Has the shape of cardLength, so that typed can take either as its limit.
   */
  protected readonly four = () => 4;
  protected readonly asTyped = (digits: string) => digits;
  /**
   * The separator appears with the third digit: "12" stays as it is, "123" becomes "12 / 3" and
   * "1228" becomes "12 / 28".
   */
  protected readonly asExpiry = (digits: string) => (digits.length > 2 ? `${digits.slice(0, 2)} / ${digits.slice(2)}` : digits);

  constructor() {
    // Runs once at the start too, so the owner learns that a preselected saved card is complete
    // without any typing.
    effect(() => this.changed.emit({ error: null, complete: this.complete() }));
  }

  /** Marks everything that is wrong; true when nothing is. */
  check(): boolean {
    this.left.set(['number', 'expiry', 'code']);
    return this.complete();
  }

  /**
   * Either the id of a saved card, or the typed card with the wish to save it. The caller spreads
   * this into its request, so the keys are part of what the backend gets.
   */
  entry() {
    return this.savedCard() ? { savedCard: this.savedCard() } : { card: this.card(), save: this.save() };
  }

  protected choose(card: TestCard) {
    this.number.set(card.number);
    // December three years from now, so the date never runs out: in 2030 this gives "1233".
    this.expiry.set(`12${String(new Date().getFullYear() + 3).slice(2)}`);
    // Cut to the card's own length: "123" for three digits, "1234" for four.
    this.code.set('1234'.slice(0, codeLength(card.number)));
    // Marks from earlier typing would otherwise stay with a card that was just filled in.
    this.left.set([]);
  }

  /** Nobody is told off for a field that they haven't left yet. */
  protected problem(field: CardField): string | undefined {
    return this.left().includes(field) ? this.problems()[field] : undefined;
  }

  protected leave(field: CardField) {
    // Passing through an empty field doesn't mark it; check does that when the form is sent.
    const empty = { number: this.number(), expiry: this.expiry(), code: this.code() }[field] === '';
    if (!empty) this.left.update((left) => [...left, field]);
  }

  /** The digits of what was typed. The field shows them in their groups, with the caret where the person left it. */
  protected typed(event: Event, length: (digits: string) => number, format: (digits: string) => string): string {
    const field = event.target as HTMLInputElement;
    const digitsOf = (text: string) => text.replace(/\D/g, '');
    const all = digitsOf(field.value);
    // The limit may depend on the digits themselves, so it is given all of them before the rest is
    // cut off.
    const digits = all.slice(0, length(all));
    // Counts the digits in front of the caret before the text is rewritten, as their number
    // survives a new grouping while the position doesn't.
    let before = digitsOf(field.value.slice(0, field.selectionStart ?? undefined)).length;
    // Written directly, because a typed letter leaves the digits unchanged, and the binding would
    // then see nothing to update.
    field.value = format(digits);
    // Finds the digit that follows the counted ones. With "12 / 28" and two digits before the
    // caret, the first two bring the count to 0, the separator is skipped, and the caret lands at
    // 5, before the second "2". With all four before it, the caret goes to the end.
    const caret =
      before >= digits.length ? field.value.length : [...field.value].findIndex((letter) => /\d/.test(letter) && before-- === 0);
    field.setSelectionRange(caret, caret);
    return digits;
  }
}
