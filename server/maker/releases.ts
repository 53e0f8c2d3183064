import type { AnnouncementRecord, ReleaseRecord } from '#domain/maker';

interface Release extends Pick<ReleaseRecord, 'version' | 'releaseDate' | 'releaseNotes'> {
  /** What staff should hear of, each with a film if there is one. */
  news: Pick<AnnouncementRecord, 'name' | 'announcementNotes' | 'announcementVideo'>[];
}

/** Every version of the app that staff are told about. Whoever raises the version in package.json adds one here. */
export const releases: Release[] = [
  {
    version: '6.0.13',
    releaseDate: new Date('2027-01-01'),
    releaseNotes: 'Set up your app in eight steps, take over what others have built, and undo what anybody has changed.',
    news: [
      {
        name: 'Learn your app in short films',
        announcementNotes:
          'Each of them takes half a minute and shows one part of the app. You find them under Support, and behind the question mark on every page.',
        announcementVideo: 'assets/lessons/first-steps.mp4',
      },
    ],
  },
];

export const releaseRecords = Object.fromEntries(
  releases.flatMap(({ version, releaseDate, releaseNotes, news }) => {
    const id = `version-${version.replaceAll('.', '-')}`;
    const release: ReleaseRecord = { id, version, releaseDate, releaseNotes, staffVideo: null, isTold: false };
    const announcements = news.map((one, n): AnnouncementRecord => ({ id: `${id}-${n + 1}`, versionId: id, version, ...one }));
    return [[`releases/${id}`, release], ...announcements.map((one) => [`announcements/${one.id}`, one] as const)];
  }),
);
