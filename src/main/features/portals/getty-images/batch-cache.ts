import { extname } from 'node:path';
import { isRecord } from '../../../../shared/values.ts';

/** The batch last chosen for a day and kind; its key is for example "07-03-2025:istock_creative_still". */
interface BatchRecord {
  id: string;
  count: number;
  number?: number;
}

/** Which file went into which batch: the portal itself knows only names, and cameras use them again. */
export interface SentFile {
  batchId: string;
  name: string;
  /** Of the library file that it belongs to. */
  fingerprint: string;
  /** Its title, keywords and so on have reached the portal. */
  hasMetadata?: boolean;
  /** The portal has shown it whole. */
  isConfirmed?: boolean;
  /** The page has sent all of it: what the portal does not show whole yet, it is working on. */
  isSent?: boolean;
  /** The page was at rest for a while, and the portal had not finished the file. */
  isGivenUp?: boolean;
  /** The rest will never come: the file must go out again, into a batch that does not have its name. */
  isCutOff?: boolean;
}

/** Kept between program runs as it is. */
export interface GettyBatchCache {
  [key: string]: BatchRecord | SentFile[] | undefined;
  files?: SentFile[];
}

export interface BatchCache {
  set(value: unknown): void;
  get(): GettyBatchCache;
  /** Called with a copy after every change; anything but a function removes it. */
  setChangeHandler(handler: ((cache: GettyBatchCache) => void) | null): void;
  recordBatch(key: string, record: BatchRecord): void;
  /** The files go into their batch now: what was known of them there is over. */
  recordFiles(files: SentFile[]): void;
  /** More has become known of them. */
  updateFiles(files: SentFile[], details: Partial<SentFile>): void;
  /** Where the file was sent last, unless it was cut off there. */
  findFile(name: string, fingerprint: string): SentFile | undefined;
  wasCutOff(name: string, fingerprint: string): boolean;
  forgetFile(file: SentFile): void;
  /** Whether the program can see when a file of this kind has been sent: it did so with the last one that arrived. */
  seesSending(name: string): boolean;
}

/** Confirmed files are only asked for again when the program ended before the queue had heard of them. */
const keptFiles = 1000;

export function createBatchCache(): BatchCache {
  let cache: GettyBatchCache = {};
  let onChange: ((cache: GettyBatchCache) => void) | null = null;

  const change = (next: GettyBatchCache) => {
    cache = next;
    onChange?.({ ...cache });
  };
  const isSame = (one: SentFile, other: SentFile) =>
    one.name === other.name && one.fingerprint === other.fingerprint && one.batchId === other.batchId;
  const files = () => (Array.isArray(cache.files) ? cache.files : []);
  const saveFiles = (next: SentFile[]) =>
    change({
      ...cache,
      files: next.filter(
        ({ isConfirmed, isCutOff }, index) => !(isConfirmed || isCutOff) || index >= next.length - keptFiles,
      ),
    });
  const findLast = (name: string, fingerprint: string) =>
    files().findLast((file) => file.name === name && file.fingerprint === fingerprint);
  return {
    set: (value) => {
      cache = isRecord(value) ? { ...(value as GettyBatchCache) } : {};
    },
    get: () => ({ ...cache }),
    setChangeHandler: (handler) => {
      onChange = typeof handler === 'function' ? handler : null;
    },
    recordBatch: (key, record) => change({ ...cache, [key]: record }),
    recordFiles: (sent) => saveFiles([...files().filter((file) => !sent.some((one) => isSame(one, file))), ...sent]),
    updateFiles: (changed, details) =>
      saveFiles(files().map((file) => (changed.some((one) => isSame(one, file)) ? { ...file, ...details } : file))),
    findFile: (name, fingerprint) => {
      const file = findLast(name, fingerprint);
      return file?.isCutOff ? undefined : file;
    },
    wasCutOff: (name, fingerprint) => !!findLast(name, fingerprint)?.isCutOff,
    forgetFile: (gone) => saveFiles(files().filter((file) => !isSame(file, gone))),
    seesSending: (name) =>
      !!files().findLast((file) => file.isConfirmed && extname(file.name) === extname(name))?.isSent,
  };
}
