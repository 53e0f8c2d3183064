/*
 * Shows one stored section in two ways: staff get an editor for its elements and styles, and
 * others get the section as members see it. Both views read the same draft, so what is stored from
 * the editor can reach a member's open page. The tabs describe the rows and also yield the form's
 * rules, while the form works directly on the draft's record. Changes to elements ask the draft to
 * save through the list's edited event.
 */
import { Component, inject, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { type ContentPageRecord, newContentPage } from '#domain/content';
import { columnChoices } from '#domain/style-texts';
import { ContentCtaComponent } from '../../app/content/content-cta.component';
import { CtaListComponent } from '../../app/content/staff/cta-list.component';
import { AuthService } from '../../app/core/auth.service';
import { draft } from '../../app/kit/draft';
import { EditorPageComponent } from '../../app/kit/editor-page.component';
import { type EditorTab, rulesOf } from '../../app/kit/field-rows';
import { startEditor } from './start-editor';

/**
 * The first tab has no rows. Its value 'calls' is what the template tests before it puts the
 * element list into the page.
 */
const tabs: readonly EditorTab<ContentPageRecord>[] = [
  { value: 'calls', label: 'Elements' },
  {
    value: 'styles',
    label: 'Styles',
    rows: [
      { label: 'Radius', key: 'sectionRadius', control: 'style', style: 'borderRadius' },
      { label: 'Padding', key: 'sectionPadding', control: 'style', style: 'spacing' },
      {
        label: 'Border',
        key: 'border',
        control: 'style',
        style: 'border',
        custom: 'customCssBorder',
        // Setting a border turns on all four sides, whatever was chosen before. With '1px solid
        // #ff0000' the sides become 'top right bottom left', and with no border they stay as they
        // were.
        also: ({ border, borderSides }) => ({ borderSides: border ? 'top right bottom left' : borderSides }),
      },
      { label: 'Border sides', key: 'borderSides', control: 'style', style: 'borderSides' },
      { label: 'Minimum height', key: 'minimumHeightMd', control: 'style', style: 'minimumHeight', custom: 'customCssMd' },
      { label: 'Heading size', key: 'ctaHeadingSize', control: 'style', style: 'headingSize' },
      { label: 'Image filter', key: 'imageFilterCss', control: 'style', style: 'imageFilter' },
      { label: 'Columns', key: 'ctaDefaultColWidthLg', control: 'choice', choices: columnChoices },
    ],
  },
];

/** The elements and styles of one section, for tests only. Staff edit it, and members see it. */
@Component({
  selector: 'section-crud',
  imports: [ContentCtaComponent, CtaListComponent, EditorPageComponent, FormField, IonContent, IonList],
  host: { class: 'ion-page' },
  template: `
    @if (auth.staff()) {
      <app-editor-page
        heading="Section"
        listRoute="/"
        [draft]="draft"
        [form]="form"
        [texts]="{ added: 'Added section', saved: 'Saved section' }"
        [tabs]="tabs"
        [(tab)]="tab"
      >
        @if (tab() === 'calls') {
          <ion-list><app-cta-list [formField]="form.ctas" [section]="draft.record()" (edited)="draft.save()" /></ion-list>
        }
      </app-editor-page>
    } @else {
      <ion-content><app-content-cta [content]="draft.record()" /></ion-content>
    }
  `,
})
class SectionCrud {
  protected readonly auth = inject(AuthService);
  protected readonly tabs = tabs;
  /**
   * This is bound both ways to the editor page, so a tab chosen there also decides whether the
   * element list is drawn here. It must start with the value of a tab.
   */
  protected readonly tab = signal('calls');
  protected readonly draft = draft<ContentPageRecord>({
    collection: 'content',
    // The id is fixed because this page has no route to take it from. A test has to store its
    // section as 'welcome'.
    id: () => 'welcome',
    fresh: newContentPage,
    changeType: 'content',
  });
  /**
   * Fields are set up from top to bottom, so the draft has to stand above the form that reads its
   * record.
   */
  protected readonly form = form(this.draft.record, rulesOf(tabs));
}

startEditor(SectionCrud);
