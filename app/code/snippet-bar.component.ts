/*
 * Offers buttons that insert ready markup into a code block, after asking for the texts, media or
 * links that a piece needs. The list of buttons is filtered by the field on screen and by the
 * basic mode. Each button runs its own dialog first and then changes the form in a single update,
 * so a cancelled dialog leaves the block as it was. The markup itself comes from the markup
 * module; this class decides where it goes.
 */
import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import type { FieldTree } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { CodeBlock } from '#domain/code-blocks';
import { pickIcon } from '../kit/icon-field.component';
import { pickMedia } from '../kit/media/pick-media';
import { Overlays } from '../platform/overlays/overlays.service';
import { pickLinks } from '../kit/links/pick-links';
import * as markup from './markup';

interface Snippet {
  /**
   * Not unique: two entries are called "Card" and differ only in icon and in whether a picture is
   * asked for. The template therefore tracks the buttons by position.
   */
  label: string;
  icon: string;
  /** Where it is offered; without it, in both. */
  only?: 'html' | 'header';
  /**
   * Left out while the bar is in basic mode.
   */
  advanced?: true;
  run: () => Promise<unknown>;
}

/**
 * With "A" as the piece and "B" as the text, this gives "A", a blank line, then "B". A null text
 * counts as empty.
 */
const before = (piece: string, text: string | null) => `${piece}\n\n${text ?? ''}`;
const after = (text: string | null, piece: string) => `${text ?? ''}\n\n\n${piece}`;

/** Pieces of markup that staff put into a block without writing them. */
@Component({
  selector: 'app-snippet-bar',
  imports: [IonButton, IonIcon],
  template: `
    @for (snippet of snippets(); track $index) {
      <ion-button size="small" fill="outline" color="medium" (click)="snippet.run()">
        <ion-icon slot="start" [name]="snippet.icon" aria-hidden="true" />{{ snippet.label }}
      </ion-button>
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--space-8);
      overflow-x: auto;
      margin: 0 calc(-1 * var(--space-16)) var(--space-8);
      padding: 0 var(--space-16);
      scrollbar-width: none;
    }
    ion-button {
      flex: none;
    }
  `,
})
export class SnippetBarComponent {
  private readonly overlays = inject(Overlays);

  readonly form = input.required<FieldTree<CodeBlock>>();
  /** The field that is on screen. */
  readonly into = input.required<'html' | 'header'>();
  readonly basic = input(false, { transform: booleanAttribute });

  /**
   * It reads a field that is initialised further down. That works because a computed runs only
   * when it is first read, which the template does after construction. With "header" on screen and
   * basic mode on, "YouTube" and "Button" fall away for their field, and "Icon", "Chart" and
   * "Table" for being advanced.
   */
  protected readonly snippets = computed(() =>
    this.all.filter(({ only, advanced }) => (!only || only === this.into()) && !(advanced && this.basic())),
  );

  private readonly all: readonly Snippet[] = [
    { label: 'Header', icon: 'reorder-two', only: 'header', run: () => this.addCollapseHeader() },
    { label: 'Vue', icon: 'logo-vue', run: () => this.addVueApp() },
    { label: 'Card', icon: 'text', run: () => this.addCard(false) },
    { label: 'Card', icon: 'images', run: () => this.addCard(true) },
    { label: 'Image', icon: 'images', run: () => this.put(pickMedia(this.overlays, 'image'), markup.image) },
    { label: 'YouTube', icon: 'logo-youtube', only: 'html', run: () => this.addYoutubeVideo() },
    { label: 'Video', icon: 'videocam', run: () => this.put(pickMedia(this.overlays, 'video'), markup.video) },
    { label: 'Audio', icon: 'mic', run: () => this.put(pickMedia(this.overlays, 'audio'), markup.audio) },
    { label: 'Button', icon: 'code', only: 'html', run: () => this.addButton() },
    { label: 'Icon', icon: 'logo-ionic', advanced: true, run: () => this.put(pickIcon(this.overlays), markup.icon) },
    { label: 'Chart', icon: 'trending-up', advanced: true, run: () => this.addChart() },
    { label: 'Table', icon: 'apps', advanced: true, run: () => this.addTableHtml() },
    ...markup.headings.map((kind) => ({ label: kind.name.trim(), icon: 'apps', run: () => this.addHeadings(kind) })),
  ];

  /**
   * The callback gets the block as it is at the moment of the update, so edits made while a dialog
   * was open are kept. Only the fields that it returns are replaced.
   */
  private change(changes: (block: CodeBlock) => Partial<CodeBlock>) {
    this.form()().value.update((block) => ({ ...block, ...changes(block) }));
  }

  private atStart(piece: string) {
    this.change(({ html }) => ({ html: before(piece, html) }));
  }

  /** Into the field that is on screen. */
  private async put(picked: Promise<string | null>, piece: (value: string) => string) {
    // Read before waiting, so the piece goes into the field that was on screen at the press, even
    // if another one is shown by the time something is picked.
    const into = this.into();
    const value = await picked;
    if (value) this.change((block) => ({ [into]: before(piece(value), block[into]) }));
  }

  /** What was typed into each field, or null for "Cancel". */
  private async ask(header: string, fields: Record<string, string>, yes = 'Okay'): Promise<Record<string, string> | null> {
    const { data, role } = await this.overlays.ask({
      header,
      inputs: Object.entries(fields).map(([name, placeholder]) => ({ name, placeholder })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: yes, role: 'add' },
      ],
    });
    // An empty object still counts as a yes, because it is truthy. Questions without fields rely
    // on this: they only test for null.
    return role === 'add' ? (data?.values ?? {}) : null;
  }

  private async addCollapseHeader() {
    if (!(await this.ask('Add condense header?', {}, 'Add'))) return;
    const { header, html, tags } = markup.collapsingHeader;
    // The header is replaced, whereas the markup goes in front of the existing html and the tags
    // are added after the existing ones.
    this.change((block) => ({ header, html: before(html, block.html), meta: [...(block.meta ?? []), ...tags] }));
  }

  private async addVueApp() {
    if (!(await this.ask('Add Vue app?', {}, 'Add'))) return;
    const { html, scripts } = markup.vueApp;
    this.change((block) => ({ html: after(block.html, html), scripts: [...(block.scripts ?? []), ...scripts] }));
  }

  private async addCard(withImage: boolean) {
    const typed = await this.ask('Add card?', { title: 'title', subtitle: 'subtitle', text: 'text' });
    if (!typed) return;
    // The picture is asked for only after the texts were confirmed. If none is picked, the card is
    // still added, with null for its image.
    const image = withImage ? await pickMedia(this.overlays, 'image') : null;
    this.atStart(markup.card(typed['title'] ?? '', typed['subtitle'] ?? '', typed['text'] ?? '', image));
  }

  private async addYoutubeVideo() {
    const typed = await this.ask('Add YouTube video?', { src: '..share..embed..copy..paste' });
    if (typed?.['src']) this.atStart(markup.youtube(typed['src']));
  }

  private async addButton() {
    // Each link is put at the start in turn, so the last one ends up on top: picking A and then B
    // leaves B above A. Links without a route are skipped.
    for (const link of await pickLinks(this.overlays)) if (link.route) this.atStart(markup.button(link));
  }

  private async addChart() {
    const typed = await this.ask('Add chart?', { chartId: 'chart-id' });
    if (typed?.['chartId']) this.atStart(markup.chart(typed['chartId']));
  }

  private async addTableHtml() {
    if (!(await this.ask('Add table?', {}))) return;
    // Markup and styles change in one update, so the table never stands in the block without its
    // styles.
    this.change(({ html, styles }) => ({ html: after(html, markup.table.html), styles: after(styles, markup.table.styles) }));
  }

  private async addHeadings(kind: (typeof markup.headings)[number]) {
    const typed = await this.ask('Add heading', { Heading: '' });
    if (typed) this.atStart(`${markup.heading(typed['Heading'] ?? '', kind)}\n`);
  }
}
