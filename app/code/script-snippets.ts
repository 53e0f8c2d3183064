/*
 * Holds ready-made JavaScript as plain text, which the script editor offers by name and adds to a
 * script. Nothing inside these texts runs here: only the outer template strings are evaluated,
 * once, when the module loads. That is when the selector for the page on screen and the addresses
 * of the chart libraries are filled in. The three chart snippets share one builder, which wraps a
 * given configuration in the same loading and clean-up steps, while the others are written out in
 * full.
 */
import { libraries } from './libraries.ts';

/**
 * One entry of the list. Both parts are needed: the dialog shows and returns only the name, and
 * the text is looked up again from it.
 */
interface ScriptSnippet {
  /**
   * Label and key in one. The editor takes the first entry whose name equals the chosen radio
   * value, so a name that occurs twice would make the later entry unreachable. Names must stay
   * unique, also when one is reworded.
   */
  name: string;
  /**
   * The source exactly as it is added. It begins with a line break because the editor joins it
   * directly to the existing code: "a();" is followed by the snippet on a new line, not on the
   * same one. Since these are template strings, a backslash or backtick meant for the result has
   * to be escaped. The doubled backslash in the time range pattern comes out as a single one, so
   * that "1893456000000" is matched as digits and turned into a number, while "2030-12-31" is
   * passed on as text.
   */
  text: string;
}

/** Pages that are covered by others stay in the document. */
const onScreen = '.ion-page:not(.ion-page-hidden)';

/** Each function may be defined again: a page's scripts run whenever it is shown. */
const chart = (name: string, parameters: string, config: string, dates = false) => `
function ${name}(${parameters}) {
  setTimeout(async () => {
    if (!window.Chart) await import('./${libraries.chart}');${dates ? `\n    await import('./${libraries.chartDates}');` : ''}
    const canvas = document.getElementById(canvasId);
    if (!canvas) return;
    Chart.getChart(canvas)?.destroy();
    new Chart(canvas, ${config});
  }, 1000);
}`;

/**
 * The dialog offers the entries in this order. Page scripts may run again, so the modal snippet
 * defines its element only if it isn't registered yet; a second definition would throw. The chart
 * builder destroys the chart already on a canvas, since Chart.js refuses a canvas in use. Its last
 * argument adds the import of the date adapter, which the time chart needs for its time axis. In
 * the user ID snippet, a hash of "#/page?uid=7" is split at the question mark and gives "7";
 * without a query, the signed-in user's id is the fallback.
 */
export const scriptSnippets: readonly ScriptSnippet[] = [
  {
    name: 'Main function',
    text: `
async function main() {
  console.log('main');
}
main();`,
  },
  {
    name: 'Http',
    text: `
function httpGetAsync(address, callback) {
  const request = new XMLHttpRequest();
  request.onreadystatechange = () => {
    if (request.readyState === 4 && request.status === 200) callback(request.responseText);
  };
  request.open('GET', address, true);
  request.send(null);
}
httpGetAsync('assets/samples/classes.json', (answer) => console.log(answer));`,
  },
  {
    name: 'Toggle spinner',
    text: `
function toggleSpinner() {
  const spinner = document.querySelector('${onScreen} ion-spinner');
  if (spinner) spinner.style.display = spinner.style.display === 'none' ? '' : 'none';
}`,
  },
  {
    name: 'Return user ID',
    text: `
function returnUid() {
  return new URLSearchParams(location.hash.split('?')[1]).get('uid') || tuvo.userObject?.id;
}`,
  },
  {
    name: 'Database get collection',
    text: `
async function fetchCollection(path, queryData) {
  return tuvo.database.collection(path).get();
}`,
  },
  {
    name: 'Database get doc',
    text: `
async function fetchDoc(path) {
  return tuvo.database.doc(path).get();
}`,
  },
  {
    name: 'Return time range',
    text: `
function returnTimeRange() {
  const parameters = new URLSearchParams(location.hash.split('?')[1]);
  const dateOf = (name) => {
    const text = parameters.get(name);
    if (!text) return null;
    // Milliseconds, or a date such as 2030-12-31
    return tuvo.dates(/^\\d+$/.test(text) ? Number(text) : text).toDate();
  };
  return { start: dateOf('startTime'), end: dateOf('endTime') };
}`,
  },
  {
    name: 'Create table',
    text: `
function fetchTable() {
  return document.querySelector('${onScreen} table');
}
function returnTableHeader(headings) {
  const header = document.createElement('thead');
  const row = header.insertRow();
  for (const heading of headings) {
    const cell = document.createElement('th');
    cell.textContent = heading;
    row.append(cell);
  }
  return header;
}
function returnTableBody(keys, records) {
  const body = document.createElement('tbody');
  for (const record of records) {
    const row = body.insertRow();
    for (const key of keys) row.insertCell().textContent = record[key] || '';
  }
  return body;
}
function tableHandler(headings, keys, records) {
  fetchTable()?.replaceChildren(returnTableHeader(headings), returnTableBody(keys, records));
}`,
  },
  {
    name: 'Create card',
    text: `
function createCard(record, headingKey, subheadingKey, bodyKey) {
  const card = document.createElement('ion-card');
  const header = document.createElement('ion-card-header');
  const part = (tag, key) => {
    const element = document.createElement(tag);
    element.textContent = record[key] ?? key ?? '';
    return element;
  };
  header.append(part('ion-card-title', headingKey), part('ion-card-subtitle', subheadingKey));
  card.append(header, part('ion-card-content', bodyKey));
  return card;
}`,
  },
  {
    name: 'Group check',
    text: `
function isUserInGroup(groupId) {
  return tuvo.groups.some(({ id }) => id === groupId);
}`,
  },
  {
    name: 'Map form submission to JSON',
    text: `
function submissionToJson(submissions, key) {
  return submissions.map(({ form }) => Object.fromEntries(form.items.map((item) => [item[key], item.value])));
}`,
  },
  {
    name: 'Create bar chart',
    text: chart(
      'createBarChart',
      'canvasId, records, xKey, yKey',
      `{
      type: 'bar',
      data: { datasets: [{ data: records, parsing: { xAxisKey: xKey, yAxisKey: yKey } }] },
      options: { plugins: { legend: { display: false } } },
    }`,
    ),
  },
  {
    name: 'Create time chart',
    text: chart(
      'createTimeChart',
      'canvasId, records, timeKey, valueKey',
      `{
      type: 'line',
      data: {
        datasets: [
          {
            data: [...records].sort((a, b) => new Date(a[timeKey]) - new Date(b[timeKey])),
            parsing: { xAxisKey: timeKey, yAxisKey: valueKey },
          },
        ],
      },
      options: {
        plugins: { legend: { display: false } },
        scales: {
          x: { type: 'time', time: { unit: 'quarter', displayFormats: { quarter: 'MMM yyyy' } } },
          y: { beginAtZero: true },
        },
      },
    }`,
      true,
    ),
  },
  {
    name: 'Create pie chart',
    text: chart(
      'createPieChart',
      'canvasId, records, valuesKey, labelsKey',
      `{
      type: 'pie',
      data: {
        labels: records.map((record) => record[labelsKey]),
        datasets: [{ data: records.map((record) => record[valuesKey]) }],
      },
    }`,
    ),
  },
  {
    name: 'Create slides',
    text: `
customElements.whenDefined('swiper-container').then(() => {
  const slides = document.querySelector('${onScreen} app-carousel swiper-container');
  if (!slides) return;
  Object.assign(slides, { initialSlide: 1, speed: 400 });
  slides.swiper?.slideTo(1);
});`,
  },
  {
    name: 'Present alert',
    text: `
async function presentAlertConfirm() {
  const alert = document.createElement('ion-alert');
  Object.assign(alert, {
    header: 'Confirm',
    message: 'Is this what you want?',
    buttons: [
      { text: 'Cancel', role: 'cancel', handler: () => console.log('Cancel') },
      { text: 'Okay', handler: () => console.log('Okay') },
    ],
  });
  document.body.append(alert);
  await alert.present();
}`,
  },
  {
    name: 'Present action sheet',
    text: `
async function presentActionSheet() {
  const sheet = document.createElement('ion-action-sheet');
  Object.assign(sheet, {
    header: 'Album',
    buttons: [
      { text: 'Delete', role: 'destructive', icon: 'trash', handler: () => console.log('Delete') },
      { text: 'Share', icon: 'share', handler: () => console.log('Share') },
      { text: 'Play', icon: 'play', handler: () => console.log('Play') },
      { text: 'Favorite', icon: 'heart', handler: () => console.log('Favorite') },
      { text: 'Cancel', role: 'cancel', icon: 'close', handler: () => console.log('Cancel') },
    ],
  });
  document.body.append(sheet);
  await sheet.present();
}`,
  },
  {
    name: 'Present modal',
    text: `
customElements.get('modal-page') ||
  customElements.define(
    'modal-page',
    class extends HTMLElement {
      connectedCallback() {
        this.innerHTML = \`
          <ion-header>
            <ion-toolbar>
              <ion-title>Modal</ion-title>
              <ion-buttons slot="end"><ion-button onclick="dismissModal()">Close</ion-button></ion-buttons>
            </ion-toolbar>
          </ion-header>
          <ion-content class="ion-padding">What the modal says.</ion-content>\`;
      }
    },
  );
async function presentModal() {
  const modal = document.createElement('ion-modal');
  modal.component = 'modal-page';
  document.body.append(modal);
  await modal.present();
}
async function dismissModal() {
  await document.querySelector('modal-page')?.closest('ion-modal').dismiss();
}`,
  },
];
