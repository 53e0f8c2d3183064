/*
 * Wraps a CodeMirror editor as a control for signal forms. The `value` model and the editor's
 * document are kept in step both ways: typing goes through the update listener into `value`, and a
 * value set from outside goes through an effect into `show`. What `show` dispatches is marked as
 * remote, so that it doesn't come back as typing.
 */
import { Component, DestroyRef, ElementRef, afterNextRender, effect, inject, input, model, output, viewChild } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { indentWithTab } from '@codemirror/commands';
import { css } from '@codemirror/lang-css';
import { html } from '@codemirror/lang-html';
import { javascript } from '@codemirror/lang-javascript';
import { json } from '@codemirror/lang-json';
import { StreamLanguage } from '@codemirror/language';
import { shell } from '@codemirror/legacy-modes/mode/shell';
import { Transaction } from '@codemirror/state';
import { oneDark } from '@codemirror/theme-one-dark';
import { keymap } from '@codemirror/view';
import { EditorView, basicSetup } from 'codemirror';
import { textChange } from '#domain/text-change';

/**
 * Functions, so that a language is only set up when an editor asks for it. They are called without
 * arguments, and their keys are what `language` accepts.
 */
const languages = {
  html,
  css,
  javascript,
  json,
  // Wrapped because the call passes no options, and plain `javascript()` wouldn't read types.
  typescript: () => javascript({ typescript: true }),
  shell: () => StreamLanguage.define(shell),
  text: () => [],
};

export type CodeLanguage = keyof typeof languages;

/** Holds code. It brings along a whole editor: only pages and modals that are loaded on their own may use it. */
@Component({
  selector: 'app-code-field',
  template: `<div #place></div>`,
  styles: `
    div {
      overflow: hidden;
      /* What is left below the header of an editor, and a line of buttons */
      height: var(--code-height, calc(100dvh - 270px));
      min-height: 240px;
      border-radius: var(--card-radius);
      background: #282c34;
    }
  `,
})
export class CodeFieldComponent implements FormValueControl<string | null> {
  readonly value = model<string | null>('');
  readonly touch = output();
  readonly label = input.required<string>();
  readonly language = input.required<CodeLanguage>();
  private readonly place = viewChild.required<ElementRef<HTMLElement>>('place');
  /**
   * Undefined until the first render. The effect may run before that; `show` then does nothing,
   * and the editor starts with the value of that moment.
   */
  private view?: EditorView;

  constructor() {
    afterNextRender(() => {
      this.view = new EditorView({
        parent: this.place().nativeElement,
        // Else its styles go to the control kit's element around it, which doesn't need them
        root: document,
        doc: this.value() ?? '',
        extensions: [
          basicSetup,
          keymap.of([indentWithTab]),
          languages[this.language()](),
          oneDark,
          EditorView.lineWrapping,
          EditorView.theme({ '&': { height: '100%', fontSize: 'var(--text-14)' }, '.cm-scroller': { overflow: 'auto' } }),
          EditorView.contentAttributes.of({ 'aria-label': this.label(), tabindex: '0' }),
          EditorView.domEventHandlers({ blur: () => this.touch.emit() }),
          EditorView.updateListener.of(({ docChanged, state, transactions }) => {
            // Without this check a value set as "a\r\nb" would be overwritten with the editor's
            // "a\nb", though nobody typed.
            if (docChanged && !transactions.some((one) => one.annotation(Transaction.remote))) this.value.set(state.doc.toString());
          }),
        ],
      });
    });
    // The editor gives its text back with "\n" alone. Other line ends would make equal texts look
    // different in `show`.
    effect(() => this.show((this.value() ?? '').replace(/\r\n?/g, '\n')));
    inject(DestroyRef).onDestroy(() => this.view?.destroy());
  }

  /** Applies only the difference, to keep the cursor and the undo history. */
  private show(text: string) {
    const now = this.view?.state.doc.toString();
    if (now === undefined || now === text) return;
    const { start, old, new: insert } = textChange(now, text);
    // Positions count in the old text: with a `start` of 8 characters and an `old` of 1, `insert`
    // replaces 8 to 9. Undo passes over this change, as it isn't the typist's own.
    this.view!.dispatch({
      changes: { from: start.length, to: start.length + old.length, insert },
      annotations: [Transaction.remote.of(true), Transaction.addToHistory.of(false)],
    });
  }
}
