import { computed, inject } from '@angular/core';
import type { AnnouncementRecord, ReleaseRecord } from '#domain/maker';
import { live } from '../core/live';
import { MAKER_DATABASE } from '../platform/hosts';

/** What matters most has the lowest number, and the tenth comes after the ninth. */
const inOrder = (one: AnnouncementRecord, other: AnnouncementRecord) => one.id.localeCompare(other.id, 'en', { numeric: true });

/** The versions of the app, the newest first, each with what is announced of it. */
export function releasesOfMaker() {
  const maker = inject(MAKER_DATABASE);
  const releases = live(() => maker.collection<ReleaseRecord>('releases').orderBy('releaseDate', 'desc'), []);
  const announcements = live(() => maker.collection<AnnouncementRecord>('announcements'), []);
  const all = computed(() => {
    const sorted = announcements().toSorted(inOrder);
    return releases().map((release) => ({ ...release, announcements: sorted.filter(({ versionId }) => versionId === release.id) }));
  });
  return Object.assign(all, {
    loading: () => releases.loading() || announcements.loading(),
    error: () => releases.error() ?? announcements.error(),
  });
}
