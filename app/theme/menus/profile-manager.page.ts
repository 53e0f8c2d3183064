/*
 * Edits the links and display switches of the member profile, stored as one settings document. The
 * tabs describe the fields, the draft holds the record, and the form joins the two, so these
 * fields are initialised in that order. The editor page gets all three and calls keepsControls
 * before it saves.
 */
import { Component, inject } from '@angular/core';
import { form } from '@angular/forms/signals';
import { newProfileSettings } from '#domain/profile';
import { draft } from '../../kit/draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type EditorTab, rulesOf, unused } from '../../kit/field-rows';
import { UploadSettingComponent } from '../../kit/upload-setting.component';
import { WayToControls } from '../way-to-controls.service';
import { profileHelp } from './help';
import { menuEntries } from './menu-entry';

/**
 * Derived from the factory, so a setting added to newProfileSettings is known to the tabs and the
 * draft without a second declaration.
 */
type Settings = ReturnType<typeof newProfileSettings>;

/** What members find on their profile. */
@Component({
  selector: 'profile-manager',
  imports: [EditorPageComponent, UploadSettingComponent],
  template: `
    <app-editor-page
      heading="Profile"
      listRoute="/controls"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: 'Saved', saved: 'Saved' }"
      [tabs]="tabs"
      [beforeSave]="keepsControls"
    >
      <app-upload-setting type="profile_links" label="Add the links to the library" />
      <app-upload-setting type="profile_config" label="Add the whole profile to the library" />
    </app-editor-page>
  `,
})
export class ProfileManager {
  private readonly controls = inject(WayToControls);
  protected readonly help = profileHelp;
  /**
   * Must stand above form, which reads it. In the profile image row, control comes after the
   * spread of unused, so it stays a toggle whatever that spread holds.
   */
  protected readonly tabs: readonly EditorTab<Settings>[] = [
    {
      value: 'profile',
      label: '',
      rows: [
        { label: 'Links', key: 'customPages', control: 'list', of: menuEntries({ savedAtOnce: true }) },
        { label: 'Settings', control: 'heading' },
        { label: 'Show store selection', key: 'showLocation', control: 'toggle' },
        { label: 'Show payment cards', key: 'showPaymentCards', control: 'toggle' },
        { label: 'Show phone', key: 'showPhone', control: 'toggle' },
        { label: 'Show profile image', key: 'showProfileImage', ...unused, control: 'toggle' },
      ],
    },
  ];
  /**
   * Separate from the navigation drafts: this one is created by the page and not by a service in
   * root.
   */
  protected readonly draft = draft<Settings>({
    collection: 'profileSettings',
    // A fixed id, since there is one document for the whole app and not one for each location.
    id: () => 'profileSettings',
    fresh: newProfileSettings,
    settings: true,
    elementIds: true,
    changeType: 'profileSettings',
  });
  /**
   * Takes the record signal itself and no copy, so edits in the form land in the draft that gets
   * saved.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));
  /**
   * Sends the record under 'profile', where the menu editors send theirs under 'theme'. As a bound
   * arrow function it can be handed to the page uncalled.
   */
  protected readonly keepsControls = () => this.controls.confirm({ profile: this.draft.record() });
}
