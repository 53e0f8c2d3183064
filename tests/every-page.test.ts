import { journey } from './browser.ts';
import { type Party, everywhere } from './everywhere.ts';

const parties: Party[] = [{ guest: 4 }, { member: 4 }, { staff: 4, manager: 1 }];

for (const width of [360, 1280]) {
  for (const party of parties) {
    const names = Object.keys(party).join(' and ');
    const name = `${names}: every page opens at ${width}, fits and keeps nobody out`;
    journey(name, (start) => everywhere(start, { party, width }), {}, 400_000);
  }
}
