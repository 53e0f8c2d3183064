import { escape } from '#domain/markup';

const attributes = (values: Record<string, string>) => Object.entries(values).map(([name, value]) => `${name}="${escape(value)}"`);

/** A badge for the business's own website. */
export function badgeHtml({ label, image, link }: { label: string; image: string; link: string }): string {
  const indent = ' '.repeat(6);
  const [src, href] = attributes({ src: image, href: link });
  // The picture alone leads nowhere, and without a label nobody hears what it says
  const around = attributes({ href: link, 'aria-label': label, style: 'text-decoration:none' }).join(' ');
  return `<a ${around}>${['<img ', `${indent}${src} `, `${indent}${href}>`, indent].join('\n')}</a>`;
}

export interface FrameSettings {
  height: string;
  width: string;
  minWidth: string;
  maxWidth: string;
  minHeight: string;
  maxHeight: string;
  border: string;
  margin: string;
}

/** The app itself in a page of another website. */
export function frameHtml(src: string, its: FrameSettings): string {
  const { width, height } = its;
  const style =
    `border:${its.border}; margin:${its.margin}; display:block; min-width: ${its.minWidth}; max-width: ${its.maxWidth}; ` +
    `min-height: ${its.minHeight}; max-height: ${its.maxHeight}`;
  return `<iframe ${attributes({ src, width, height, frameborder: '0', allow: 'geolocation; camera', style }).join(' ')}></iframe>`;
}
