const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** HTML escaping (against XSS), also safe inside quotes. */
export const escape = (text: string) => text.replace(/[&<>"']/g, (sign) => signs[sign]!);

const names = new Set(
  (
    'a abbr address article aside audio b bdi bdo blockquote body br button caption center cite code col colgroup dd del details dfn div dl dt ' +
    'em embed fieldset figcaption figure font footer form g h1 h2 h3 h4 h5 h6 head header hr html i iframe img input ins kbd label legend li ' +
    'line link main mark meta nav object ol option p path picture pre q rect s samp script section select small source span strike strong style ' +
    'sub summary sup svg table tbody td textarea tfoot th thead time title tr track tt u ul var video wbr circle ' +
    'ion-badge ion-chip ion-icon ion-label ion-note ion-text'
  ).split(' '),
);
const tags = /<(?:!--[^]*?-->|\/?([a-z][a-z\d-]*)(?:[\s/](?:"[^"]*"|'[^']*'|[^"'<>])*)?>)|</gi;
const isTag = (found: string, name?: string) => found !== '<' && (!name || names.has(name.toLowerCase()));

/**
 * Markup in which everything that isn't a whole known tag is text: "a<b", or an address in angle brackets. It isn't safe by that. Staff's
 * own markup may have tags of `anyName`.
 */
export const withTextKept = (markup: string, anyName = false): string =>
  markup.replace(tags, (found, name?: string) => (isTag(found, anyName ? undefined : name) ? found : found.replace('<', '&lt;')));

/** Whether a text was written as markup, so that its own line breaks mean nothing. */
export const isMarkup = (text: string): boolean =>
  /&(#\d+|#x[\da-f]+|[a-z]+\d*);/i.test(text) || [...text.matchAll(tags)].some(([found, name]) => isTag(found, name));
