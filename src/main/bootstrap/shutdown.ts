import { rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { DesktopApp } from '../../desktop/types.ts';
import { errorText } from '../../shared/values.ts';
import { settledWithin } from '../platform/settled-within.ts';
import { type ClosableWindow, closeWindows } from '../windows/close-windows.ts';

/** Thousands of files may be waiting for their new titles. */
const SAVES_MS = 5 * 60_000;
/** Then whoever waits for the program to end is told what it waits for. */
const SILENT_SAVES_MS = 3000;
const PREVIEWS_MS = 1500;
const UPLOADS_MS = 5000;
/** For a last look at what the portals have received. */
const LAST_LOOK_MS = 2000;
const CLOSING_MS = 2000;

/** What the shutdown stops, waits for and closes, in this order. */
interface ShutdownWork {
  userData: string;
  /** Ends the uploads; each puts itself back for the next start. */
  stopUploads(): void;
  /** The program's own windows: their pages save what is still being typed as they close. */
  windows(): ClosableWindow[];
  /** After the computer slept, the pages' messages wait until the session is confirmed. */
  confirmSession(): Promise<unknown>;
  /** Saves under way with their file writes, renames and moves. */
  pendingSaves(): Promise<unknown>[];
  /** Says what is still being written; resolves when the user does not want to wait for it. */
  tellOfSaves(): Promise<unknown>;
  /** What the library could not take is tried again, and given up only if the user says so. */
  settleUnsaved(): Promise<void>;
  /** Stops timers, conversions and checks; none of it waits. */
  stop(): void;
  pendingPreviews(): Promise<unknown>[];
  pendingUploads(): Promise<unknown>[];
  /** Ends child processes and closes stores; the library comes last. */
  close: (() => unknown)[];
}

interface Shutdown {
  /** True from the first quit request on. */
  isShuttingDown(): boolean;
  /** From now on a quit request cleans up first. */
  install(work: ShutdownWork): void;
}

/** The first quit request is cancelled, everything is brought to an end in bounded time, then the program quits. */
export function createShutdown(app: Pick<DesktopApp, 'on' | 'quit'>): Shutdown {
  let state: 'running' | 'cleaning' | 'clean' = 'running';
  return {
    isShuttingDown: () => state !== 'running',
    install: (work) => {
      app.on('before-quit', (event) => {
        if (state === 'clean') return;
        event.cancel();
        if (state === 'cleaning') return;
        state = 'cleaning';
        cleanUp(work)
          .catch((error) => console.warn('Could not finish the clean-up on quit:', errorText(error)))
          .finally(() => {
            state = 'clean';
            app.quit();
          });
      });
    },
  };
}

async function cleanUp(work: ShutdownWork): Promise<void> {
  const { userData, stopUploads, stop, pendingPreviews, pendingUploads, close } = work;
  // Before any window goes: an upload through a web portal would take that for the user's doing.
  attempt(stopUploads);
  await settledWithin(pendingUploads(), LAST_LOOK_MS);
  await closeWindows(work.windows());
  await work.confirmSession().catch(() => {});
  await nextTurn();
  attempt(stop);
  const saves = work.pendingSaves();
  await settledWithin(saves, SILENT_SAVES_MS);
  await Promise.race([settledWithin(saves, SAVES_MS), untilRefused(work.tellOfSaves)]);
  // By then it is known what has failed.
  await nextTurn();
  await attempt(work.settleUnsaved, (error) => console.warn('Unable to ask for unsaved changes:', errorText(error)));
  await settledWithin(pendingPreviews(), PREVIEWS_MS);
  await settledWithin(pendingUploads(), UPLOADS_MS);
  await settledWithin(
    close.map((step) => attempt(step)),
    CLOSING_MS,
  );
  for (const cache of ['thumbnails', 'heic-previews']) {
    attempt(
      () => rmSync(join(userData, cache), { recursive: true, force: true }),
      (error) => console.warn(`Unable to clear ${cache} on quit:`, errorText(error)),
    );
  }
  await rm(join(userData, 'video-playback'), { recursive: true, force: true }).catch((error) =>
    console.warn('Unable to clear video-playback on quit:', errorText(error)),
  );
}

async function untilRefused(tell: () => Promise<unknown>): Promise<void> {
  try {
    await tell();
  } catch (error) {
    console.warn('Unable to tell of unfinished saves:', errorText(error));
    await new Promise(() => {});
  }
}

/** One step that fails must not keep the next ones from running. */
async function attempt(step: () => unknown, onError: (error: unknown) => void = () => {}): Promise<void> {
  try {
    await step();
  } catch (error) {
    onError(error);
  }
}
