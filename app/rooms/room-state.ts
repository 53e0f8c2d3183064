import { computed, effect, inject } from '@angular/core';
import { arrayRemove, arrayUnion, type Data } from '#domain/documents';
import { type InteractorConfigRecord, type InteractorStatusRecord, isOpenTo } from '#domain/rooms';
import { AuthService } from '../core/auth.service';
import { live, onScreen } from '../core/live';
import { PeopleService } from '../core/people.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';

export type RoomState = ReturnType<typeof roomState>;

/** What all in a room share: who takes part, and who is typing. Everybody changes only what is said of themselves. */
export function roomState(room: () => string, config: () => InteractorConfigRecord | null | undefined) {
  const auth = inject(AuthService);
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const people = inject(PeopleService);
  const shown = onScreen();

  const isOpen = computed(() => !!auth.uid() && isOpenTo(room(), auth.uid()!));
  const record = computed(() => (isOpen() ? database.doc<InteractorStatusRecord>(`interactorStatus/${room()}`) : null));
  const statusObject = live(record);
  const isThere = computed(() => !!statusObject());
  const participants = computed(() => statusObject()?.participants ?? []);
  const joinGroup = computed(() => isThere() && !participants().includes(auth.uid()!));

  const change = (changes: Data) => record()!.update({ ...changes, interactorConfig: config()!.id });
  /** What isn't worth a word when it fails. */
  const note = (write: Promise<unknown>) => void write.catch((error: unknown) => console.warn(error));

  effect(() => {
    const its = config();
    if (!its || !record() || statusObject() !== null) return;
    const { name, id: interactorConfig } = its;
    note(record()!.set({ name, participants: [auth.uid()], typing: [], lastSeen: [], interactorConfig }));
  });
  effect((onCleanup) => {
    const uid = auth.uid();
    const its = record();
    if (!its || !config()?.id || !isThere() || !shown()) return;
    const { id: interactorConfig } = config()!;
    const gone = new AbortController();
    const lastSeen = () => [{ uid, time: new Date() }];
    const enter = () => note(its.update({ lastSeen: lastSeen(), interactorConfig }));
    const leave = () => note(its.update({ lastSeen: lastSeen(), typing: arrayRemove(uid) }));
    enter();
    // Phones close apps without leaving the page
    document.addEventListener('visibilitychange', () => (document.hidden ? leave() : enter()), { signal: gone.signal });
    onCleanup(() => {
      gone.abort();
      leave();
    });
  });

  return {
    /** What is on the screen has been read. */
    setLastSeen() {
      if (isThere()) note(record()!.update({ lastSeen: [{ uid: auth.uid(), time: new Date() }] }));
    },
    /** Whether this person may be here at all. */
    isOpen,
    statusObject,
    /** Those whose names are known by now, in the order in which they came. */
    participants: computed(() => people.byId(participants())),
    typing: computed(() => {
      const others = new Set(participants().filter((uid) => uid !== auth.uid()));
      return people.byId((statusObject()?.typing ?? []).filter((uid) => others.has(uid)));
    }),
    /** Whether this person could join. */
    joinGroup,
    joinGroupChat: () => feedback.saved(change({ participants: arrayUnion(auth.uid()) })),
    exitGroupChat: () => feedback.saved(change({ participants: arrayRemove(auth.uid()) })),
    setTyping(on: boolean) {
      if (isThere() && config()) note(change({ typing: (on ? arrayUnion : arrayRemove)(auth.uid()) }));
    },
    async saveName(name: string) {
      if (await feedback.saved(change({ name }))) await feedback.presentToast('Saved name', 2000);
    },
  };
}
