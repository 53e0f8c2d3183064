/** Lets another app use the library of the app that runs here: npm run library -- "My Other Studio" */
import { tellApp } from './tell-app.ts';

const name = process.argv.slice(2).join(' ');
await tellApp(
  'library',
  { name },
  ({ url, key }) =>
    `Put these into the settings of "${name}", and start it again. Nobody can read the key a second time.\nLIBRARY_URL=${url}\nLIBRARY_KEY=${key}`,
);
