import { setImmediate as nextTurn } from 'node:timers/promises';
import type { UploadItem } from '../../../../shared/records/upload.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';

const LEAST_PAUSE_MS = 250;

export interface UploadNews {
  /** The queue has changed. Many changes at once become one message; the last one is never left out. */
  broadcastUploadUpdate(): void;
  /** What has become of a file at its agencies. */
  broadcastUploadAssetState(item: TouchedFile): void;
  /** The same for many files, between which others have their turn. */
  broadcastUploadAssetStates(items: readonly TouchedFile[]): Promise<void>;
}

type TouchedFile = Pick<UploadItem, 'sourcePath'>;

interface NewsDependencies {
  messages: Pick<PageMessages, 'toAll'>;
  tellStatuses(path: string): void;
}

/** Tells the pages what the queue does. */
export function createUploadNews({ messages, tellStatuses }: NewsDependencies): UploadNews {
  let isResting = false;
  let isWanted = false;

  function tell(): void {
    isWanted = isResting;
    if (isResting) return;
    isResting = true;
    messages.toAll('onUploadsUpdated');
    setTimeout(() => {
      isResting = false;
      if (isWanted) tell();
    }, LEAST_PAUSE_MS).unref();
  }

  return {
    broadcastUploadUpdate: tell,
    broadcastUploadAssetState: ({ sourcePath }) => tellStatuses(sourcePath),
    async broadcastUploadAssetStates(items) {
      for (const path of new Set(items.map(({ sourcePath }) => sourcePath))) {
        tellStatuses(path);
        await nextTurn();
      }
    },
  };
}
