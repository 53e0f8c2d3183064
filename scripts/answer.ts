/** Answers what staff have written to the maker, in the chat of the app that runs here: npm run answer -- "Your answer" */
import { tellApp } from './tell-app.ts';

await tellApp('answer', { text: process.argv.slice(2).join(' ') }, () => 'Your answer is in the chat.');
