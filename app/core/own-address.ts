import { inApp } from '#domain/outside';
import { environment } from '../environment';

const homes = [location.origin, environment.backendURL, ...environment.hostingURLs];

/** A link as staff have stored it. If it is an address of this app, it opens here, where people are signed in, and not in another tab. */
export const ownAddress = <Link extends string | null | undefined>(link: Link): Link => (link ? (inApp(link, homes) as Link) : link);
