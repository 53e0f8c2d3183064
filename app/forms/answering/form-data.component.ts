/*
 * Shows answers for reading, field by field. The outer component prints the name of a field and
 * hands it to the inner one, which finds the field by its id and picks a view by its type. For
 * "map" and "array" fields the inner one loads the form behind the field, merges the held
 * dictionaries into its fields and renders the outer one again for each of them, so the two
 * recurse. A form that contains itself is followed only as far as there are answers.
 */
import { Component, type OnInit, computed, forwardRef, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Data } from '#domain/documents';
import { heldAnswer, withDictionary } from '#domain/forms/answers';
import { chosenLabels, readAnswer, settingOf } from '#domain/forms/fields';
import { type FormRecord, newSubmission } from '#domain/forms/form';
import { pointOf } from '#domain/geohash';
import { MapComponent } from '../../platform/maps/map.component';
import { openInBrowser } from '../../platform/phone/browser';
import { type Filling, FormService } from '../form.service';
import { writtenAmount, writtenDate } from '#domain/forms/presentation';

/**
 * Just the fields are needed, so an object made on the spot will do, such as those that "nested"
 * builds for each dictionary.
 */
type Answers = Pick<FormRecord, 'items'>;

/** What was answered, as staff want it to be read. Fields inside the field are cards of their own. */
@Component({
  selector: 'app-form-data-raw',
  imports: [forwardRef(() => FormDataComponent), IonButton, IonIcon, MapComponent],
  template: `
    @let value = this.value();
    @switch (item()?.type) {
      @case ('map') {
        @for (answers of nested(); track $index) {
          @for (field of answers.items; track field.id) {
            <app-form-data [form]="answers" [itemId]="field.id" />
          }
        } @empty {
          ..
        }
      }
      @case ('array') {
        @for (answers of nested(); track $index) {
          <h4>{{ $index + 1 }}</h4>
          @for (field of answers.items; track field.id) {
            <app-form-data [form]="answers" [itemId]="field.id" />
          }
        } @empty {
          ...
        }
      }
      @default {
        @if (!answered()) {
          {{ item()?.type === 'input_number' || item()?.type === 'location' ? '...' : '..' }}
        } @else if (point(); as point) {
          @defer (on viewport) {
            <app-map [centre]="point" [markers]="[point]" />
          } @placeholder {
            <div class="map"></div>
          }
        } @else if (item()?.type === 'image' || item()?.type === 'signature') {
          <img [src]="value" [alt]="item()?.name" />
        } @else if (item()?.type === 'file') {
          <a [href]="value" download target="_blank" rel="noopener"><ion-icon name="download" aria-hidden="true" /> Download</a>
        } @else if (read().link; as link) {
          <ion-button fill="clear" (click)="open(link)">
            {{ link }}
            <ion-icon slot="end" name="arrow-forward" aria-hidden="true" />
          </ion-button>
        } @else {
          <span>{{ read().text }}</span>
        }
      }
    }
  `,
  styles: `
    :host {
      display: block;
      overflow-wrap: anywhere;
      white-space: pre-line;
      user-select: text;
    }
    app-form-data {
      margin: var(--space-8) 0;
      padding: 0 0 0 var(--space-12);
      border-inline-start: 2px solid var(--ion-border-color);
      border-radius: 0;
      box-shadow: none;
      white-space: normal;
    }
    h4 {
      margin: var(--space-16) 0 var(--space-4);
      font-size: var(--text-14);
    }
    img {
      display: block;
      max-width: 100%;
      max-height: 320px;
      border-radius: var(--picture-radius);
      background: #ffffff;
    }
    .map {
      height: 300px;
    }
    a {
      display: inline-flex;
      align-items: center;
      gap: var(--space-8);
      min-height: 44px;
      color: var(--ink-primary);
      font-weight: 600;
    }
    ion-button {
      --padding-start: 0;
      margin: 0;
      white-space: normal;
    }
  `,
})
class FormDataRawComponent implements OnInit {
  private readonly forms = inject(FormService);
  /**
   * The nearest instance that this one is rendered inside, or null at the top. With skipSelf the
   * search starts above this component, and these links form the chain that isWithinItself climbs.
   */
  private readonly around = inject(FormDataRawComponent, { skipSelf: true, optional: true });

  readonly form = input.required<Answers>();
  readonly itemId = input.required<string>();
  readonly uid = input<string | null>();
  readonly rid = input<string | null>();
  readonly riid = input<string | null>();

  protected readonly item = computed(() => this.form().items.find(({ id }) => id === this.itemId()));
  /**
   * The cast suits the plain types. For "map" and "array" the same signal holds a dictionary or a
   * list of them, which is why "nested" casts it again. An id that matches no field gives
   * undefined.
   */
  protected readonly value = computed(() => {
    const item = this.item();
    return (item && heldAnswer(item)) as string | null | undefined;
  });
  /** No and 0 are answers. */
  protected readonly answered = computed(() => !!this.value() || ([0, false] as unknown[]).includes(this.value()));
  protected readonly point = computed(() => (this.item()?.type === 'location' ? pointOf(this.value()) : null));
  /**
   * A computed signal runs when it is read, and the template reads this one for answered fields
   * only, so the item is there by then.
   */
  protected readonly read = computed(() => readAnswer(this.item()!, this.text()));

  /**
   * Each instance has a holder of its own for the form behind its field. While there is no form in
   * it, "nested" is empty and the template shows dots.
   */
  private readonly subordinate: Filling = signal(newSubmission());
  /** The sub-form with the answers of each dictionary. */
  protected readonly nested = computed((): Answers[] => {
    const form = this.subordinate().form;
    if (!form) return [];
    const value = this.value() as unknown as Data | Data[] | null;
    // An array gives one entry for each element and none when it is unanswered. A map gives
    // exactly one, which may be null, so that an unanswered map can still list its fields.
    const dictionaries = this.item()!.type === 'array' ? ((value ?? []) as Data[]) : [value as Data | null];
    // Inside itself a form shows what was answered and no more, or it would never end
    const again = this.isWithinItself();
    // Say a map field asks form A, and A has a map field that asks A again, answered two levels
    // deep. The third level holds null and lies within itself, so the null is dropped and the
    // nesting stops there. If it were kept, it would bring A's fields with another null map among
    // them, and so on.
    return dictionaries
      .filter((dictionary) => dictionary || !again)
      .map((dictionary) => ({
        items: [...withDictionary(form.items, dictionary, again ? 'empty' : 'default'), ...this.forms.otherAnswers(form, dictionary)],
      }));
  });

  /**
   * Required inputs can't be read in the constructor yet, so loading starts here. The other types
   * have no form to fetch and stop at once.
   */
  async ngOnInit() {
    const { type } = this.item() ?? {};
    if (type !== 'map' && type !== 'array') return;
    // A failed load is logged and gives undefined. The field then keeps its dots, and the other
    // answers stay readable.
    const form = await this.forms.subordinateForm(this.item()!).catch((error: unknown) => console.error(error));
    if (!form) return;
    // The form has to be in the holder before the next call, which is given the signal and not the
    // form.
    this.subordinate.update((holder) => ({ ...holder, form }));
    await this.forms.checkForDynamicSelectors(this.subordinate, this.uid(), this.rid(), this.riid());
  }

  protected open = (link: string) => openInBrowser(link);

  /**
   * Labels, dates and amounts are written out first, and what is left becomes a plain string. An
   * amount for which writtenAmount gives nothing falls back to the bare value, where 0 becomes
   * "0", since ?? replaces null and undefined only.
   */
  private text(): string {
    const item = this.item()!;
    const value = this.value();
    if (item.type === 'radio_select' || item.type === 'checkbox_select') return chosenLabels(item).join(', ');
    if (item.type === 'date') return writtenDate({ ...item, value });
    return (item.type === 'input_number' && writtenAmount({ ...item, value })) || String(value ?? '');
  }

  /**
   * Climbs from the enclosing field outwards and compares form ids, so a repeat is found at any
   * distance, as when A holds B and B holds A. The climb begins at the parent, as an instance
   * compared with itself would always match.
   */
  private isWithinItself(): boolean {
    const id = settingOf(this.item()!, 'form_id');
    for (let outer = this.around; outer; outer = outer.around) if (settingOf(outer.item()!, 'form_id') === id) return true;
    return false;
  }
}

/** One answered field, to read: its name, and what was answered. */
@Component({
  selector: 'app-form-data',
  imports: [FormDataRawComponent],
  host: { class: 'card' },
  template: `
    <h3>{{ name() }}</h3>
    <app-form-data-raw [form]="form()" [itemId]="itemId()" [uid]="uid()" [rid]="rid()" [riid]="riid()" />
  `,
  styles: `
    :host {
      display: block;
    }
    h3 {
      margin: 0 0 var(--space-4);
      font-size: var(--text-14);
      font-weight: 600;
      color: var(--muted);
    }
  `,
})
export class FormDataComponent {
  readonly form = input.required<Answers>();
  readonly itemId = input.required<string>();
  readonly uid = input<string | null>();
  readonly rid = input<string | null>();
  readonly riid = input<string | null>();
  protected readonly name = computed(() => this.form().items.find(({ id }) => id === this.itemId())?.name);
}
