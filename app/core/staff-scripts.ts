import { urlOf } from '#domain/outside';

/** Staff's own scripts outlive their page. Once one has run, it may hear whatever is typed in this window, until the app is loaded anew. */
let haveRun = false;

export const scriptsRun = () => void (haveRun = true);
export const haveScriptsRun = () => haveRun;

/** What markup can hold that acts, with no spaces in between. A `<script>` in it never runs. */
const mayAct = /on\w+=|script|<(iframe|frame|object|embed)|&/i;

/** To be told of markup that is shown unchecked: its attributes and frames can run scripts as well. */
export function markupShown(markup: string): void {
  if (haveRun || !mayAct.test(markup.replace(/\s/g, ''))) return;
  const { content } = Object.assign(document.createElement('template'), { innerHTML: markup });
  if ([...content.querySelectorAll('*')].some(acts)) scriptsRun();
}

function acts(element: Element): boolean {
  // Browsers ignore spaces and line breaks in the middle
  const runs = ({ name, value }: Attr) =>
    name.startsWith('on') || name === 'srcdoc' || value.replace(/\s/g, '').toLowerCase().includes('javascript:');
  return isOwnFrame(element) || [...element.attributes].some(runs);
}

/** A page of this app in a frame reaches the one around it. Those of other sites don't. */
function isOwnFrame(element: Element): boolean {
  if (!element.matches('iframe, frame, object, embed')) return false;
  const address = element.getAttribute('src') ?? element.getAttribute('data') ?? '';
  const url = urlOf(address, document.baseURI);
  return !url || !/^https?:$/.test(url.protocol) || url.origin === location.origin;
}
