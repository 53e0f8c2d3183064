import { type WritableSignal, Injector, Service, inject, runInInjectionContext, signal, untracked } from '@angular/core';
import type { Data } from '#domain/documents';
import { otherAnswers, withField } from '#domain/forms/answers';
import { isShown, optionsOf, settingOf, unanswered } from '#domain/forms/fields';
import { type FormField, type FormRecord, type FormSubmissionRecord, formsPath } from '#domain/forms/form';
import { optionsQuery, withOptions } from '#domain/forms/option-queries';
import { Templates } from '../content/templates.service';
import { AuthService } from '../core/auth.service';
import { type Live, live } from '../core/live';
import { queryOf } from '../platform/documents/query-of';
import { DATABASE } from '../platform/hosts';

/** What is filled in, in the hands of whoever shows it. Fields write their answers into it. */
export type Filling = WritableSignal<FormSubmissionRecord>;

/** What every page with a form asks. */
@Service()
export class FormService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly injector = inject(Injector);
  private readonly templates = inject(Templates);

  private followed?: Live<FormRecord[]>;
  /** Every form, in the order of staff. Most people only open one, so they are followed from the first moment somebody asks. */
  get forms(): Live<FormRecord[]> {
    return (this.followed ??= untracked(() =>
      runInInjectionContext(this.injector, () => live(() => this.database.collection<FormRecord>(formsPath).orderBy('index'), [])),
    ));
  }

  /** The form that a list hands to the page that shows it. */
  readonly selectedForm = signal<FormRecord | null>(null);

  /** Whether the field is shown, with the answers that the others have now. */
  displayForConditionalCheck(field: FormField, fields: readonly FormField[]): boolean {
    return isShown(field, fields, this.auth.mygroups());
  }

  /** What a dictionary holds that its form asks no more, or under another name. */
  otherAnswers(form: FormRecord | null, dictionary: Data | null): FormField[] {
    return form ? otherAnswers(form, dictionary, this.auth.mygroups()) : [];
  }

  /** On slides the button only goes on, until the last one. */
  disableSubmit({ form }: FormSubmissionRecord, onLastSlide = false): boolean {
    if (!form || (form.displaySlides && !onLastSlide)) return false;
    return unanswered(form, this.auth.mygroups()).length > 0;
  }

  /** Gives options to the selects that take them from records. One that can't be read stays without, and the form usable. */
  async checkForDynamicSelectors(filling: Filling, uid?: string | null, rid?: string | null, riid?: string | null): Promise<void> {
    const { render, parameters } = this.templates;
    const asked = { uid: uid ?? untracked(this.auth.uid), rid, riid, parameters: untracked(parameters), render };
    const fill = async (field: FormField) => {
      const query = optionsQuery(field, asked);
      if (!query) return;
      const found = await queryOf(this.database, query).get();
      const give = (now: FormField) => (optionsOf(now).length ? now : withOptions(now, found, render));
      filling.update((submission) => withField(submission, field.id, give));
    };
    const fields = untracked(filling).form?.items ?? [];
    await Promise.all(fields.map((field) => fill(field).catch((error: unknown) => console.error(error))));
  }

  /** The form that asks what stands inside a dictionary or a list. Null where there is none. */
  async subordinateForm(field: FormField): Promise<FormRecord | null> {
    const id = settingOf(field, 'form_id');
    return id ? this.database.collection<FormRecord>(formsPath).doc(id).get() : null;
  }
}
