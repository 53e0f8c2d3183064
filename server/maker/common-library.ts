import type { Business } from '../business.ts';
import { addApps } from './apps.ts';
import { addLibraryFiles } from './library-files.ts';
import { addLibraryLine } from './library-line.ts';

/** One library for the apps of several installations: here for others, or in another one for this app. */
export async function addCommonLibrary(business: Business) {
  await addApps(business);
  addLibraryFiles(business);
  addLibraryLine(business);
}
