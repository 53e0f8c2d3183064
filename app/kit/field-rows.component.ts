import { NgTemplateOutlet } from '@angular/common';
import { Component, Directive, TemplateRef, computed, contentChildren, inject, input } from '@angular/core';
import { FieldTree, FormField } from '@angular/forms/signals';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonToggle } from '@ionic/angular/ion-toggle';
import type { Data } from '#domain/documents';
import { ImagesFieldComponent } from './media/images-field.component';
import { MediaFieldComponent } from './media/media-field.component';
import { ChoiceFieldComponent } from './choice-field.component';
import { FieldRow, fieldAt } from './field-rows';
import { IconFieldComponent } from './icon-field.component';
import { SoundFieldComponent } from './sound-field.component';

/** A line that the page draws itself: `<ng-template appRow="hours" let-field>`. */
@Directive({ selector: 'ng-template[appRow]' })
export class RowDirective {
  readonly key = input.required<string>({ alias: 'appRow' });
  readonly template = inject<TemplateRef<{ $implicit: FieldTree<unknown> }>>(TemplateRef);
}

/** Draws the lines of an editor over a form. */
@Component({
  selector: 'app-field-rows',
  imports: [
    ChoiceFieldComponent,
    FormField,
    IconFieldComponent,
    ImagesFieldComponent,
    MediaFieldComponent,
    SoundFieldComponent,
    IonIcon,
    IonInput,
    IonItem,
    IonList,
    IonNote,
    IonTextarea,
    IonToggle,
    NgTemplateOutlet,
  ],
  template: `
    <ion-list>
      @for (row of shown(); track row.key + row.label) {
        @let field = $any(fieldAt(form(), row.key));
        @let error = field().errors()[0];
        <div class="row">
          @switch (row.control) {
            @case ('toggle') {
              <ion-item lines="none">
                <ion-toggle [formField]="field">{{ row.label }}</ion-toggle>
              </ion-item>
            }
            @case ('choice') {
              <app-choice-field
                [label]="row.label"
                [choices]="row.choices"
                [heading]="row.heading"
                [several]="!!row.several"
                [search]="!!row.search"
                [placeholder]="row.placeholder ?? '...'"
                [formField]="field"
              />
            }
            @case ('icon') {
              <app-icon-field [label]="row.label" [formField]="field" />
            }
            @case ('sound') {
              <app-sound-field [label]="row.label" [formField]="field" />
            }
            @case ('images') {
              <app-images-field [label]="row.label" [formField]="field" />
            }
            @case ('image')
            @case ('video')
            @case ('audio') {
              <app-media-field [type]="row.control" [label]="row.label" [formField]="field" />
            }
            @case ('own') {
              <ng-container *ngTemplateOutlet="templates().get(row.key) ?? null; context: { $implicit: field }" />
            }
            @default {
              <ion-item lines="none">
                @if (row.control === 'textarea') {
                  <ion-textarea labelPlacement="stacked" autoGrow [label]="row.label" [placeholder]="row.placeholder" [formField]="field" />
                } @else {
                  <ion-input
                    labelPlacement="stacked"
                    [type]="row.control"
                    [inputmode]="row.control === 'number' ? 'decimal' : undefined"
                    [label]="row.label"
                    [placeholder]="row.placeholder"
                    [formField]="field"
                  />
                }
                @if (error) {
                  <ion-icon slot="end" color="danger" name="alert-circle" [attr.aria-label]="error.message" />
                }
              </ion-item>
            }
          }
          <!-- Nobody is told off for what they are still typing -->
          @if (error && (field().touched() || !isTyped(row))) {
            <ion-note color="danger">{{ error.message }}</ion-note>
          } @else if (row.help) {
            <ion-note>{{ row.help }}</ion-note>
          }
        </div>
      }
    </ion-list>
  `,
  styles: `
    .row + .row {
      border-top: 1px solid var(--ion-border-color);
    }
    ion-note {
      display: block;
      padding: 0 var(--space-16) var(--space-12);
      font-size: var(--text-14);
    }
    ion-note:not([color]) {
      color: var(--muted);
    }
  `,
})
export class FieldRowsComponent<T extends Data> {
  readonly rows = input.required<readonly FieldRow<T>[]>();
  readonly form = input.required<FieldTree<T>>();

  private readonly own = contentChildren(RowDirective);
  protected readonly templates = computed(() => new Map(this.own().map(({ key, template }) => [key(), template])));

  protected readonly isTyped = ({ control }: FieldRow<T>) => ['text', 'email', 'tel', 'number', 'textarea'].includes(control);
  protected readonly fieldAt = (form: FieldTree<T>, key: string) => fieldAt(form as unknown as FieldTree<Data>, key);
  protected readonly shown = computed(() => {
    const record = this.form()().value();
    return this.rows().filter(({ when }) => !when || when(record as T));
  });
}
