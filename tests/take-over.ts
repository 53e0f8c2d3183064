import type { Person } from './person.ts';

/** Who is in the set-up installs a template, with everything as it suggests. */
export async function takeOver(owner: Person, industry: string, name: string, asksAbout: string[]) {
  await owner.tap('Template');
  await owner.tap(industry);
  await owner.tap(name);
  await owner.tap('Setup');
  await owner.tap('Begin setup');
  for (const asset of asksAbout) {
    await owner.page.getByRole('heading', { name: asset, exact: true }).waitFor();
    await owner.tap('Confirm');
  }
  await owner.page.getByRole('button', { name: 'Install', exact: true }).click();
  await owner.see(/You have completed the setup wizard/);
}

/** The template for studios. */
export const takeStudioOver = (owner: Person) =>
  takeOver(owner, 'Studio', 'Classes and training', ['Group classes', 'Personal training', 'Studio membership']);
