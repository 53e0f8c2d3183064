/*
 * Edits the app's header bars as one list in a single theme record. The draft holds that record,
 * the form works on it by the rules taken from the tabs, and the shared editor page gets all
 * three. Before saving, the page can call keepsControls, which hands the edited theme to a
 * confirmation.
 */
import { Component, inject } from '@angular/core';
import { form } from '@angular/forms/signals';
import type { NavbarToolbar } from '#domain/header-bars';
import { draft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../../kit/field-rows';
import { UploadSettingComponent } from '../../kit/upload-setting.component';
import { WayToControls } from '../way-to-controls.service';
import { toolbarKind } from './toolbar-kinds';

const help: Help = {
  paragraphs: [
    'Welcome to the header editor.',
    'Here you make the bars at the top of your app. To add a toolbar, click on the :add-circle-outline: button. Those that show at the same time ' +
      'stand below each other, in the order of this list.',
    'A toolbar holds elements. Each has a type, such as the menu button, the title or a search box, modifiers such as its color and the side on ' +
      'which it stands, and conditionals, which say on which pages and to whom it shows.',
    'In the settings of a toolbar you choose where it is displayed and how it looks.',
    'If you have any questions, click below to watch extensive video lessons on the header.',
  ],
  lessons: 'navigation',
};

/** The bars at the top of every page and of both menus. */
@Component({
  selector: 'header-manager',
  imports: [EditorPageComponent, UploadSettingComponent],
  template: `
    <app-editor-page
      heading="Header"
      listRoute="/controls"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: 'Saved', saved: 'Saved' }"
      [tabs]="tabs"
      [beforeSave]="keepsControls"
    >
      <app-upload-setting type="header" />
    </app-editor-page>
  `,
})
export class HeaderManager {
  private readonly controls = inject(WayToControls);
  protected readonly help = help;
  /**
   * Has to stand before form, which reads its rules from here. toolbarKind injects services, so it
   * must be called while the component is being made.
   */
  protected readonly tabs: readonly EditorTab<{ toolbars: NavbarToolbar[] }>[] = [
    { value: 'toolbars', label: '', rows: [{ label: 'Toolbars', key: 'toolbars', control: 'list', of: toolbarKind() }] },
  ];
  protected readonly draft = draft<{ toolbars: NavbarToolbar[] }>({
    collection: 'theme',
    // There is only one such record, so the id is fixed and doesn't come from the address.
    id: () => 'theme',
    // Starts with an empty list and not without one, as the row above edits the key toolbars.
    fresh: () => ({ toolbars: [] }),
    changeType: 'theme',
    settings: true,
    elementIds: true,
  });
  /**
   * Inside the class the bare name still means the imported function, while the field is reached
   * through this. The same goes for draft.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));
  /**
   * An arrow function keeps its this when the template passes it on as a value. It reads the
   * record when called, so the question is about the bars as they are now and not as they were
   * loaded.
   */
  protected readonly keepsControls = () => this.controls.confirm({ theme: this.draft.record() });
}
