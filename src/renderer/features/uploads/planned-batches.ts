import type { QueueListEntry } from './queue-entry.ts';

/** One file of a batch with its jobs, one for each agency. */
export interface PlannedFile {
  key: string;
  entries: QueueListEntry[];
}

export interface PlannedBatch {
  key: string;
  scheduledAt: string;
  entries: QueueListEntry[];
  files: Map<string, PlannedFile>;
}

/** The planned uploads, batch by batch in the order of the list. */
export function batchesOf(entries: readonly QueueListEntry[]): Map<string, PlannedBatch> {
  const batches = new Map<string, PlannedBatch>();
  for (const entry of entries) {
    const key = batchKey(entry);
    const batch: PlannedBatch = batches.get(key) ?? {
      key,
      scheduledAt: entry.scheduledAt ?? '',
      entries: [],
      files: new Map(),
    };
    batches.set(key, batch);
    batch.entries.push(entry);
    const fileKey = JSON.stringify([key, entry.sourcePath]);
    const file: PlannedFile = batch.files.get(fileKey) ?? { key: fileKey, entries: [] };
    batch.files.set(fileKey, file);
    file.entries.push(entry);
  }
  return batches;
}

/** Jobs without a batch were planned together when they were planned in the same minute for the same time. */
const batchKey = ({ batchId, scheduledAt, createdAt }: QueueListEntry): string =>
  batchId || `legacy:${scheduledAt ?? ''}:${(createdAt ?? '').slice(0, 16)}`;
