/** Shown where staff type the address of an analysis, which is a page that they wrote themselves. */
export const exampleAnalysis = '/pages/ID?heading=Name&message=Welcome';

/** Title and teaser of an analysis (an embedded chart page), read from the parameters of its address. The teaser always ends with dots. */
export function headingAndMessage(address: string, maxLength: number): { heading: string; message: string } {
  const params = new URLSearchParams(address.slice(address.indexOf('?') + 1));
  const heading = params.get('heading') || 'Analytics';
  const message = params.get('message');
  return { heading, message: message ? `${message.slice(0, maxLength)}...` : heading };
}
