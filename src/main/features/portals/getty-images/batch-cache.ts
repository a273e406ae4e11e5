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
  /** When the portal was first seen to lack a part of it, with no page sending it any more. */
  unfinishedSince?: number;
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
  /** Changes what is known of these files. */
  recordFiles(files: SentFile[]): void;
  /** Where the file was sent last, unless it was cut off there. */
  findFile(name: string, fingerprint: string): SentFile | undefined;
  wasCutOff(name: string, fingerprint: string): boolean;
  forgetFile(file: SentFile): void;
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
    recordFiles: (changed) =>
      saveFiles([...files().filter((file) => !changed.some((one) => isSame(one, file))), ...changed]),
    findFile: (name, fingerprint) => {
      const file = findLast(name, fingerprint);
      return file?.isCutOff ? undefined : file;
    },
    wasCutOff: (name, fingerprint) => !!findLast(name, fingerprint)?.isCutOff,
    forgetFile: (gone) => saveFiles(files().filter((file) => !isSame(file, gone))),
  };
}
