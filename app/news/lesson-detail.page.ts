/*
 * Hands one lesson, with its title and film, to the shared item page and projects no text of its
 * own. The heading is empty until the record is there.
 */
import { Component } from '@angular/core';
import type { LessonRecord } from '#domain/maker';
import { ItemPageComponent } from './item-page.component';
import { makersItem } from './makers-item';

/** Plays a lesson. */
@Component({
  selector: 'lesson-detail',
  imports: [ItemPageComponent],
  template: `
    <app-item-page backTo="/lessons/manager" [heading]="lesson.record()?.title ?? ''" [of]="lesson" [film]="lesson.record()?.videoUrl" />
  `,
})
export class LessonDetail {
  protected readonly lesson = makersItem<LessonRecord>('lessons', ({ title }) => `Lesson: ${title}`);
}
