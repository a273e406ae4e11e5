import { basename } from 'node:path';
import type { ThumbnailQueue } from './thumbnail-queue.ts';

/** What a preview request finds out about itself on the way. */
export interface PreviewTrace {
  /** "hit": it lay in the cache. "generated": it was made, by this request or one before. */
  outcome: 'hit' | 'generated' | 'miss';
  renderMs: number;
}

/** Reports how long each picture took, when `FERLANE_THUMBNAIL_TIMING` is "1". File names only, never a path. */
export interface PreviewTimer {
  preview<T>(path: string, label: string, find: (trace: PreviewTrace) => Promise<T>): Promise<T>;
  placeholder<T>(path: string, find: () => Promise<T | null>): Promise<T | null>;
}

export function createPreviewTimer(queue: Pick<ThumbnailQueue, 'counts'>, env = process.env): PreviewTimer {
  const isOn = env.FERLANE_THUMBNAIL_TIMING === '1';
  const report = (path: string, text: string) => isOn && console.log(`[thumbnail-timing] ${basename(path)} ${text}`);
  return {
    preview: async (path, label, find) => {
      const [started, trace]: [number, PreviewTrace] = [performance.now(), { outcome: 'miss', renderMs: 0 }];
      const result = await find(trace);
      const total = performance.now() - started;
      const times = `total=${ms(total)} render=${ms(trace.renderMs)} queue=${ms(Math.max(0, total - trace.renderMs))}`;
      const { active, queued } = queue.counts();
      report(path, `${label} ${trace.outcome} ${times} active=${active}/5 queued=${queued}`);
      return result;
    },
    placeholder: async (path, find) => {
      const started = performance.now();
      const result = await find();
      report(path, `placeholder ${result ? 'ok' : 'none'} total=${ms(performance.now() - started)}`);
      return result;
    },
  };
}

const ms = (duration: number) => `${duration.toFixed(1)}ms`;
