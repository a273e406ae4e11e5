import type { Bridge, PageBridge } from './method.ts';

/** The page's end of the wire, made by the desktop shell in every page that has a bridge. */
export interface PageLink {
  request(name: string, args: unknown[]): Promise<unknown>;
  notify(name: string, args: unknown[]): void;
  /** Answers a function that removes exactly this listener. */
  subscribe(name: string, listener: (...args: never[]) => unknown): () => void;
}

/** Builds the object that the page calls: one function for every method of the list, nothing else. */
export function createPageBridge<B extends Bridge>(bridge: B, link: PageLink): PageBridge<B> {
  const page: Record<string, unknown> = {};
  for (const group of Object.values(bridge)) {
    for (const [name, { kind }] of Object.entries(group)) {
      if (kind === 'request') page[name] = (...args: unknown[]) => link.request(name, args);
      else if (kind === 'notice') page[name] = (...args: unknown[]) => link.notify(name, args);
      else page[name] = (listener: (...args: never[]) => unknown) => link.subscribe(name, listener);
    }
  }
  return Object.freeze(page) as PageBridge<B>;
}
