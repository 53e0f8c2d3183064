import { type WritableSignal, computed } from '@angular/core';
import { keepTyped } from '../../core/keep-typed';

/** What somebody has begun to write in a chat waits there. What a link has put into the field isn't theirs yet. */
export function halfWritten(chat: () => string | null, text: WritableSignal<string>, given: () => string | null = () => null): void {
  keepTyped<{ text: string }>(
    computed(chat),
    () => (text() && text() !== given() ? { text: text() } : null),
    (kept) => text.update((now) => [kept.text, now].filter(Boolean).join('\n')),
  );
}
