/** Makes pages from a folder of files on somebody's computer. */

import { newCodeBlock } from '../code-blocks.ts';
import { type ContentPageRecord, newContentContainer, newContentPage } from '../content.ts';
import { type CtaElement, newCtaElement } from '../cta-element.ts';
import { type Data, newId } from '../documents.ts';
import { features } from '../collections.ts';
import { newMedia } from '../media.ts';
import { newElementId } from '../element-ids.ts';
import { type MenuEntry, newMenuEntry } from '../menu.ts';
import { newProduct } from '../products.ts';
import { newSegment } from '../segments.ts';
import { type BillingInterval, type SubscribableRecord, newSubscribable } from '../subscriptions.ts';
import {
  type QuickFolderFile,
  fetchContentCollectionName,
  fetchContentIndex,
  fetchContentName,
  fetchContentNameWithoutIndex,
  returnContainerPaymentConfig,
  returnContentByContentContainer,
  returnMediaByContent,
} from './quick-folders.ts';

/** What a folder becomes: its records by path, and where people find them. */
interface QuickContent {
  records: Record<string, Data>;
  /** It has to get its plan at the card provider before it can be stored. */
  subscribable: SubscribableRecord | null;
  features: MenuEntry[];
  utilities: MenuEntry[];
}

/** Once its pictures and videos are stored; each then has their address in `url`. */
export function quickContent(folder: string, files: readonly QuickFolderFile[], location: string | null): QuickContent {
  const { applicable, containerName, productPrice, subscribablePrice, subscribableInterval } = returnContainerPaymentConfig(folder);
  const segment = applicable
    ? newSegment({ id: newId(), name: `${containerName}-${productPrice ? 'purchased' : 'member'}`, publiclyVisible: false })
    : null;
  const members = segment ? [segment.id!] : [];
  const entry = (icon: string, route: string, own: Partial<MenuEntry>): MenuEntry => {
    const open = { platforms: [], authStates: [], requiredGroups: [], restrictedGroups: [] };
    return { ...newMenuEntry([]), ...open, ...newElementId(), title: containerName, icon, route, ...own };
  };

  const container = newContentContainer({
    title: containerName,
    icon: 'list',
    requiredGroups: members,
    backgroundColorOne: null,
    backgroundColorTwo: null,
    backgroundOpacity: null,
  });
  const route = `/content/${container.id}`;
  const entries = returnContentByContentContainer(files, folder);
  const pages = entries.map((first, place) =>
    newContentPage({
      ...plainPage,
      id: newId(),
      index: fetchContentIndex(first) ?? place + 1,
      heading: fetchContentNameWithoutIndex(first),
      topicId: container.id,
      topicTitle: containerName,
      requiredGroups: members,
      content: [{ ...newCodeBlock(), markdown: returnMediaByContent(files, fetchContentName(first), folder).map(markupOf).join('') }],
    }),
  );
  for (const [place, page] of pages.entries()) {
    const next = pages[place + 1];
    page.ctas = [newCtaElement({ ...onwards, ...(next ? { cta: 'Next', route: `/contentdetail/${next.id}` } : { cta: 'Finish', route }) })];
  }

  const product = productPrice
    ? {
        ...newProduct(),
        id: newId(),
        title: containerName,
        price: productPrice,
        basePrice: productPrice,
        icon: 'list',
        instantPurchase: true,
        addToGroup: members,
        restrictedGroups: members,
        onPurchaseRoute: route,
      }
    : null;
  const subscribable = subscribablePrice
    ? {
        ...newSubscribable(),
        id: newId(),
        title: containerName,
        amount: subscribablePrice,
        interval: subscribableInterval as BillingInterval,
        addToGroup: members[0]!,
        restrictedGroups: members,
        linkOnSubscribe: route,
        showUnsubscribe: true,
        availableAt: location,
      }
    : null;

  const media = files
    .filter((file) => file.url && fetchContentCollectionName(file) === folder)
    .map((file) => newMedia({ ...kindOf(file), url: file.url, title: fetchContentName(file) + file.name, group: folder }));
  return {
    records: {
      ...Object.fromEntries(media.map((one) => [`media/${one.id}`, one])),
      ...(segment && { [`${features.segments.items.path}/${segment.id}`]: segment }),
      ...(product && { [`${features.products.items.path}/${product.id}`]: product }),
      ...Object.fromEntries(pages.map((page) => [`${features.pages.items.path}/${page.id}`, page])),
      [`${features.pages.collections.path}/${container.id}`]: container,
    },
    subscribable,
    features: [
      ...(product ? [entry('cart', `/products/${product.id}`, { restrictedGroups: members })] : []),
      ...(subscribable ? [entry('repeat', `/subscriptions/subscribe/${subscribable.id}`, { restrictedGroups: members })] : []),
    ],
    utilities: [entry('list', route, { requiredGroups: members })],
  };
}

const kindOf = ({ type }: QuickFolderFile) => {
  const [kind = 'file', extension = null] = type.split('/');
  return { type: kind, fileExtension: extension };
};

const indent = `\n${' '.repeat(16)}`;

function markupOf({ type, url, text }: QuickFolderFile): string {
  if (text !== undefined) return indent + asMarkup(text);
  if (type.startsWith('video')) {
    const frame = 'width="100%" autoplay="true" autobuffer="true" frameborder="0" allowfullscreen';
    return `${indent}<div class="videoWrapper"><iframe ${frame} src="${url}"></iframe></div>`;
  }
  return type.startsWith('image') ? `${indent}<img src=" ${url}">` : '';
}

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;' };

const hasTag = (text: string) => {
  const tag = text.search(/<\/?[a-z]/i);
  return tag >= 0 && text.includes('>', tag);
};

/** Who wrote no markup meant every sign and every line as it is. */
const asMarkup = (text: string) => (hasTag(text) ? text : text.replace(/[&<]/g, (sign) => signs[sign]!).replace(/\r?\n/g, '<br>'));

const plainPage: Partial<ContentPageRecord> = {
  icon: 'list',
  ctaDisplayType: 'button',
  wrapText: false,
  backgroundOpacity: null,
  dynamicLimit: null,
  mediaLeftRightWidth: null,
  ctaSlidesPerViewSm: null,
  ctaDefaultColWidthSm: null,
  ctaAlignment: null,
  maxLengthHeading: null,
  maxLengthDescription: null,
};

const onwards: Partial<CtaElement> = {
  icon: 'checkmark',
  showCompleteOnCtaClicked: true,
  imageColumn: 12,
  headingSize: '1em',
  descriptionSize: '1em',
  hideCard: true,
  mediaJustify: 'justify-content-center',
  textJustify: 'text-center',
  border: 'none',
};
