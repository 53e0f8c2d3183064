/*
 * Edits one theme variable or picture and closes with the result, without saving anything itself.
 * For most types begin copies the present value into a signal, the editor changes that signal, and
 * chosen reads it back for the preview, the warning and the save. The preview gets a copy of the
 * variables with the trial value put in, so the theme service stays untouched until the caller
 * applies what comes back. Leaving is judged by comparing the present state with the one noted
 * right after begin.
 */
import { Component, type OnInit, computed, inject, input, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TinyColor } from '@ctrl/tinycolor';
import { textOf } from '#domain/encoding';
import { hasElement } from '#domain/header-bars';
import { withVariable } from '#domain/quick-themes';
import type { ColorFamily, ThemeImages, ThemeVariables } from '#domain/theme';
import { ThemeService } from '../../core/theme.service';
import { askBeforeLeaving } from '../../core/unsaved';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ColorEditorComponent } from './color-editor.component';
import { ImageEditorComponent } from './image-editor.component';
import { ThemeSampleComponent } from './theme-sample.component';
import { type ThemeVariableEntry, type VariableType, colorProblem, mostHeightOf, optionsOf } from './theme-variables';

/** Closes with the role "apply" and this. */
export interface AppliedVariable {
  /**
   * Null is a real answer, as when a picture is deleted or a number emptied. Closing with nothing
   * to apply passes no object at all.
   */
  value: unknown;
  type: VariableType;
}

/** Staff change one thing about the app's look, and see what it does before anybody else does. */
@Component({
  selector: 'theme-variable-crud',
  imports: [
    ColorEditorComponent,
    ImageEditorComponent,
    IonButton,
    IonContent,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonRadio,
    IonRadioGroup,
    IonToggle,
    ModalHeaderComponent,
    ThemeSampleComponent,
  ],
  template: `
    <app-modal-header [class.long]="variable().name.length > 16" [heading]="variable().name">
      <ng-container end>
        <ion-button aria-label="Help" (click)="showHelp()">
          <ion-icon slot="icon-only" name="help-circle-outline" aria-hidden="true" />
        </ion-button>
        @if (type() !== 'Image' || changed()) {
          <ion-button aria-label="Save" [disabled]="!valid()" (click)="save(chosen())">
            <ion-icon slot="icon-only" name="save" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
    </app-modal-header>
    <ion-content>
      <div class="page form">
        @if (!variable().select) {
          <app-theme-sample [variables]="variables()" [images]="images()" [variable]="name()" [groupId]="variable().groupId" />
        }
        @if (problem()) {
          <p class="problem" role="status">{{ problem() }}</p>
        }
        @switch (type()) {
          @case ('Color') {
            <app-color-editor [current]="$any(value())" [(modcolor)]="modcolor" />
          }
          @case ('Image') {
            <app-image-editor [current]="$any(value())" [mostHeight]="mostHeightOf(name())" [(modimage)]="modimage" (remove)="save(null)" />
          }
          @case ('Boolean') {
            <div class="list">
              <ion-item
                ><ion-toggle [checked]="!!modvalue()" (ionChange)="modvalue.set($event.detail.checked)">Select</ion-toggle></ion-item
              >
            </div>
          }
          @case ('Number') {
            <p>Existing: {{ value() ?? 'None' }}</p>
            <div class="list">
              <ion-item>
                <ion-input
                  type="number"
                  inputmode="decimal"
                  step="any"
                  min="0"
                  labelPlacement="stacked"
                  [label]="variable().name"
                  [value]="$any(modvalue())"
                  (ionInput)="setNumber($event.detail.value)"
                />
              </ion-item>
            </div>
          }
          @default {
            @if (variable().select) {
              <p>Existing: {{ value() ?? 'None' }}</p>
            }
            <ion-radio-group aria-label="Select" [value]="choice()" (ionChange)="choose($event.detail.value)">
              <div class="list">
                @for (option of options(); track option.name; let index = $index) {
                  <ion-item>
                    @if (type() === 'Color-Select' && option.value) {
                      <span slot="start" class="swatch" [style.background]="colorOf(option.value)"></span>
                    }
                    <ion-radio [value]="index">
                      <ion-label class="ion-text-wrap" [style.font-family]="type() === 'Font' ? option.value : null">
                        {{ option.name }}
                        @if (option.note) {
                          <p>{{ option.note }}</p>
                        }
                      </ion-label>
                    </ion-radio>
                  </ion-item>
                }
              </div>
            </ion-radio-group>
          }
        }
      </div>
    </ion-content>
  `,
  styles: `
    /* What a choice does is seen beside the choices, however many there are */
    @media (min-height: 600px) {
      app-theme-sample {
        position: sticky;
        top: 0;
        z-index: 2;
      }
    }
    .problem {
      margin: 0 0 var(--space-12);
      padding: var(--space-12) var(--space-16);
      border-radius: var(--card-radius);
      background: rgb(var(--ion-color-danger-rgb), 10%);
    }
    .swatch {
      width: 28px;
      height: 28px;
      border: 1px solid var(--ion-border-color);
      border-radius: 50%;
    }
    /* A font is fetched when its name comes into sight */
    ion-item {
      content-visibility: auto;
      contain-intrinsic-height: auto 52px;
    }
  `,
})
export class ThemeVariableCrud implements OnInit {
  private readonly overlays = inject(Overlays);
  private readonly theme = inject(ThemeService);

  readonly type = input.required<VariableType>();
  /** The key of what is changed. */
  readonly name = input.required<string>();
  readonly variable = input.required<ThemeVariableEntry>();
  readonly description = input('');

  /**
   * The present value, with redefinitions laid over the defaults. Pictures live in a signal of
   * their own.
   */
  protected readonly value = computed<unknown>(() => {
    if (this.type() === 'Image') return this.theme.images()[this.name() as keyof ThemeImages];
    return { ...this.theme.defaults(), ...this.theme.redefinedVariables() }[this.name() as keyof ThemeVariables];
  });
  protected readonly mostHeightOf = mostHeightOf;
  protected readonly modcolor = signal('#000000');
  protected readonly modfont = signal<unknown>(undefined);
  /**
   * Shared by the types other than Color, Font and Image. Where begin has no case for a type, it
   * stays undefined until an option is chosen.
   */
  protected readonly modvalue = signal<unknown>(undefined);
  protected readonly modimage = signal<string | null>(null);

  /** What a save gives. Undefined as long as there is nothing to save. */
  protected readonly chosen = computed(() => {
    // Holds the signals themselves, and only the one picked for the present type is called at the
    // end, so only that one is tracked.
    const { Color, Font, Image } = { Color: this.modcolor, Font: this.modfont, Image: this.modimage };
    const own: Partial<Record<VariableType, () => unknown>> = { Color, Font, Image };
    return (own[this.type()] ?? this.modvalue)();
  });
  /**
   * The template asks this for pictures only. An unset or empty stored value counts as null, so
   * with null in modimage there is no change and no Save button.
   */
  protected readonly changed = computed(() => (this.chosen() ?? null) !== (this.value() || null));
  /**
   * Types other than Color pass unchecked. This disables the Save button and also holds back the
   * save on leaving.
   */
  protected readonly valid = computed(() => this.type() !== 'Color' || new TinyColor(this.modcolor()).isValid);

  protected readonly options = computed(() => optionsOf(this.variable(), this.theme.availableFonts) ?? []);
  /**
   * The radios carry positions instead of values. Without a match this is -1, which no radio has,
   * so none is marked.
   */
  protected readonly choice = computed(() => this.options().findIndex(({ value }) => value === this.chosen()));

  /** Everything as it would be with this change. */
  protected readonly variables = computed<ThemeVariables>(() => {
    // With chosen undefined the variables pass as they are, so a select that is untouched previews
    // the present look. Pictures go into images below instead.
    const variables = { ...this.theme.defaults(), ...this.theme.redefinedVariables() };
    return this.type() === 'Image' || this.chosen() === undefined ? variables : withVariable(variables, this.name(), this.chosen());
  });
  protected readonly images = computed<ThemeImages>(() => ({
    ...this.theme.images(),
    ...(this.type() === 'Image' && { [this.name()]: this.modimage() }),
  }));
  /**
   * Only a colour or the navbar logo can raise a problem. It is shown as a warning and does not
   * block the save, which hangs on valid alone.
   */
  protected readonly problem = computed(() => {
    if (this.type() === 'Color') return colorProblem(this.variables(), this.name());
    const isSeen = this.name() !== 'navbarlogo' || this.theme.toolbars().some((bar) => hasElement(bar, 'brand'));
    return isSeen ? null : 'No header bar shows the logo. Add the element "Brand" to one of them, in the header editor.';
  });

  /** As the editors first show it: a colour may be written in another way than it is stored. */
  private begun = '';
  /**
   * Both sides of the comparison go through this. For a colour, red and #ff0000 both become
   * #ff0000ff, so an editor that merely rewrites the notation does not count as a change.
   */
  private readonly shown = () => (this.type() === 'Color' ? new TinyColor(this.modcolor()).toHex8String() : textOf(this.chosen() ?? null));

  constructor() {
    // Handed over as functions, since neither begun nor the required inputs are set yet in the
    // constructor. With an invalid colour save gives false and closes nothing.
    askBeforeLeaving({
      changed: () => this.shown() !== this.begun,
      save: async () => this.valid() && this.save(this.chosen()),
    });
  }

  /**
   * Angular has set the inputs by now. If begun were noted before begin ran, an untouched modal
   * could look changed.
   */
  ngOnInit() {
    this.begin();
    this.begun = this.shown();
  }

  private begin() {
    const value = this.value();
    switch (this.type()) {
      case 'Color':
        // Without a stored colour the editor starts from black, and saving it untouched applies
        // that black.
        return this.modcolor.set(String(value ?? '#000000'));
      case 'Image':
        return this.modimage.set((value as string) || null);
      case 'Font':
        return this.modfont.set(value);
      case 'Boolean':
        // An unset switch starts as false, so saving it untouched applies false.
        return this.modvalue.set(!!value);
      case 'Number':
        return this.modvalue.set(value);
    }
  }

  /**
   * Reads the trial variables, with the family put behind app: primary gives the key appprimary.
   */
  protected readonly colorOf = (family: string) => this.variables()[`app${family as ColorFamily}`];

  protected choose(index: number) {
    const option = this.options()[index];
    // An index outside the list finds no option and changes nothing.
    if (option) (this.type() === 'Font' ? this.modfont : this.modvalue).set(option.value);
  }

  protected setNumber(text: string | null | undefined) {
    // Empty input becomes null, which can be saved as no value, while undefined would save
    // nothing. The text 0 is not empty and becomes the number 0.
    this.modvalue.set(text ? Number(text) : null);
  }

  protected async save(value: unknown) {
    // Nothing was chosen, so the modal closes without the apply role and the caller changes
    // nothing. Null goes on from here, as the delete button needs.
    if (value === undefined) return this.overlays.closeModal();
    // Colours are handed back as hex whatever notation was entered: red becomes #ff0000.
    const stored = this.type() === 'Color' ? new TinyColor(String(value)).toHexString() : value;
    return this.overlays.closeModal({ value: stored, type: this.type() } satisfies AppliedVariable, 'apply');
  }

  protected async showHelp() {
    await this.overlays.tell({ header: this.variable().name, message: this.description() });
  }
}
