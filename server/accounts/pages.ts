/*
 * Serves the web pages behind the links in mails. `sendPage` wraps a `Page` in the layout with the
 * logo and colours of the business, and the other exports supply such pages, as functions where
 * they depend on a code and as constants where they don't. The forms carry the code in a hidden
 * field and post it back, so the server needs no session to know whose link it is.
 */
import { randomBytes } from 'node:crypto';
import type { FastifyReply } from 'fastify';
import { escape } from '#domain/markup';
import type { Business } from '../business.ts';
import { brand } from '../messages/email-layout.ts';
import { shortestPassword } from './passwords.ts';

interface Page {
  /**
   * Plain text: `sendPage` escapes it, unlike `content` and `script`, which go into the page as
   * they are.
   */
  title: string;
  /** Markup. */
  content: string;
  /** Stands above it in place of the business's own logo. */
  picture?: string | null;
  /**
   * Runs after `sendOnce` in the same script element, below the content, so it finds the elements
   * of the page. Setting `window.onsubmit` here would undo the protection against a second submit.
   */
  script?: string;
  status?: number;
}

/** Prevents a second submit, whose answer would be "already used". */
const sendOnce = `window.onsubmit = () => { window.onsubmit = () => false };`;

/** A small web page for links in mails. It doesn't need the app. */
export function sendPage(business: Business, reply: FastifyReply, { title, content, picture, script = '', status = 200 }: Page) {
  const { settings, documents } = business;
  const { colour, contrast } = brand(business);
  // An empty or missing `picture` falls back to the logo of the theme, and without that the name
  // of the app stands there as text.
  const logo = picture || documents.read('theme/images')?.['images']?.['signinlogo'];
  // New for each answer. The policy below lets only the style and script elements with this value
  // work, so inline event handlers or `style` attributes in a page's `content` would have no
  // effect.
  const nonce = randomBytes(16).toString('base64');
  const head = logo ? `<img src="${escape(String(logo))}" alt="${escape(settings.appName)}">` : escape(settings.appName);
  // The address of these pages can contain a code that opens an account. Hence no referrer passes
  // it on to the hosts of images or to linked pages, and no cache keeps the answer. Images may
  // come from anywhere, as the logo can be any address.
  return reply
    .code(status)
    .headers({
      'content-security-policy': `default-src 'none'; style-src 'nonce-${nonce}'; script-src 'nonce-${nonce}'; img-src * data:; form-action 'self'; frame-ancestors 'none'; base-uri 'none'`,
      'referrer-policy': 'no-referrer',
      'cache-control': 'no-store',
    })
    .type('text/html; charset=utf-8').send(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escape(title)} – ${escape(settings.appName)}</title>
<style nonce="${nonce}">
  * { box-sizing: border-box }
  body { margin: 0; padding: 24px 16px; min-height: 100dvh; display: grid; place-content: center; justify-items: stretch;
    grid-template-columns: min(100%, 480px); font: 1rem/1.5 system-ui, -apple-system, 'Segoe UI', Roboto, sans-serif; color: #1f2328; background: #f6f7f7 }
  header { text-align: center; font-weight: 700; margin-bottom: 24px; color: #5c656d }
  header img { max-height: 64px; max-width: 100% }
  main { overflow-wrap: anywhere; background: #fff; border-radius: 14px; padding: 24px; box-shadow: 0 1px 2px #0000000f, 0 4px 16px #0000000d }
  h1 { font-size: 1.5rem; line-height: 1.25; margin: 0 0 12px }
  p { margin: 0 0 24px }
  label { display: block; font-size: 0.875rem; margin-bottom: 4px }
  input[type=email], input[type=password], input[type=text] { width: 100%; font: inherit; padding: 12px 16px; border: 1px solid #858b91; border-radius: 12px; margin-bottom: 16px; background: #fff; color: inherit }
  .check { display: flex; gap: 8px; align-items: center; min-height: 44px; margin-bottom: 12px; font-size: 1rem }
  .check input { width: 20px; height: 20px; margin: 0 }
  button, .button { display: block; width: 100%; min-height: 48px; padding: 12px; border: 0; border-radius: 12px; font: inherit; font-weight: 700; text-align: center;
    text-decoration: none; cursor: pointer; background: ${colour}; color: ${contrast} }
  .button + .button { margin-top: 12px }
  .button.other { background: none; color: inherit; box-shadow: inset 0 0 0 1px #858b91 }
  :focus-visible { outline: 3px solid ${colour}66; outline-offset: 2px }
  .error { color: #b3261e; font-weight: 700 }
</style>
<header>${head}</header>
<main><h1>${escape(title)}</h1>${content}</main>
<script nonce="${nonce}">${sendOnce}${script}</script>
</html>`);
}

/**
 * Takes fixed texts only, since neither value is escaped. The route stands behind the `#`, so the
 * browser doesn't send it to the server: "/signin" becomes "/#/signin".
 */
const toApp = (label: string, route: string) => `<a class="button" href="/#${route}">${label}</a>`;

/**
 * With an `error` the same form comes back with status 400 and the message in it. The address
 * field has no `name` and isn't posted; it is there for password managers, and the code alone says
 * whose account it is. The checkbox stays hidden until the script runs, as it does nothing without
 * it. The script reaches elements by their ids, and `show.firstChild` is the checkbox only as long
 * as no space stands before it in the label.
 */
export const choosePassword = (code: string, email: string, error?: string): Page => ({
  title: 'Choose a password',
  status: error ? 400 : 200,
  content: `
<form method="post" action="/accounts/password">
  <input type="hidden" name="code" value="${escape(code)}">
  <label for="email">For the account</label>
  <input id="email" type="email" value="${escape(email)}" autocomplete="username" readonly>
  <label for="password">New password, at least ${shortestPassword} characters</label>
  <input id="password" name="password" type="password" autocomplete="new-password" minlength="${shortestPassword}" required autofocus>
  ${error ? `<p class="error" role="alert">${escape(error)}</p>` : ''}
  <label class="check" id="show" hidden><input type="checkbox"> Show it</label>
  <button>Save password</button>
</form>`,
  script: `show.hidden = false; show.firstChild.onchange = (event) => { password.type = event.target.checked ? 'text' : 'password' }`,
});

export const passwordChosen: Page = {
  title: 'Your password is set',
  content: `<p>From now on you sign in with it. On your other devices you'll be asked for it too.</p>${toApp('Sign in', '/signin')}`,
};

/** Mail scanners open every link, so a button has to be pressed to confirm. */
export const confirmAddress = (code: string, email: string): Page => ({
  title: 'Confirm your address',
  content: `
<p>Is <b>${escape(email)}</b> your email address?</p>
<form method="post" action="/accounts/address">
  <input type="hidden" name="code" value="${escape(code)}">
  <button>Yes, it's mine</button>
</form>`,
});

export const addressConfirmed: Page = {
  title: 'Thank you',
  content: `<p>Your email address is confirmed. If the app is waiting for you with “Done”, press it now.</p>${toApp('Open the app', '/home')}`,
};

/**
 * One answer for used and expired links alike, with 410 because the same link won't work again.
 */
export const linkTooOld: Page = {
  title: "This link doesn't work any more",
  status: 410,
  content: `<p>It has been used before, or it is too old. You can ask for a new one in the app at any time.</p>${toApp('Open the app', '/home')}`,
};
