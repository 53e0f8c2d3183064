/*
 * Adds the elements that let a list go on to pages that still look as their template made them. It
 * rebuilds the earlier page by leaving those elements out, compares it with the stored page and
 * with the library's asset, and gathers a write for each that matches.
 */
import type { ContentPageRecord } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import type { Data, Write } from '#domain/documents';
import { compareValues } from '#domain/queries';
import type { Business } from '../../business.ts';
import type { Template } from './template.ts';

const turns = ({ dynamicLoadMore, dynamicPrevious }: CtaElement) => dynamicLoadMore || dynamicPrevious;

/** The lists of templates once ended after six. Those that nobody has changed go on, in the business and in the library. */
export async function continueLists({ documents, maker }: Business, library: string, templates: readonly Template[]) {
  const here: Write[] = [];
  const offered: Write[] = [];
  for (const { id: template, built } of templates) {
    for (const { id, ctas, dynamicPath, dynamicLimit } of built['content'] as ContentPageRecord[]) {
      if (!ctas.some(turns)) continue;
      // These three fields decide whether a page counts as unchanged. A new heading doesn't keep a
      // page from going on, one edited element does.
      const before = { ctas: ctas.filter((element) => !turns(element)), dynamicPath, dynamicLimit };
      const isAsMade = (stored: Data | null | undefined) =>
        !!stored && Object.entries(before).every(([field, value]) => compareValues(stored[field], value) === 0);
      const [page, asset] = [`content/${id}`, `${library}/assets/${template}-${id}`];
      // Merges the elements alone, so that other fields keep what staff have put there.
      if (isAsMade(documents.read(page))) here.push({ type: 'merge', path: page, data: { ctas } });
      if (isAsMade(maker.read(asset)?.['asset'])) offered.push({ type: 'merge', path: asset, data: { asset: { ctas } } });
    }
  }
  await documents.write(here);
  await maker.write(offered);
}
