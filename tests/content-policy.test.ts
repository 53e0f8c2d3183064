/*
 * Tries out the content policy of the app in a real browser, first what it must allow and then
 * what it must refuse. In the first half, scripts, a request, a frame and a picture each leave a
 * word in a shared list, whose order is compared as well. The second half provokes two violations
 * and reads which directives the browser reports.
 */
import assert from 'node:assert/strict';
import { journey } from './browser.ts';

journey("staff's own code runs in the app, and what it has no use for stays closed", async ({ business, person }) => {
  const member = await person('member', { at: '#/location' });
  await member.isAt('#/location');
  const { page } = member;
  await page.route('https://elsewhere.example/**', (route) => {
    // The other site is answered from here, by path. A path that isn't listed gives undefined, and
    // taking it apart on the next step throws.
    const answers: Record<string, [string, string]> = {
      '/widget.js': ['text/javascript', 'window.ran.push("widget")'],
      '/news': ['application/json', '{}'],
      '/film': ['text/html', '<script>parent.postMessage("film", "*")</script>'],
    };
    const [contentType, body] = answers[new URL(route.request().url()).pathname]!;
    // Without this header the browser would keep the answer to the fetch below from the page, as
    // it comes from another origin.
    return route.fulfill({ contentType, body, headers: { 'access-control-allow-origin': '*' } });
  });

  const ran = await page.evaluate(
    async (picture) => {
      // One list under two names: the inline script and the widget reach it just as a global.
      const ran: string[] = ((window as unknown as { ran: string[] }).ran = []);
      const add = <Name extends keyof HTMLElementTagNameMap>(name: Name, fields: object) =>
        new Promise<string>((resolve) => {
          const element = document.createElement(name);
          // Both events settle the promise, so a blocked element gives "error" instead of leaving
          // the test waiting.
          element.onload = element.onerror = (event) => resolve((event as Event).type);
          document.body.append(Object.assign(element, fields));
        });
      // An inline script runs as soon as it is added but fires no load event, so waiting for this
      // promise would never end.
      void add('script', { text: 'ran.push("inline")' });
      new Function('ran', 'ran.push("template")')(ran);
      await add('script', { src: 'https://elsewhere.example/widget.js' });
      await fetch('https://elsewhere.example/news').then(() => ran.push('news'));
      // Listens before the frame is added, or its message could be missed.
      const film = new Promise<MessageEvent>((resolve) => window.addEventListener('message', resolve, { once: true }));
      void add('iframe', { src: 'https://elsewhere.example/film' });
      ran.push((await film).data);
      ran.push(`picture: ${await add('img', { src: picture })}`);
      return ran;
    },
    `${business.url.replace('localhost', '127.0.0.1')}/assets/icon.svg`,
  );
  assert.deepEqual(ran, ['inline', 'template', 'widget', 'news', 'film', 'picture: load']);

  const closed = await page.evaluate(async () => {
    const refused: string[] = [];
    document.addEventListener('securitypolicyviolation', ({ effectiveDirective }) => refused.push(effectiveDirective));
    document.head.prepend(Object.assign(document.createElement('base'), { href: 'https://elsewhere.example/' }));
    document.body.append(Object.assign(document.createElement('object'), { data: '/assets/icon.svg' }));
    // The violations are reported a little later, so this waits for both before it answers.
    while (refused.length < 2) await new Promise((resolve) => setTimeout(resolve, 20));
    // Had the base element been accepted, this would be the origin of the other site.
    return { refused, base: new URL(document.baseURI).origin };
  });
  assert.deepEqual(closed, { refused: ['base-uri', 'object-src'], base: business.url });
  for (const what of [/base/i, /object|plugin/i]) await member.expectProblem(what);
});
