/** Takes that back: npm run library-end -- "My Other Studio" */
import { tellApp } from './tell-app.ts';

const name = process.argv.slice(2).join(' ');
await tellApp('library-end', { name }, () => `"${name}" can't use the library here any more. What it has offered stays.`);
