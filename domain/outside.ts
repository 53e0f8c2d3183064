/** Whether an address leads out of the app: to a web page, a call, a message or a map. Scripts are no addresses. */
export const isOutside = (address: string): boolean => /^\s*(https?|mailto|tel|sms|geo):/i.test(address);
