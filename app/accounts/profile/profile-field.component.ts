/*
 * One labelled input for one field of the profile, picked by its name. It holds no text of its
 * own: what it shows comes from ProfileService, and each input event hands the new text back
 * there. Saving therefore happens elsewhere.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonInput } from '@ionic/angular/ion-input';
import { type ProfileField, ProfileService } from '../profile.service';

/**
 * The type decides on more than the keyboard: 'text' fields capitalize words, while 'phone', being
 * 'tel', has that off.
 */
const fields = {
  firstName: { label: 'First name', type: 'text', autocomplete: 'given-name' },
  lastName: { label: 'Last name', type: 'text', autocomplete: 'family-name' },
  phone: { label: 'Phone', type: 'tel', autocomplete: 'tel' },
} as const;

/** One of the texts that members change right on their profile. */
@Component({
  selector: 'app-profile-field',
  imports: [IonInput],
  template: `
    @let field = about();
    <ion-input
      #text
      labelPlacement="stacked"
      [label]="field.label"
      [type]="field.type"
      [autocomplete]="field.autocomplete"
      [autocapitalize]="field.type === 'text' ? 'words' : 'off'"
      [class.capitalize]="field.type === 'text'"
      [value]="profile.text(name())"
      (ionInput)="profile.changeUserDetails('' + (text.value ?? ''), name())"
    />
  `,
  styles: `
    :host {
      display: block;
      flex: 1;
      min-width: 0;
    }
  `,
})
export class ProfileFieldComponent {
  readonly name = input.required<ProfileField>();
  protected readonly profile = inject(ProfileService);
  protected readonly about = computed(() => fields[this.name()]);
}
