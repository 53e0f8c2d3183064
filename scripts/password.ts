/** Gives the link with which somebody who is locked out chooses a new password: npm run password -- me@example.com */
import { tellApp } from './tell-app.ts';

const [email = ''] = process.argv.slice(2);
await tellApp('password', { email }, ({ link }) => `Open this within the next hour, and choose a new password for ${email}:\n${link}`);
