import type { DesktopWindow } from '../../../../desktop/types.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { ScanStage } from '../../../../shared/records/folder.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';

/** What a scan tells the page that asked for it. */
export interface ScanEvents {
  count(count: number): void;
  progress(stage: ScanStage, completed: number, total: number | null): void;
  assets(records: readonly AssetRecord[]): void;
}

/** One request to read files, as every stage receives it. */
export interface ScanContext {
  events: ScanEvents;
  /** The page's window; null for work without a page. */
  window: DesktopWindow | null;
  isCancelled(): boolean;
  /** The remembered answer to the duplicate question, once the user has asked to remember it. */
  duplicateMetadataChoice?: number;
}

/** Where a display batch stands in its scan; progress is counted over all discovered files. */
export interface StageProgress {
  offset: number;
  total: number;
}

export function createScanEvents(
  messages: Pick<PageMessages, 'to'>,
  window: DesktopWindow,
  scan: { directory: string; requestId: string },
): ScanEvents {
  return {
    count: (count) => messages.to(window, 'onScanCount', { count, ...scan }),
    progress: (stage, completed, total) => messages.to(window, 'onScanProgress', { stage, completed, total, ...scan }),
    assets: (records) => {
      if (records.length > 0) messages.to(window, 'onScanAssets', { assets: [...records], ...scan });
    },
  };
}

/** Reads files without telling anybody. */
export const quietScan = (): ScanContext => ({
  events: { count() {}, progress() {}, assets() {} },
  window: null,
  isCancelled: () => false,
});

/** Holds a scan's events back until its turn; work that runs ahead then tells the page in the usual order. */
export function holdEvents(events: ScanEvents): { events: ScanEvents; release(): void } {
  let held: (() => void)[] | null = [];
  const pass = (send: () => void) => (held ? void held.push(send) : send());
  return {
    events: {
      count: (count) => pass(() => events.count(count)),
      progress: (...progress) => pass(() => events.progress(...progress)),
      assets: (records) => pass(() => events.assets(records)),
    },
    release() {
      const waiting = held ?? [];
      held = null;
      for (const send of waiting) send();
    },
  };
}
