import type { PortalPage } from '../../../../desktop/types.ts';
import { inPage, marked } from './page-scripts.ts';

/** One file on a batch's page. */
export interface FileCard {
  /** All that the card says, in view or as the title or label of a part. */
  text: string;
  /** The portal is still receiving or working on the file. */
  isLoading: boolean;
}

export const readCards = (page: PortalPage): Promise<FileCard[]> =>
  page.evaluate<FileCard[]>(
    inPage(`
      const labelOf = (element) => element.title || element.getAttribute('aria-label');
      return all('${marked('item-card')}').map((card) => ({
        text: [card.innerText, ...all('[title], [aria-label]', card).map(labelOf)].join(' '),
        isLoading: !!card.querySelector('${marked('ghost-loader')}'),
      }));
    `),
  );

/**
 * The files that the page shows whole. A name also occurs in longer ones ("sunset.jpg" in "beach-sunset.jpg"): a card
 * belongs to the longest name of the batch that it holds.
 */
export function receivedNames(cards: FileCard[], batchNames: string[]): Set<string> {
  const longestFirst = [...new Set(batchNames)].sort((one, other) => other.length - one.length);
  const nameOf = ({ text }: FileCard) => longestFirst.find((name) => text.includes(name));
  const received = new Set<string>();
  for (const card of cards) {
    const name = card.isLoading ? undefined : nameOf(card);
    if (name) received.add(name);
  }
  return received;
}
