import { setTimeout as wait } from 'node:timers/promises';
import type { TransferClient } from '../../../integrations/transports/types.ts';

/** What the queue knows beyond the library, for as long as the program runs. */
export interface QueueState {
  uploadsPaused: boolean;
  /** Raised by every pause and sign-out: an upload that sees another one has been stopped, even if all goes on again. */
  uploadPauseGeneration: number;
  /** Since when the internet is away. */
  internetOutageSince: string | null;
  /** The program quits: whoever is stopped now was not paused by the user. */
  isEnding: boolean;
}

/** A job number, or the name of a metadata table. */
type UploadKey = number | string;

export interface UploadTask {
  id: number;
  agency: string;
  mediaKind: 'photo' | 'video';
  /** Since when it waits for the first word of its server; absent while it does not. */
  awaitsServerSince?: number;
  /** The server has all of the file, and only gives it its name: the next one may get ready. */
  isSent?: true;
}

const SILENCE_MS = 3000;
const LOOK_AGAIN_MS = 250;

/** Nothing is being sent: others need not wait for the half minute after which such a server is given up. */
export const isServerSilent = ({ awaitsServerSince = Number.POSITIVE_INFINITY }: UploadTask): boolean =>
  performance.now() - awaitsServerSince >= SILENCE_MS;

export type ActiveUploads = ReturnType<typeof createActiveUploads>;

export const createQueueState = (): QueueState => ({
  uploadsPaused: false,
  uploadPauseGeneration: 0,
  internetOutageSince: null,
  isEnding: false,
});

/** The uploads of this process, from their checks to their end. */
export function createActiveUploads() {
  const activeUploadClients = new Map<UploadKey, TransferClient>();
  const activeUploadAbortControllers = new Map<UploadKey, AbortController>();
  const activeUploadPromises = new Set<Promise<unknown>>();
  const activeUploadTasks = new Map<number, UploadTask>();
  const remoteTargetLocks = new Set<string>();
  return {
    activeUploadClients,
    activeUploadAbortControllers,
    /** Every upload that has been started and not ended, whatever the library says of its job. */
    activeUploadTasks,
    /** Those that go through a web portal. */
    activeUploadMethods: new Map<number, 'browser'>(),
    activeUploadPromises,
    /** The names and contents that are on their way to the agencies. */
    remoteTargetLocks,
    /** Keeps names, contents or jobs from all others at this agency; null when one of them is taken. */
    lock(agency: string, things: readonly string[]): (() => void) | null {
      const locks = things.map((thing) => `${agency}\0${thing}`.toLowerCase());
      if (locks.some((lock) => remoteTargetLocks.has(lock))) return null;
      for (const lock of locks) remoteTargetLocks.add(lock);
      return () => {
        for (const lock of locks) remoteTargetLocks.delete(lock);
      };
    },
    /** From the events of its transfer. */
    noteServer(id: number, event: string): void {
      const task = activeUploadTasks.get(id);
      if (event === 'connection.start' && task) task.awaitsServerSince = performance.now();
      if (event === 'connection.connected') delete task?.awaitsServerSince;
    },
    async isUploadingTo(agency: string): Promise<boolean> {
      while (true) {
        const own = [...activeUploadTasks.values()].filter((task) => task.agency === agency);
        if (own.some(({ id, awaitsServerSince }) => activeUploadClients.has(id) && !awaitsServerSince)) return true;
        if (own.length === 0) return false;
        await wait(LOOK_AGAIN_MS);
      }
    },
    noteSent(id: number): void {
      const task = activeUploadTasks.get(id);
      if (task) task.isSent = true;
    },
    /** `pending` lists an upload until it ends. */
    follow(upload: Promise<unknown>): void {
      const settled = upload.catch(() => {}).finally(() => activeUploadPromises.delete(settled));
      activeUploadPromises.add(settled);
    },
    pending: (): Promise<unknown>[] => [...activeUploadPromises],
    /** Ends all of them as soon as they can; each puts its own job back. */
    stop(): void {
      for (const controller of activeUploadAbortControllers.values()) controller.abort();
      for (const client of activeUploadClients.values()) {
        try {
          client.close();
        } catch {
          // It is closed already.
        }
      }
    },
  };
}
