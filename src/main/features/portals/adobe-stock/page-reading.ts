import type { PortalPage } from '../../../../desktop/types.ts';

/** What the upload page shows at one moment. */
export interface PageReading {
  /** How many files it shows that the portal has. */
  tiles: number;
  /** The texts in the places of files that are still on their way. */
  placeholders: string[];
  alerts: string[];
}

export const readPage = (page: PortalPage): Promise<PageReading> => page.evaluate<PageReading>(script);

const script = `(() => {
  const texts = (selector) => [...document.querySelectorAll(selector)].map((element) => element.innerText.trim());
  const identity = (tile) => {
    const image = tile.querySelector('img');
    return image?.currentSrc || image?.src || tile.getAttribute('data-asset-id') || tile.getAttribute('data-id');
  };
  return {
    tiles: new Set([...document.querySelectorAll('.upload-tile__wrapper')].map(identity).filter(Boolean)).size,
    placeholders: texts('.upload-tile__placeholder'),
    alerts: texts('[role="alert"], [data-t*="error"], .spectrum-Toast').filter(Boolean),
  };
})()`;

/** The portal speaks English or Dutch here. */
const busy = /upload|bezig/i;
const counter = /(\d+)\s+(?:uploads?|bestand(?:en)?)\b/i;
const failure =
  /could not upload|upload failed|upload error|kan niet worden geüpload|upload mislukt|fout bij uploaden/i;

const IDLE_MS = 6000;
const AFTER_RELOAD_MS = 60_000;

export type UploadState = 'waiting' | 'busy' | 'confirmed' | 'lost' | { problem: string };

interface UploadWatch {
  read(reading: PageReading, now: number): UploadState;
  /** The page was loaded anew: what it does not show any more is no sign of an arrival. */
  reloaded(now: number): void;
  /** The page was at work, and shows nothing more of it. */
  seemsDone(): boolean;
}

/** Follows the one file that the page was given. Only a tile beyond those of all earlier files can be its own. */
export function watchUpload(earlierTiles: number): UploadWatch {
  let counted = false;
  let wasBusy = false;
  let isBusy = false;
  let idleSince = 0;
  let reloadedAt = 0;

  const isCountedDown = (remaining: number | null) => {
    counted ||= Boolean(remaining);
    return counted && remaining === 0;
  };
  return {
    reloaded: (now) => {
      reloadedAt ||= now;
    },
    seemsDone: () => wasBusy && !isBusy,
    read: ({ tiles, placeholders, alerts }, now) => {
      const isDown = isCountedDown(remainingIn(placeholders));
      isBusy = placeholders.some((text) => busy.test(text));
      wasBusy ||= isBusy;
      if (isBusy) idleSince = 0;
      else if (wasBusy) idleSince ||= now;
      if (tiles > earlierTiles || (isDown && !reloadedAt)) return 'confirmed';
      const problem = alerts.find((text) => failure.test(text));
      if (problem) return { problem };
      if (reloadedAt) return now - reloadedAt > AFTER_RELOAD_MS ? 'lost' : 'waiting';
      if (idleSince && now - idleSince >= IDLE_MS) return 'confirmed';
      return isBusy ? 'busy' : 'waiting';
    },
  };
}

function remainingIn(placeholders: string[]): number | null {
  const found = counter.exec(placeholders.join(' '));
  return found ? Number(found[1]) : null;
}
