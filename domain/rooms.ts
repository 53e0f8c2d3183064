/** Chat rooms: their names, settings and messages ("interactors" and "interactions"). */

/** The name of a private room: two account ids. */
const ofTwo = /^[A-Za-z0-9]{20},[A-Za-z0-9]{20}$/;

/** Who meets in a room between two people. Null for every other room, whatever it is called. */
export const peopleOfRoom = (room: string): string[] | null => (ofTwo.test(room) ? room.split(',') : null);

/** The room between two people, whichever of them opens it. */
export const roomOfTwo = (one: string, other: string) => [one, other].sort().join(',');

/** Rooms are open to every member, but for those between two people. */
export const isOpenTo = (room: string, uid: string): boolean => peopleOfRoom(room)?.includes(uid) ?? true;

/** `interactorConfigs/{id}`: how rooms of one kind look, and what can be sent there. */
export const newInteractorConfig = () => ({
  id: null as string | null,
  index: 0,
  name: null as string | null,
  fabIcon: null as string | null,
  displayInput: null as 'footer-toolbar' | 'fab-modal' | null,
  displayOrder: null as 'chat' | 'feed' | null,
  displayParticipants: null as 'modal' | 'header-toolbar' | null,
  displayItem: null as 'chat-facebook' | 'feed-facebook' | null,
  showTitle: false,
  showText: false,
  showImage: false,
  showVideo: false,
  showAudio: false,
  showMic: false,
  showDmParticipants: false,
  engagerId: null as string | null,
});

export type InteractorConfigRecord = ReturnType<typeof newInteractorConfig>;

/** `interactions/{id}`: a message or post in a room. */
export interface InteractionRecord {
  id: string | null;
  interactorId: string;
  interactorConfigId: string;
  time: Date;
  senderUid: string;
  senderName: string;
  senderProfileImage: string | null;
  title: string | null;
  text: string | null;
  image: string | null;
  video: string | null;
  audio: string | null;
}

/** `interactorStatus/{room}`: what all in a room share. */
export interface InteractorStatusRecord {
  name: string | null;
  participants: string[];
  typing: string[];
  lastSeen: { uid: string; time: Date }[];
  interactorConfig: string;
}

/** The page with all rooms of a member. */
export const roomsRoute = '/interaction-index';

/** Where a room is found, or one message in it. */
export const roomAddress = (room: string, config: string, message?: string) =>
  `/interactor/${[room, ...(message ? [message] : [])].map(encodeURIComponent).join('/')}?interactor-config=${config}`;
