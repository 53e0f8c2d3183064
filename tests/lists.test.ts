/*
 * Drives a record editor in the browser and compares what ends up in the store, from adding and
 * moving list elements to several people saving at once. Each journey begins by writing the same
 * warm-up record through openWarmUp, whose returned function reads it back at any later time. The
 * page is built once, before the journeys are registered, and they all use that build. The last
 * two journeys write to the record behind the open page, to show that a save merges element by
 * element instead of replacing the lists.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import type { Data } from '#domain/documents';
import { journey, type Start } from './browser.ts';
import { buildPage } from './page-of-ours.ts';
import type { Person } from './person.ts';

const appDir = await buildPage('tests/editors/warm-up.page.ts');
/**
 * The part before the slash is the collection and the rest the id. The raw query below splits it
 * that way.
 */
const path = 'sequences/warm-up';

/**
 * Writes the record whole, so nothing of an earlier state remains, and must run before a page
 * opens it. The ids s0 and s1 are fixed because later checks find the steps by them.
 */
async function openWarmUp({ business }: Start, changes: Data = {}) {
  const steps = ['Stretch', 'Breathe'].map((name, i) => ({ id: `s${i}`, name, minutes: 5, count: 0 }));
  const data = { id: 'warm-up', title: 'Morning', level: 'easy', route: '/home', steps, links: [{ title: 'Home' }], ...changes };
  await business.documents.write([{ type: 'set', path, data }]);
  return () => business.documents.read(path)!;
}

async function save(person: Person) {
  // An earlier save may still show its message. Without waiting for it to go, the last line would
  // be satisfied by the old one before this save is done.
  await person.seeNoMore('Saved warm up');
  await person.tap('Save');
  await person.see('Saved warm up');
}

journey(
  'staff add, edit, duplicate, move and delete the elements of a record',
  async (start) => {
    const stored = await openWarmUp(start);
    const anna = await start.person('staff');
    await anna.tap('Add Step');
    await anna.field('Step name');
    await anna.tap('Add');
    await anna.see('Step name is missing');
    await anna.fill('Step name', 'Jump');
    await anna.tap('Add Sound');
    await anna.fill('Sound name', 'Gong');
    // This first Add closes the sound, and the one after Gong is seen adds the step that holds it.
    await anna.tap('Add');
    await anna.see('Gong');
    await anna.tap('Add');
    await anna.see('5 minutes, 1 sounds');

    // An edited one keeps what was typed, also when that isn't enough to be stored
    await anna.tap('Breathe');
    await anna.fill('Step name', '');
    await anna.tap('Done');
    // The step was closed with an empty name, so the problem is now reported for the whole record,
    // and tapping it leads back to that step.
    await anna.page.locator('app-editor-actions').click();
    await anna.see('Step: Step name is missing');
    await anna.tap('Step 2');
    // The page has a button of this name, too
    await anna.see('Edit Step');
    await anna.tap('Delete');

    await anna.tap('Reorder and duplicate Steps');
    await anna.tap('Duplicate Step 1');
    // The duplicate goes to the end, so the list is Stretch, Jump, Stretch, and one ArrowUp on the
    // second gives Jump, Stretch, Stretch.
    await anna.page.getByRole('button', { name: /^Move Step 2/ }).press('ArrowUp');
    await anna.tap('Home');
    await anna.fill('Title', 'Start');
    await anna.see('Members see "Start".');
    await anna.tap('Done');
    await anna.tap('Level');
    await anna.tap('hard');
    await anna.see('hard!');
    await save(anna);

    const { steps, links, level, levelName } = stored();
    const stretch = { id: 's0', name: 'Stretch', minutes: 5, count: 0 };
    // The ids of added steps are made by the page, so they are taken from the result. Jump has no
    // count, because the page doesn't invent one, while Stretch keeps its 0.
    const jump = { id: steps[0].id, name: 'Jump', minutes: 5, sounds: [{ at: 0, name: 'Gong' }] };
    const duplicate = { ...stretch, id: steps[2].id };
    assert.deepEqual([steps, links, level, levelName], [[jump, stretch, duplicate], [{ title: 'Start' }], 'hard', 'hard!']);
    // The comparison above takes the duplicate's id from the result itself, so it would also pass
    // if both steps shared one.
    assert.notEqual(duplicate.id, stretch.id);
    // What an old record lacks stays away until somebody fills it in, whatever a new one begins with
    const { data } = start.business.db.prepare('SELECT data FROM documents WHERE collection = ? AND id = ?').get(...path.split('/'))!;
    assert.deepEqual(Object.keys(JSON.parse(data as string)).sort(), [
      'id',
      'index',
      'level',
      'levelName',
      'links',
      'route',
      'steps',
      'title',
    ]);
  },
  { appDir },
);

journey(
  'dates, times, colours, sliders and links are stored as they were meant',
  async (start) => {
    // The route starts as null here, so the link typed below has to fill an empty field.
    const stored = await openWarmUp(start, { route: null });
    const anna = await start.person('staff', { width: 1280 });
    await anna.tap('Settings');
    await anna.fill('Begins', '2030-01-02T09:30');
    await anna.fill('Wake up', '06:05');
    await anna.fill('Colour', 'nothing');
    await anna.fill('Place', 'Hall');
    // Text that is no colour is refused with a message, and the picker then replaces it, so
    // '#00ff00' is what gets stored.
    await anna.see('This is no color');
    await anna.page.getByLabel('Pick Colour').fill('#00ff00');
    await anna.page.getByRole('slider').press('ArrowRight');
    await anna.tap('More');
    await anna.fill('Next page', 'https://example.com');
    await anna.tap('Done');
    await save(anna);
    const { begins, wakeUp, colour, volume, route, place } = stored();
    // The typed 09:30 is local time, nine hours ahead of UTC, hence 00:30Z. The time of day is
    // stored without leading zeros, '06:05' as '6:5', and one press of the arrow moves the slider
    // to 1.
    assert.deepEqual(
      [begins, wakeUp, colour, volume, route, place],
      [new Date('2030-01-02T00:30Z'), '6:5', '#00ff00', 1, 'https://example.com', { name: 'Hall' }],
    );
  },
  { appDir },
);

journey(
  'an open element keeps what is typed while others change, move and delete it',
  async (start) => {
    const stored = await openWarmUp(start);
    const { documents } = start.business;
    const write = (steps: Data[]) => documents.write([{ type: 'update', path, changes: [['steps', steps]] }]);
    const anna = await start.person('staff');
    await anna.tap('Stretch');
    await anna.fill('Step name', 'Stretch well');

    const [stretch, breathe] = stored()['steps'];
    // Stretch is open with an unsaved name while it moves from first to last place and gets other
    // minutes and another count.
    await write([{ id: 'new', name: 'Jump', minutes: 1 }, breathe, { ...stretch, minutes: 8, count: 1 }]);
    // Waits until the 8 has reached the open form. Otherwise the next check could pass before the
    // change arrived.
    await anna.page.waitForFunction(() => [...document.querySelectorAll('input')].some(({ value }) => value === '8'));
    assert.equal(await (await anna.field('Step name')).inputValue(), 'Stretch well');
    await anna.tap('Done');
    await save(anna);
    assert.deepEqual(
      stored()['steps'].map(({ id, name, minutes, count }: Data) => [id, name, minutes, count]),
      [
        ['new', 'Jump', 1, undefined],
        ['s1', 'Breathe', 5, 0],
        ['s0', 'Stretch well', 8, 1],
      ],
    );

    await anna.tap('Breathe');
    // Deletes the whole list while Breathe is open. Because Breathe is then edited and saved, it
    // alone comes back, with the 4 minutes typed.
    await write([]);
    await anna.see(/changed or deleted this meanwhile/);
    await anna.fill('Minutes', '4');
    await anna.tap('Done');
    await save(anna);
    assert.deepEqual(
      stored()['steps'].map(({ name, minutes }: Data) => [name, minutes]),
      [['Breathe', 4]],
    );
  },
  { appDir },
);

/** A minute of it is `SECONDS=60 npx node --test tests/lists.test.ts`. */
const seconds = Number(process.env['SECONDS'] ?? 3);

journey(
  'two staff and the backend work on the lists of one record, and nothing is lost',
  async (start) => {
    const stored = await openWarmUp(start);
    const { documents } = start.business;
    const people = await Promise.all([start.person('staff'), start.person('staff', { width: 1280 })]);
    // One deadline for staff and backend, so that they overlap. Staff finish the round they are
    // in, and do at least two.
    const end = Date.now() + 1000 * seconds;

    /** Each edits the step that the other one doesn't, and both add steps and links. */
    const work = async (person: Person, who: number) => {
      // These lists and minutes keep what this person expects to find stored, to be compared with
      // the record at the end.
      const links: string[] = [];
      const steps: string[] = [];
      let minutes = 5;
      for (let round = 1; Date.now() < end || round < 3; round++) {
        // The letter keeps the names of the two apart: A1, A2 for the first and B1, B2 for the
        // second.
        const name = `${'AB'[who]}${round}`;
        await person.tap('Add link');
        await person.fill('Title', name);
        await person.tap('Add');
        await person.tap('Add Step');
        await person.fill('Step name', name);
        await person.tap('Add');
        await person.tap(['Stretch', 'Breathe'][who]!);
        await person.fill('Minutes', String(++minutes));
        await person.tap('Done');
        links.push(name);
        steps.push(name);
        // Every third round deletes the person's oldest step: in round 3 that is A1, and shift()
        // takes it off the expected list as well. The name is matched exactly, so that A1 doesn't
        // also find A10.
        if (round % 3 === 0) {
          await person.page.getByRole('heading', { name: steps.shift()!, exact: true }).first().click();
          // Seeing this field proves that the step is open before Delete is tapped.
          await person.field('Step name');
          await person.tap('Delete');
        }
        await save(person);
      }
      return { links, steps, minutes };
    };
    /** Counts in both steps, as the backend does with the places of a class, and adds a link now and then. */
    let count = 0;
    const own: string[] = [];
    const backend = async () => {
      for (; Date.now() < end; await pause(20)) {
        const { steps, links } = stored();
        // The remainder is 0 at 20, 40 and so on, which adds Own20 and then Own40. The other
        // rounds add no link.
        const added = ++count % 20 ? [] : [{ title: `Own${count}` }];
        own.push(...added.map(({ title }) => title));
        // Counts just in s0 and s1, the steps both people are editing, and passes the others on
        // unchanged.
        const counted = steps.map((step: Data) => (/^s\d/.test(step['id']) ? { ...step, count } : step));
        // Nothing is awaited between reading the record and calling this write, so no other code
        // of this process can change it in between and be overwritten.
        await documents.write([{ type: 'set', path, data: { ...stored(), steps: counted, links: [...links, ...added] } }]);
      }
    };
    const [anna, ben] = await Promise.all([work(people[0]!, 0), work(people[1]!, 1), backend()]);

    const { steps, links } = stored();
    const names = (list: Data[], key: string) => list.map((element) => element[key]).sort();
    // Both sides are sorted, so the order is left open, but a lost, doubled or revived element
    // makes the lists differ.
    assert.deepEqual(names(links, 'title'), ['Home', ...anna.links, ...ben.links, ...own].sort());
    assert.deepEqual(names(steps, 'name'), ['Stretch', 'Breathe', ...anna.steps, ...ben.steps].sort());
    const known = (id: string) => steps.find((step: Data) => step['id'] === id);
    assert.deepEqual([known('s0').minutes, known('s1').minutes], [anna.minutes, ben.minutes]);
    // Both steps must hold the last count, so no save by staff may have put back an older one.
    assert.deepEqual([known('s0').count, known('s1').count], [count, count]);
    console.log(`${anna.links.length + ben.links.length} saves by staff and ${count} by the backend`);
  },
  { appDir },
);
