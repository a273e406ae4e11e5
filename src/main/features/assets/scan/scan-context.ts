import type { DesktopWindow } from '../../../../desktop/types.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { ScanStage } from '../../../../shared/records/folder.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';

/** What a scan tells the page that asked for it. */
interface ScanEvents {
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
  /** When it began to look at files (`performance.now()`): what was saved since counts more than what it reads. */
  since: number;
  /** The remembered answer to the duplicate question, once the user has asked to remember it. */
  duplicateMetadataChoice?: number;
  /** Ends when the user has answered all that the scan had to ask; everything else goes on meanwhile. */
  answered?: Promise<unknown>;
}

/** Where a display batch stands in its scan; progress is counted over all discovered files. */
export interface StageProgress {
  offset: number;
  total: number;
}

export interface BatchProgress extends StageProgress {
  /** Shared by the fingerprint passes of the batch, so that both advance one figure. */
  counter: { value: number };
}

/**
 * Some stages count every file. Figures of one stage that follow each other faster than anybody reads are
 * left out, or ten thousands of them would keep the page from drawing.
 */
const PROGRESS_PAUSE_MS = 50;

export function createScanEvents(
  messages: Pick<PageMessages, 'to'>,
  window: DesktopWindow,
  scan: { directory: string; requestId: string },
  onFirstAssets: (records: readonly AssetRecord[]) => void,
  onAssets: (records: readonly AssetRecord[]) => void,
): ScanEvents {
  let isFirst = true;
  let last = { stage: '', time: 0 };
  let held: (() => void) | null = null;
  const release = () => {
    held?.();
    held = null;
  };
  return {
    count: (count) => messages.to(window, 'onScanCount', { count, ...scan }),
    progress(stage, completed, total) {
      const send = () => messages.to(window, 'onScanProgress', { stage, completed, total, ...scan });
      const now = performance.now();
      if (stage === last.stage && now < last.time + PROGRESS_PAUSE_MS) {
        held = send;
        return;
      }
      if (stage !== last.stage) release();
      held = null;
      last = { stage, time: now };
      send();
    },
    assets(records) {
      if (records.length === 0) return;
      release();
      messages.to(window, 'onScanAssets', { assets: [...records], ...scan });
      onAssets(records);
      if (isFirst) onFirstAssets(records);
      isFirst = false;
    },
  };
}

/** Reads files without telling anybody. */
export const quietScan = (): ScanContext => ({
  events: { count() {}, progress() {}, assets() {} },
  window: null,
  isCancelled: () => false,
  since: performance.now(),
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
