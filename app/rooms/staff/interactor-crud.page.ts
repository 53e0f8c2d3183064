/*
 * Edits one interactor configuration: its look, its order and what members can send. The tabs
 * describe the fields, and both the editor page and the form's rules are built from them, so a
 * field is described in one place. The draft holds the record being edited, and the form works on
 * that same record. Once the draft has an id, the page also shows the address of a room, with a
 * hint if the present settings leave members little to see or do.
 */
import { Component, computed, inject, input } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type InteractorConfigRecord, newInteractorConfig, roomAddress } from '#domain/rooms';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { draft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type EditorTab, rulesOf, unused } from '../../kit/field-rows';
import { ListRowComponent } from '../../kit/list-row.component';
import { recordChoices } from '../../kit/record-choices';

/**
 * Holds no state, so it stands outside the class; the field of the same name makes it reachable
 * for the template.
 */
const help: Help = {
  paragraphs: [
    'Welcome to the interactor editor.',
    'This page allows you to create and customize the interactors in your app.',
    'A room opens to every member who knows its address, so the address is its key: link to one that nobody guesses. Anybody can guess /interactor/team. For a room that is only for some, take a long one of letters and numbers, and link it where only they find it.',
    'If you have any questions, click below to watch extensive video lessons on the interactor editor.',
  ],
  lessons: 'interactor',
};

/** How rooms of one kind look, and what members can send there. */
@Component({
  selector: 'app-interactor-crud',
  imports: [EditorPageComponent, IonButton, IonIcon, ListRowComponent],
  template: `
    <app-editor-page
      heading="Interactor"
      listRoute="/interactor/manager"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [history]="false"
      [texts]="{ added: 'Added interactor.', saved: 'Saved interactor' }"
      [tabs]="tabs"
    >
      @if (address(); as address) {
        <h2 class="section">Where members find it</h2>
        <div class="list">
          <app-list-row icon="link" heading="Address of a room" [line]="address">
            <ion-button actions fill="clear" aria-label="Copy the address" (click)="copy(address)">
              <ion-icon slot="icon-only" name="copy" aria-hidden="true" />
            </ion-button>
          </app-list-row>
        </div>
        <p>Put it into a menu or on a page. With another word after "interactor/" it leads to another room that looks the same.</p>
        @if (lacks(); as lacks) {
          <p role="status">{{ lacks }}</p>
        }
      }
    </app-editor-page>
  `,
  styles: `
    p {
      margin: var(--space-8) var(--space-16) 0;
      color: var(--muted);
      font-size: var(--text-14);
    }
  `,
})
export class InteractorCrudPage {
  private readonly feedback = inject(UiFeedbackService);
  readonly iid = input<string>();
  protected readonly help = help;

  private readonly engagers = recordChoices({ path: 'engagers', name: 'name' });
  /**
   * Has to come before the form, which takes its record while the fields are being initialised.
   */
  protected readonly draft = draft<InteractorConfigRecord>({
    collection: 'interactorConfigs',
    // A function, because the input has no value yet when this field is set up. It is read later
    // and follows the input.
    id: () => this.iid(),
    fresh: newInteractorConfig,
  });

  /**
   * The values are what gets stored, and RoomMessagesComponent compares them as strings:
   * displayOrder with 'chat', displayItem with 'chat-facebook' and 'feed-facebook'. A value
   * renamed here alone would match none of its branches. Each key names a field of the record.
   */
  protected readonly tabs: readonly EditorTab<InteractorConfigRecord>[] = [
    {
      value: 'details',
      label: 'Details',
      rows: [
        { label: 'Name', key: 'name', control: 'text', required: true },
        { label: 'Button icon', key: 'fabIcon', control: 'icon' },
        {
          label: 'Display input',
          key: 'displayInput',
          control: 'choice',
          choices: [
            { value: 'footer-toolbar', label: 'Footer toolbar' },
            { value: 'fab-modal', label: 'Button and sheet' },
          ],
        },
        {
          label: 'Display order',
          key: 'displayOrder',
          control: 'choice',
          choices: [
            { value: 'chat', label: 'Chat' },
            { value: 'feed', label: 'Feed' },
          ],
        },
        {
          label: 'Display participants',
          key: 'displayParticipants',
          control: 'choice',
          choices: [
            { value: 'modal', label: 'Modal' },
            { value: 'header-toolbar', label: 'Header toolbar' },
            { value: null, label: 'None' },
          ],
        },
        {
          label: 'Display item',
          key: 'displayItem',
          control: 'choice',
          choices: [
            { value: 'chat-facebook', label: 'Chat, Facebook' },
            { value: 'feed-facebook', label: 'Feed, Facebook' },
          ],
        },
        { label: 'Show title', key: 'showTitle', ...unused, control: 'toggle' },
        { label: 'Show text', key: 'showText', control: 'toggle' },
        { label: 'Show image', key: 'showImage', control: 'toggle' },
        { label: 'Show video', key: 'showVideo', control: 'toggle' },
        { label: 'Show audio', key: 'showAudio', control: 'toggle' },
        { label: 'Show mic', key: 'showMic', control: 'toggle' },
        { label: 'Show DM participants', key: 'showDmParticipants', ...unused, control: 'toggle' },
        {
          label: 'Engager',
          key: 'engagerId',
          control: 'choice',
          // A function, so that the choices follow the engagers as they arrive. Until then the
          // list holds just the entry for null, with which a room has no engager.
          choices: () => [...(this.engagers() ?? []), { value: null, label: 'Null' }],
        },
      ],
    },
  ];
  /**
   * Built from the tabs above, so the order of these fields matters: rulesOf() would get undefined
   * if the form came first.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));

  /**
   * The id serves twice, for the kind of room and for the room itself, which gives the first room
   * of this kind. Without an id the result is falsy, and the template leaves out the whole
   * section, including the hint from lacks().
   */
  protected readonly address = computed(() => {
    const id = this.draft.id();
    return id && roomAddress(id, id);
  });

  /** A new one is stored with its name alone, and members would find an empty page. */
  protected readonly lacks = computed(() => {
    // Reads the draft rather than the stored record, so the hint changes as soon as a field does.
    const { displayItem, showText, showImage, showVideo, showAudio, showMic } = this.draft.record();
    // Comes first because without a display item RoomMessagesComponent draws no messages, whatever
    // can be sent. With 'chat-facebook' and all five switches off, the second hint appears;
    // switching on showText alone gives null and removes it.
    if (!displayItem) return 'Members see no messages there until you choose a "Display item".';
    if (showText || showImage || showVideo || showAudio || showMic) return null;
    return 'Members can only read there until you switch on what they can send, as "Show text".';
  });

  protected async copy(address: string) {
    // The toast waits for the outcome, so it doesn't claim a copy that failed.
    if (await this.feedback.copied(address)) await this.feedback.presentToast('Copied', 1000);
  }
}
