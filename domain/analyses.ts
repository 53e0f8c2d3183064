/** What an analysis calls itself in its own address. The message is a teaser, so it always trails off. */
export function headingAndMessage(address: string, maxLength: number): { heading: string; message: string } {
  const params = new URLSearchParams(address.slice(address.indexOf('?') + 1));
  const heading = params.get('heading') || 'Analytics';
  const message = params.get('message');
  return { heading, message: message ? `${message.slice(0, maxLength)}...` : heading };
}
