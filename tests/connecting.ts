/**
 * On some machines "localhost" has two addresses, and only one of them answers. Node gives up on each after a quarter of a second, which is
 * over before anybody looks where a machine is busy.
 */

import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';

setDefaultAutoSelectFamilyAttemptTimeout(60_000);
