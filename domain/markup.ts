const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** A text that stays what it is in markup, also between quotes. */
export const escape = (text: string) => text.replace(/[&<>"']/g, (sign) => signs[sign]!);
