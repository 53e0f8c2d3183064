/*
 * A round button that shows the member and asks ProfileService for another picture when pressed.
 * What it shows falls back in steps: the photo, then the initials, then a plain face, so it has
 * something to show even without a user. Photo and initials both derive from the user record, and
 * the spoken label derives from those two. Every measure follows from --size, which a surrounding
 * layout can override.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { shownName } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { ProfileService } from '../profile.service';

/** The member's picture, and the way to another one. */
@Component({
  selector: 'app-profile-picture',
  imports: [IonIcon],
  template: `
    <button type="button" [attr.aria-label]="label()" (click)="profile.getImage()">
      @if (photo(); as photo) {
        <img [src]="photo" alt="" (error)="this.photo.set('')" />
      } @else if (initials()) {
        <span>{{ initials() }}</span>
      } @else {
        <ion-icon name="happy-outline" aria-hidden="true" />
      }
      <ion-icon class="badge" name="camera" aria-hidden="true" />
    </button>
  `,
  styles: `
    :host {
      display: block;
      flex: none;
      --size: 112px;
    }
    button {
      position: relative;
      display: grid;
      place-items: center;
      width: var(--size);
      height: var(--size);
      padding: 0;
      border: 0;
      border-radius: 50%;
      background: color-mix(in srgb, var(--ion-color-primary) 14%, var(--surface));
      color: var(--ink-primary);
      font: inherit;
      font-size: calc(var(--size) * 0.34);
      font-weight: 700;
      text-transform: uppercase;
      cursor: pointer;
    }
    img {
      position: absolute;
      width: 100%;
      height: 100%;
      border-radius: 50%;
      object-fit: cover;
    }
    .badge {
      position: absolute;
      right: -4px;
      bottom: -4px;
      padding: calc(var(--size) * 0.06);
      border: 3px solid var(--ground);
      border-radius: 50%;
      background: var(--ion-color-primary);
      color: var(--ion-color-primary-contrast);
      font-size: calc(var(--size) * 0.14);
    }
  `,
})
export class ProfilePictureComponent {
  protected readonly profile = inject(ProfileService);
  private readonly user = inject(AuthService).userObject;

  /**
   * Derived from the record, yet writable: when the image fails to load, the template sets it to
   * '' and the initials take over. A later change of the record computes it anew, so the address
   * gets another try. The template has to write "this.photo" there, because plain "photo" is the
   * text named by "as".
   */
  protected readonly photo = linkedSignal(() => this.user()?.photo ?? '');
  /**
   * From 'ann' and 'lee' comes 'al', which the styles show in capitals. An empty name adds
   * nothing, and two empty ones give '', which brings the icon.
   */
  protected readonly initials = computed(
    () => shownName(this.user(), 'firstName').charAt(0) + shownName(this.user(), 'lastName').charAt(0),
  );
  /** Who speaks to the device says what they see. */
  protected readonly label = computed(() => [this.photo() ? '' : this.initials(), 'Change picture'].join(' ').trim());
}
