import { basename } from 'node:path';
import type { DesktopWindow } from '../../../desktop/types.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { errorText } from '../../../shared/values.ts';

interface AudioSilenceQueue {
  /** Queues the videos among the assets whose sound track was never listened to; nothing waits for them. */
  add(assets: readonly AssetRecord[], window: DesktopWindow | null): void;
  /** Ends the running check without an answer; the queue takes nothing any more. */
  stop(): void;
  /** Settles when nothing is waiting or running. */
  idle(): Promise<void>;
}

interface Dependencies {
  /** Whether every audio track is silent; null when undecided. */
  check(path: string, signal: AbortSignal): Promise<boolean | null>;
  save(asset: AssetRecord, silent: boolean): void;
  /** Tells the window that scanned the video that it is silent. */
  notify(window: DesktopWindow | null, path: string): void;
}

interface Job {
  asset: AssetRecord;
  window: DesktopWindow | null;
}

/** Listens to one video after the other in the background. */
export function createAudioSilenceQueue({ check, save, notify }: Dependencies): AudioSilenceQueue {
  const waiting = new Map<string, Job>();
  const stopped = new AbortController();
  let pass: Promise<void> | null = null;

  const examine = async ({ asset, window }: Job): Promise<void> => {
    try {
      const silent = await check(asset.path, stopped.signal);
      if (silent === null || stopped.signal.aborted) return;
      save(asset, silent);
      if (silent) notify(window, asset.path);
    } catch (error) {
      console.warn(`Unable to check the audio of ${basename(asset.path)}:`, errorText(error));
    }
  };

  const run = async (): Promise<void> => {
    // A map's loop also reaches what is added while it runs.
    for (const [path, job] of waiting) {
      await examine(job);
      waiting.delete(path);
    }
    pass = null;
  };

  return {
    add: (assets, window) => {
      if (stopped.signal.aborted) return;
      for (const asset of assets) if (isUnheard(asset)) waiting.set(asset.path, { asset, window });
      if (waiting.size > 0) pass ??= Promise.resolve().then(run);
    },
    stop: () => {
      stopped.abort();
      waiting.clear();
    },
    idle: () => pass ?? Promise.resolve(),
  };
}

function isUnheard({ isVideo, path, technical }: AssetRecord): boolean {
  return isVideo && Boolean(path) && technical?.hasAudio === true && typeof technical.audioSilent !== 'boolean';
}
