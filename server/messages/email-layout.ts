/*
 * Builds the markup of mails from paragraphs that go in unescaped, and a button whose label and
 * link are escaped and whose colours `brand` reads from the theme at each call.
 */
import { escape } from '#domain/markup';
import type { Business } from '../business.ts';

/** The business's own colour, and what can be read on it. */
export function brand({ documents }: Pick<Business, 'documents'>) {
  const theme = documents.read('theme/theme')?.['theme'] ?? {};
  // The result lands unescaped in a style attribute, so whatever isn't '#' with three to eight hex
  // digits gives way to the fallback: 'red' for `appprimary` becomes '#23272b'.
  const colour = (value: unknown, otherwise: string) => (/^#[\da-f]{3,8}$/i.test(String(value)) ? String(value) : otherwise);
  return { colour: colour(theme['appprimary'], '#23272b'), contrast: colour(theme['appprimarycontrast'], '#ffffff') };
}

/** How mails look. Every paragraph is markup. */
export const emailLayout = (...paragraphs: string[]) =>
  `<div style="font:16px/1.5 system-ui,sans-serif;color:#222;max-width:480px;margin:0 auto;padding:24px">
${paragraphs.map((markup) => `<p style="margin:0 0 20px">${markup}</p>`).join('\n')}
</div>`;

export function linkButton(business: Pick<Business, 'documents'>, label: string, link: string): string {
  const { colour, contrast } = brand(business);
  const style = `display:inline-block;background:${colour};color:${contrast};padding:12px 24px;border-radius:10px;text-decoration:none`;
  return `<a href="${escape(link)}" style="${style}">${escape(label)}</a>`;
}
