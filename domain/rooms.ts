/** Rooms are open to every member, but for those between two people, whose id holds both. */
export function isOpenTo(room: string, uid: string): boolean {
  const people = room.split(',');
  return people.length === 1 || people.includes(uid);
}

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
