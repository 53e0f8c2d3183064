const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

/** HTML escaping (against XSS), also safe inside quotes. */
export const escape = (text: string) => text.replace(/[&<>"']/g, (sign) => signs[sign]!);
