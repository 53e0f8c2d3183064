/*
 * Builds the HTML, styles and scripts that can be put into a code block, as plain strings with no
 * state. Small helpers indent, center and escape, and the exported pieces are put together from
 * them. Some pieces have parts that depend on each other by id: in `vueApp` the second script
 * finds the first by `vue-load` and waits for its load event if Vue isn't there yet. Its container
 * stays hidden behind the spinner until the app is mounted, so that raw placeholders don't show.
 */
import { escape } from '#domain/markup';
import type { CodeBlock, CodeScript } from '#domain/code-blocks';
import type { RouteLink } from '#domain/menu';
import { libraries } from './libraries.ts';

/** Pieces of markup that staff put into a block, and then make their own. */

const indented = (markup: string, by = 4) => markup.replace(/^(?=.)/gm, ' '.repeat(by));

/**
 * Centers the markup, at full width on small screens and half of the twelve columns from `xl` up.
 * The markup is indented by four spaces to sit inside the column; `indented` passes over empty
 * lines, so they gain no trailing spaces.
 */
const column = (markup: string) => `<ion-row style="justify-content: center">
  <ion-col size="12" size-xl="6">
${indented(markup)}
  </ion-col>
</ion-row>`;

/**
 * The address is escaped because it stands in a quoted attribute, where a quote would end it
 * early. Width and height give the browser the proportions before the picture has loaded, and the
 * style then fits it to its container.
 */
const picture = (url: string) =>
  `<img src="${escape(url)}" alt="..." loading="lazy" width="500" height="500" style="width: 100%; height: auto">`;

/**
 * Without an image, be it null, undefined or empty, the whole line including its break is left
 * out, so no gap remains above the header.
 */
export const card = (title: string, subtitle: string, text: string, image?: string | null) =>
  column(`<ion-card>
${image ? `  ${picture(image)}\n` : ''}  <ion-card-header>
    <ion-card-subtitle>${subtitle}</ion-card-subtitle>
    <ion-card-title>${title}</ion-card-title>
  </ion-card-header>
  <ion-card-content>${text}</ion-card-content>
</ion-card>`);

export const image = (url: string) => `<ion-grid fixed class="ion-no-padding">
  <ion-row>
    <ion-col size="12" class="ion-no-padding">
      ${picture(url)}
    </ion-col>
  </ion-row>
</ion-grid>`;

/**
 * Expects the complete markup of a frame, not an address, and so puts it in as it is.
 */
export const youtube = (frame: string) =>
  column(`<ion-card>
  <div class="videoWrapper">${frame}</div>
</ion-card>`);

/** Without a sound it may begin by itself. */
export const video = (url: string) =>
  column(`<div class="videoWrapper">
  <video controls autoplay muted playsinline preload="auto" style="width: 100%">
    <source src="${escape(url)}">
  </video>
</div>`);

export const audio = (url: string) => `<audio controls>
  <source src="${escape(url)}" type="audio/mpeg">
  Your browser does not support the audio tag.
</audio>`;

/**
 * The route is kept in a data attribute and read from there by the handler, so it never has to be
 * quoted inside the script. A missing title gives an empty label, and a missing icon leaves out
 * its line.
 */
export const button = ({ route, title, icon }: RouteLink) => `<ion-button
  expand="block"
  data-route="${escape(route)}"
  onclick="document.dispatchEvent(new CustomEvent('routeTo', { detail: this.dataset.route }))"
>
${icon ? `  <ion-icon slot="start" name="${escape(icon)}"></ion-icon>\n` : ''}  ${escape(title ?? '')}
</ion-button>`;

export const icon = (name: string) => `<ion-icon name="${escape(name)}"></ion-icon>`;

/**
 * Indentation adds up: the canvas gets four spaces from `column` and two more here, so it ends up
 * six deep inside the grid.
 */
export const chart = (id: string) => `<ion-grid fixed>
${indented(column(`<canvas id="${escape(id)}" style="width: 100%"></canvas>`), 2)}
</ion-grid>`;

/**
 * Each entry is a pair of halves to put around a text. The collapsible title has to stay last,
 * because `collapsingHeader` takes it with `at(-1)`.
 */
export const headings = [
  ...[1, 2, 3, 4, 5].map((level) => ({ name: `Heading ${level}`, before: `<h${level}>`, after: `</h${level}>` })),
  {
    name: 'Collapsible title ',
    before: '<ion-header collapse="condense">\n  <ion-toolbar>\n    <ion-title size="large">',
    after: '</ion-title>\n  </ion-toolbar>\n</ion-header>',
  },
];

/**
 * Level 2 around "News" gives `<h2>News</h2>` inside a centered column.
 */
export const heading = (text: string, { before, after }: (typeof headings)[number]) => column(`${before}${text}${after}`);

/** A large title that shrinks into the page's own header bar while the page is scrolled. */
export const collapsingHeader = {
  header: `<ion-toolbar>
  <ion-title>Header</ion-title>
</ion-toolbar>`,
  html: `${headings.at(-1)!.before}Header${headings.at(-1)!.after}`,
  tags: ['header_translucent', 'content_fullscreen'],
};

/**
 * The styles reach the table only through the id `tableCard`, which keeps them off other tables; a
 * new id has to be changed in both halves. Cells have no background of their own, so the stripes
 * and the hover color of the rows show through.
 */
export const table = {
  html: `<ion-grid fixed>
  <ion-row style="justify-content: center">
    <ion-col size="12" size-xl="10">
      <ion-card id="tableCard">
        <div style="overflow-x: auto">
          <table></table>
        </div>
      </ion-card>
    </ion-col>
  </ion-row>
</ion-grid>`,
  styles: `#tableCard {
  border: 1px solid #dddddd;
}
#tableCard table {
  width: 100%;
  overflow-x: auto;
  border-collapse: collapse;
  white-space: nowrap;
}
#tableCard :is(th, td) {
  min-width: 150px;
  padding: 10px;
  border: 1px solid #dddddd;
  text-align: start;
}
#tableCard th {
  background: #fafafa;
  color: #333333;
  font-size: 16px;
}
#tableCard td {
  color: #767676;
  font-size: 14px;
}
#tableCard tr:nth-child(even) {
  background: #f7f7f7;
}
#tableCard tbody tr:hover {
  background: #eeeeee;
  cursor: pointer;
}`,
};

/** "{{id}}" becomes the page's own id. */
export const vueApp: Pick<CodeBlock, 'html'> & { scripts: CodeScript[] } = {
  html: `<div id="{{id}}-app" hidden>
  <ion-grid fixed>
    <ion-row>
      <ion-col v-for="item in items" size="12" size-md="6">
        <ion-card>
          <img v-bind:src="item.picture" alt="" style="width: 100%">
          <ion-card-header>
            <ion-card-title>{{ item.name }}</ion-card-title>
          </ion-card-header>
          <ion-card-content>
            <ion-button fill="clear" v-on:click="add(item, 'rockets')">🚀 {{ item.rockets }}</ion-button>
            <ion-button fill="clear" v-on:click="add(item, 'stars')">⭐ {{ item.stars }}</ion-button>
            <ion-button fill="clear" v-on:click="add(item, 'thumbs')">👍 {{ item.thumbs }}</ion-button>
            <p>{{ item.description }}</p>
          </ion-card-content>
        </ion-card>
      </ion-col>
    </ion-row>
  </ion-grid>
</div>
<div id="{{id}}-loading" style="padding: 32px; text-align: center">
  <ion-spinner></ion-spinner>
</div>`,
  scripts: [
    {
      inline: '',
      attributes: [
        { attribute: 'id', value: 'vue-load' },
        { attribute: 'persistent', value: 'true' },
        { attribute: 'preload', value: 'true' },
        { attribute: 'src', value: libraries.vue },
      ],
    },
    {
      // It stays no longer than the page, and so starts with every showing
      inline: `async function startVueApp() {
  // The library may still be on its way
  if (!window.Vue) await new Promise((loaded) => document.getElementById('vue-load').addEventListener('load', loaded));
  const container = document.getElementById('{{id}}-app');
  if (!container) return;

  const app = Vue.createApp({
    data: () => ({
      items: [1, 2, 3, 4, 5].map((number) => ({
        picture: 'assets/samples/' + number + '.svg',
        name: 'Item ' + number,
        description: 'A few words about it.',
        rockets: 0,
        stars: 0,
        thumbs: 0,
      })),
    }),
    methods: {
      add(item, counter) {
        item[counter]++;
      },
    },
  });
  app.config.compilerOptions.isCustomElement = (tag) => tag.startsWith('ion-');
  app.mount(container);
  container.hidden = false;
  document.getElementById('{{id}}-loading').hidden = true;
}
startVueApp();`,
      attributes: [{ attribute: 'id', value: 'vue-init' }],
    },
  ],
};
