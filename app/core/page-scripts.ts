import type { CodeScript } from '#domain/code-blocks';

interface Visit {
  elements: HTMLScriptElement[];
  left: boolean;
}

/** Milliseconds before scripts that aren't marked "preload" are loaded. */
const pause = 500;

/**
 * Loads staff's scripts and removes them with their page. They are kept by page, so that leaving one doesn't remove what the next has
 * just loaded.
 */
export class PageScripts {
  private readonly document: Document;
  /** Loads libraries that scripts may use, before the first script. */
  private readonly prepare: () => Promise<void>;
  /** How long a script may hold up those after it, in milliseconds. */
  private readonly patience: number;
  /** What stays until the app is closed, by id. */
  private readonly persistent = new Map<string, Promise<void>>();
  private readonly pages = new Map<object, Visit>();

  constructor(document: Document, prepare = async () => {}, patience = 5000) {
    this.document = document;
    this.prepare = prepare;
    this.patience = patience;
  }

  /** Resolves when the scripts marked "preload" are in. The others follow a little later. */
  async run(scripts: readonly CodeScript[], page: object): Promise<void> {
    const visit = this.visit(page);
    const [first, rest] = [true, false].map((early) => scripts.filter((script) => has(script, 'preload') === early));
    await this.add(first, visit);
    setTimeout(() => void this.add(rest, visit), pause);
  }

  /** Resolves when all are in, one after the other, or their page is left. */
  async inject(scripts: readonly CodeScript[], page: object): Promise<void> {
    await this.add(scripts, this.visit(page));
  }

  private async add(scripts: readonly CodeScript[], visit: Visit): Promise<void> {
    if (scripts.length) await this.prepare();
    for (const script of scripts) {
      if (visit.left) return;
      const waits = attribute(script, 'async') === 'false';
      const id = attribute(script, 'id');
      const stays = id && has(script, 'persistent');
      let loaded = stays ? this.persistent.get(id) : undefined;
      if (!loaded) {
        const element = this.element(script);
        // What couldn't be fetched is tried again at the next opening. Forgotten first, so that nobody who waits finds it
        if (stays) element.addEventListener('error', () => this.forget(id, element), { once: true });
        loaded = this.loaded(element);
        if (stays) this.persistent.set(id, loaded);
        else visit.elements.push(element);
        this.document.head.append(element);
      }
      if (waits) await loaded;
    }
  }

  private forget(id: string, element: HTMLScriptElement): void {
    this.persistent.delete(id);
    element.remove();
  }

  remove(page: object): void {
    const visit = this.pages.get(page);
    if (!visit) return;
    visit.left = true;
    for (const element of visit.elements) element.remove();
    this.pages.delete(page);
  }

  private visit(page: object): Visit {
    let visit = this.pages.get(page);
    if (!visit) this.pages.set(page, (visit = { elements: [], left: false }));
    return visit;
  }

  private element({ inline, attributes }: CodeScript): HTMLScriptElement {
    const element = this.document.createElement('script');
    element.id = `sc${Date.now()}`;
    if (inline) element.text = inline;
    for (const { attribute, value } of attributes ?? []) {
      try {
        element.setAttribute(attribute, value ?? '');
      } catch {
        console.warn(`A script has an attribute with the impossible name "${attribute}".`);
      }
    }
    return element;
  }

  /** Resolves when the script is loaded, has failed, or has taken too long. */
  private loaded(element: HTMLScriptElement): Promise<void> {
    if (!element.src) return Promise.resolve();
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, this.patience);
      const done = () => {
        clearTimeout(timer);
        resolve();
      };
      element.addEventListener('load', done, { once: true });
      element.addEventListener('error', done, { once: true });
    });
  }
}

const has = (script: CodeScript, name: string) => !!script.attributes?.some(({ attribute }) => attribute === name);
const attribute = (script: CodeScript, name: string) => script.attributes?.find((entry) => entry.attribute === name)?.value;
