/*
 * Keeps what is being written in a room as signals: the text, one attachment for each media kind
 * and the running recording. Chosen files and recordings both go through attach(), which shows a
 * local preview at once and adds the url when the upload is done. send() empties the draft and
 * hands the message to SendingService, and an effect merges in again whatever comes back unsent.
 * It uses inject() and effect(), so it has to be called in an injection context.
 */
import { DestroyRef, computed, effect, inject, signal, untracked } from '@angular/core';
import type { InteractionRecord, InteractorConfigRecord } from '#domain/rooms';
import { toldName } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { keepTyped } from '../../core/keep-typed';
import { onScreen } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { SendingService } from '../../kit/chat/sending.service';
import { MemberMediaService, namedNow } from '../../kit/media/member-media.service';
import { chooseFile } from '../../platform/files/device-files';
import { type Recording, record } from '../../platform/phone/microphone';
import { type MediaKind, chatOf, mediaKinds } from '../message';

interface Attached {
  /** Where it can be seen on this device until it is stored. */
  preview: string;
  /** Null while it is being uploaded. */
  url: string | null;
}

export type RoomDraft = ReturnType<typeof roomDraft>;

/** What somebody is about to say in a room: words, pictures, films and sounds. */
export function roomDraft(room: () => string, config: () => InteractorConfigRecord | null | undefined) {
  const auth = inject(AuthService);
  const feedback = inject(UiFeedbackService);
  const library = inject(MemberMediaService);
  const sending = inject(SendingService);

  const text = signal('');
  const media = signal<Partial<Record<MediaKind, Attached>>>({});
  const recording = signal<Recording | null>(null);
  /** The press that the microphone listens for. It takes a moment, or as long as somebody thinks about allowing it. */
  let pressed: object | null = null;
  const attached = computed(() => mediaKinds.filter((kind) => media()[kind]));
  // Any attachment without a url counts, so one slow film holds back the whole message.
  const uploading = computed(() => attached().some((kind) => !media()[kind]!.url));
  const offered = computed(() => ({
    text: !!config()?.showText,
    image: !!config()?.showImage,
    video: !!config()?.showVideo,
    audio: !!config()?.showAudio,
    mic: !!config()?.showMic,
  }));

  const remove = (kind: MediaKind) => media.update(({ [kind]: _, ...others }) => others);
  const clear = () => {
    text.set('');
    media.set({});
  };

  effect(() => {
    // What couldn't be sent is there again
    for (const back of sending.takeBack<InteractionRecord>(chatOf(room()))) {
      // What came back stands before what was typed since: "Hello" and "you" become two lines.
      // Empty parts are dropped, so no stray line break appears.
      text.update((now) => [back.text, now].filter(Boolean).join('\n'));
      for (const kind of mediaKinds) {
        const url = back[kind];
        // Spreading the present media last lets a newer attachment of the same kind win over the
        // returned one.
        if (url) media.update((now) => ({ [kind]: { preview: url, url }, ...now }));
      }
    }
  });
  // Leaves out media without a url, since their preview address means nothing after the page is
  // reloaded. Null stands for nothing to keep.
  const written = () => {
    const stored = Object.entries(media()).filter(([, { url }]) => url);
    return text() || stored.length ? { text: text(), media: Object.fromEntries(stored) } : null;
  };
  keepTyped(
    computed(() => chatOf(room())),
    written,
    (kept) => {
      // What is already in the draft wins over what was kept, here and for the media below.
      text.update((now) => now || kept.text);
      media.update((now) => ({
        ...Object.fromEntries(Object.entries(kept.media).map(([kind, { url }]) => [kind, { preview: url!, url }])),
        ...now,
      }));
    },
  );
  const shown = onScreen();
  effect(() => {
    // Untracked, since stopRecording() reads the recording signal and would otherwise make this
    // effect run at each start of a recording.
    if (!shown()) untracked(() => void stopRecording());
  });
  inject(DestroyRef).onDestroy(() => {
    // A microphone that is still being opened finds its press gone and is stopped at once. Unlike
    // stopRecording(), this attaches nothing.
    pressed = null;
    void recording()?.stop();
  });

  async function attach(kind: MediaKind, file: File) {
    if (!(await library.fits(file))) return;
    // This very object marks the upload. If picture A is replaced by B while A is being stored,
    // the place holds B's object, the comparison below fails and A's url is dropped.
    const chosen: Attached = { preview: URL.createObjectURL(file), url: null };
    media.update((all) => ({ ...all, [kind]: chosen }));
    const url = await library.store(file, { type: kind, name: namedNow(config()?.name ?? ''), inBackground: true });
    // Another one may stand there by now, or none
    if (media()[kind] !== chosen) return;
    if (url) media.update((all) => ({ ...all, [kind]: { ...chosen, url } }));
    else remove(kind);
  }

  async function startRecording() {
    // Stays set from the press until the recording stops or fails, so a second press can't open
    // the microphone twice.
    if (pressed) return;
    const press = (pressed = {});
    try {
      const begun = await record();
      if (pressed === press) recording.set(begun);
      else await begun.stop();
    } catch (error) {
      console.warn(error);
      if (pressed !== press) return;
      pressed = null;
      await feedback.presentToast('The microphone can’t be used. Please allow it in the settings of this device.', 3000);
    }
  }

  /** What was said until then goes along with the message. */
  async function stopRecording() {
    // Taken out before the signal is cleared, and cleared before waiting: a second call meanwhile
    // finds null and attaches nothing.
    const under = recording();
    pressed = null;
    recording.set(null);
    const heard = await under?.stop();
    if (heard?.size) await attach('audio', heard);
  }

  return {
    text,
    media: media.asReadonly(),
    attached,
    uploading,
    /** What can be sent in this room. */
    offered,
    offersAny: computed(() => Object.values(offered()).some(Boolean)),
    isRecording: computed(() => !!recording()),
    ready: computed(() => !!text() || attached().length > 0),
    clear,
    remove,

    async choose(kind: MediaKind) {
      const file = await chooseFile(`${kind}/*`);
      if (file) await attach(kind, file);
    },

    startRecording,
    stopRecording,

    /** Tells whether it has arrived. Until then it stands among the messages. */
    send(): Promise<boolean> {
      const member = auth.userObject();
      // The draft stays untouched in this case, so nothing written is lost.
      if (!member || uploading()) return Promise.resolve(false);
      const urlOf = (kind: MediaKind) => media()[kind]?.url ?? null;
      // Has to be built before clear(), which empties the signals that text and urls are read
      // from. The config must be loaded by now, as its id is taken without a check.
      const message: InteractionRecord = {
        id: null,
        interactorId: room(),
        interactorConfigId: config()!.id!,
        time: new Date(),
        senderUid: member.uid,
        senderName: toldName(member) || 'Member',
        senderProfileImage: member.photo ?? null,
        title: null,
        text: text() || null,
        image: urlOf('image'),
        video: urlOf('video'),
        audio: urlOf('audio'),
      };
      clear();
      return sending.send(chatOf(room()), 'interactions', message);
    },
  };
}
