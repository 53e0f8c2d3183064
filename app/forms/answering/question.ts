import type { Signal } from '@angular/core';
import type { FormField } from '#domain/forms/form';
import { namedNow } from '../../kit/media/member-media.service';
import type { Filling } from '../form.service';

/** What the control of one kind of field works with. The widget around it provides it. */
export abstract class Question {
  abstract readonly item: Signal<FormField>;
  abstract readonly formSubmission: Signal<Filling>;
  /** Whose answers these are, where it isn't the person who is signed in. */
  abstract readonly uid: Signal<string | null | undefined>;
  abstract readonly riid: Signal<string | null | undefined>;
  abstract readonly slide: Signal<boolean>;

  abstract change(part: Partial<FormField>): void;

  /**
   * Stays with its field, also when it comes after the person has gone on. Where an answer is required, a text that was
   * erased, or options that were all let go, are none.
   */
  answer(value: unknown): void {
    const isEmpty = value === '' || (Array.isArray(value) && !value.length);
    this.change({ value: isEmpty && this.item().required ? null : value });
  }
}

/** What a picture or file is called in the library of whoever gives it. */
export const mediaName = ({ formSubmission }: Question) => namedNow(formSubmission()().form?.name ?? '');
