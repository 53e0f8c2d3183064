import { escape } from '#domain/markup';
import { brand } from '../accounts/pages.ts';
import type { Business } from '../business.ts';

/** How mails look. Every paragraph is markup. */
export const emailLayout = (...paragraphs: string[]) =>
  `<div style="font:16px/1.5 system-ui,sans-serif;color:#222;max-width:480px;margin:0 auto;padding:24px">
${paragraphs.map((markup) => `<p style="margin:0 0 20px">${markup}</p>`).join('\n')}
</div>`;

export function linkButton(business: Business, label: string, link: string): string {
  const { colour, contrast } = brand(business);
  const style = `display:inline-block;background:${colour};color:${contrast};padding:12px 24px;border-radius:10px;text-decoration:none`;
  return `<a href="${escape(link)}" style="${style}">${escape(label)}</a>`;
}
