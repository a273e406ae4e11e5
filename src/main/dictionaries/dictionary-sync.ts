/*
 * Brings the installed dictionaries up to the state of a signed manifest. A run fetches and
 * verifies the manifest, plans the slots that need a new version, checks the disk space, and then
 * installs slot by slot. Each slot is downloaded into a staging folder, moved to its version
 * folder and only then committed to the store, so a failure before that leaves the committed
 * version in force. One byte counter is shared by all slots of a run and feeds the progress
 * reports. Errors end up in the result instead of being thrown.
 */
import { mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { errorText } from '../../shared/values.ts';
import { freeBytes } from '../platform/free-space.ts';
import { readLimited } from '../platform/read-limited.ts';
import { failureCode, UpdateError } from '../updates/update-error.ts';
import { type DictionarySlot, KNOWN_SLOTS, verifyDictionaryManifest } from './dictionary-manifest.ts';
import type { DictionaryStore } from './dictionary-store.ts';
import { type DictionaryDownload, type DictionaryRequest, downloadFile, refusalOf } from './download-file.ts';

/** Kept free beside the downloads. */
const DISK_MARGIN = 256 * 1024 ** 2;
/**
 * A longer answer is refused as invalid-manifest.
 */
const MAX_MANIFEST_BYTES = 1024 ** 2;

export interface DictionaryProgress {
  slot: string;
  /** The slot's name, as the login window shows it. */
  label: string;
  /**
   * Both byte numbers cover all planned slots together, not just the one named here. The number
   * done can drop when a damaged file is fetched again.
   */
  doneBytes: number;
  totalBytes: number;
  percent: number;
}

export interface DictionarySyncResult {
  /**
   * A run with nothing to install is ok. Partial means that at least one slot failed, even if none
   * was installed; failed means that the run broke before the first slot; disabled means that
   * there is no public key.
   */
  status: 'ok' | 'partial' | 'failed' | 'disabled';
  /** The slots that this run installed. */
  changed: string[];
  /** Without a slot: nothing could be done at all. */
  errors: { slot: string | null; code: string; message: string }[];
}

export interface DictionarySync {
  /** Never fails: it reports what happened, and what was installed before stays usable. */
  sync(options?: { onProgress?(progress: DictionaryProgress): void }): Promise<DictionarySyncResult>;
}

interface Dependencies {
  store: DictionaryStore;
  request: DictionaryRequest;
  /** Without it nothing is downloaded. */
  publicKey: string;
  /**
   * When it yields null, the space is unknown and the check is skipped.
   */
  availableBytes?: typeof freeBytes;
  logger?: Pick<Console, 'warn'>;
}

interface PlannedSlot extends DictionarySlot {
  slot: string;
}

export function createDictionarySync(dependencies: Dependencies): DictionarySync {
  const { store, request, publicKey, availableBytes = freeBytes, logger = console } = dependencies;

  const plan = async (): Promise<PlannedSlot[]> => {
    // The signature is checked before anything in the manifest is used.
    const { slots } = verifyDictionaryManifest(await fetchEnvelope(request), publicKey);
    // Slots this program does not know are passed over without an error, and so are those already
    // at the announced version.
    const planned = Object.entries(slots)
      .filter(([slot, { version }]) => KNOWN_SLOTS.has(slot) && !store.isCurrent(slot, version))
      .filter(([slot, { version }]) => !isOlder(version, store.installedVersion(slot)))
      .map(([slot, entry]) => ({ slot, ...entry }));
    if (planned.length) {
      // The folder is created first so that there is a path whose free space can be measured.
      await mkdir(store.directory, { recursive: true });
      const free = await availableBytes(store.directory);
      // Announced sizes count in full, even if parts from an earlier run are already on the disk.
      if (free !== null && free < totalOf(planned) + DISK_MARGIN)
        throw new UpdateError('disk-space', 'There is not enough free disk space for the dictionaries.');
    }
    return planned;
  };

  const install = async ({ slot, version, files }: PlannedSlot, counter: ByteCounter, changed: string[]) => {
    // The path depends on slot and version, so a later run for the same version finds the files
    // and parts left here.
    const staging = store.stagingDirectory(slot, version);
    for (const file of files) {
      const destination = join(staging, file.path);
      await downloadTwice(
        { request, slot, version, file, destination, onBytes: (count) => counter.add(slot, count) },
        counter,
      );
    }
    const folder = store.versionDirectory(slot, version);
    // A run that ended between the move and the commit can leave this folder behind, and a rename
    // onto a folder with content would fail.
    await rm(folder, { recursive: true, force: true });
    await rename(staging, folder);
    await store.commit(slot, version, files);
    // This is the list of the result itself, so slots installed before a later failure are still
    // reported.
    changed.push(slot);
    // An old version may still be open; the new one counts all the same.
    await store
      .prune(slot, version)
      .catch((error) => logger.warn(`Old dictionaries of ${slot} stay:`, errorText(error)));
  };

  return {
    sync: async ({ onProgress = () => {} } = {}) => {
      const result: DictionarySyncResult = { status: 'ok', changed: [], errors: [] };
      const failed = (slot: string | null, error: unknown) => {
        const failure = { slot, code: failureCode(error), message: errorText(error) };
        logger.warn(`Dictionaries: ${slot ?? 'sync skipped'} (${failure.code}): ${failure.message}`);
        result.errors.push(failure);
        return failure.code;
      };
      if (!publicKey) return { ...result, status: 'disabled' };
      try {
        const planned = await plan();
        const counter = createByteCounter(totalOf(planned), onProgress);
        // One slot at a time: a failed slot is recorded and the next one gets its turn, unless the
        // error would hit that one too.
        for (const entry of planned) {
          try {
            await install(entry, counter, result.changed);
          } catch (error) {
            // These would meet the next slot as well.
            if (['unauthorized', 'disk-space', 'rate-limited'].includes(failed(entry.slot, error))) break;
          }
        }
        return { ...result, status: result.errors.length ? 'partial' : 'ok' };
      } catch (error) {
        failed(null, error);
        return { ...result, status: 'failed' };
      }
    },
  };
}

/** Whoever answers for the server could also send an old manifest, which is signed as well. */
function isOlder(version: string, installed: string | null): boolean {
  // Both versions must be groups of digits joined by dots or dashes; otherwise, or with nothing
  // installed, the version does not count as older and is let through. Numeric comparison puts 1.9
  // before 1.10, which plain text order would not.
  const areOrdered = [version, installed].every((text) => /^v?\d{1,8}(?:[.-]\d{1,8})*$/.test(text ?? ''));
  return areOrdered && version.localeCompare(installed ?? '', 'en', { numeric: true }) < 0;
}

async function fetchEnvelope(request: DictionaryRequest): Promise<string> {
  const unreachable = (error: unknown): never => {
    throw new UpdateError('network', `The dictionary server could not be reached: ${errorText(error)}`);
  };
  const signal = AbortSignal.timeout(60_000);
  const response = await request('dictionaries/manifest', { signal }).catch(unreachable);
  if (response.status === 404) throw new UpdateError('not-found', 'No dictionaries have been published yet.');
  // Any successful status is accepted by passing it as its own expectation; with an empty list
  // every other status becomes a refusal.
  const refusal = refusalOf(response, response.ok ? [response.status] : []);
  if (refusal) throw refusal;
  const tooLarge = () => new UpdateError('invalid-manifest', 'The dictionary manifest is too large.');
  // The size error keeps its own code, while a connection that breaks during reading is reported
  // as network.
  const text = await readLimited(response, MAX_MANIFEST_BYTES, tooLarge).catch((error) =>
    error instanceof UpdateError ? Promise.reject(error) : unreachable(error),
  );
  try {
    // Parsed only as a check. The text goes back unchanged, because the verification takes the
    // envelope as text.
    JSON.parse(text);
  } catch {
    throw new UpdateError('invalid-manifest', 'The dictionary manifest is not valid JSON.');
  }
  return text;
}

/** A file damaged on its way gets one clean second try. */
async function downloadTwice(download: DictionaryDownload, counter: ByteCounter): Promise<void> {
  // With 100,000 bytes done before a file of 360,000, a damaged first try takes the count to
  // 460,000; it returns to 100,000 so that the second try is not added on top.
  const before = counter.done();
  try {
    await downloadFile(download);
  } catch (error) {
    // Other errors go straight up: after a broken connection the part stays for the next run.
    if (failureCode(error) !== 'bad-download') throw error;
    counter.goBackTo(before);
    await downloadFile(download);
  }
}

interface ByteCounter {
  add(slot: string, count: number): void;
  done(): number;
  goBackTo(bytes: number): void;
}

function createByteCounter(totalBytes: number, onProgress: (progress: DictionaryProgress) => void): ByteCounter {
  let doneBytes = 0;
  return {
    add: (slot, count) => {
      doneBytes += count;
      // Rounded down, so 100 appears only when all bytes are counted: 30,000 of 460,000 gives 6.
      const percent = Math.min(100, Math.floor((doneBytes * 100) / totalBytes));
      onProgress({ slot, label: KNOWN_SLOTS.get(slot) ?? slot, doneBytes, totalBytes, percent });
    },
    done: () => doneBytes,
    goBackTo: (bytes) => {
      doneBytes = bytes;
    },
  };
}

const totalOf = (planned: PlannedSlot[]) =>
  planned.flatMap(({ files }) => files).reduce((total, { size }) => total + size, 0);
