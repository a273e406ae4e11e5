/*
 * Stores upload failures in SQLite and trims the table with every new one. The complete entry
 * lives in payload_json; failed_at orders the rows. Recording inserts and trims in one
 * transaction, and reading parses the payloads, newest first.
 */
import type { UploadFailureDiagnostic } from '../../../shared/records/upload.ts';
import { textOf } from '../../../shared/rules/text.ts';
import { isRecord } from '../../../shared/values.ts';
import { boundedCount } from '../../platform/bounded-count.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { parseJson } from '../helpers/json.ts';
import type { FailureHistoryOperations } from '../operations.ts';

interface FailureRow {
  failed_at: string;
  agency: string;
  started_at: string | null;
  payload_json: string;
}

/**
 * Shared by trimming and reading, so both agree on which rows are the newest. The id decides
 * between failures of the same time.
 */
const NEWEST_FAILURES = 'ORDER BY failed_at DESC, id DESC LIMIT ?';

/** Failed uploads for bug reports. */
export function createFailureHistory({ db }: LibraryContext): FailureHistoryOperations {
  const insertFailure = db.prepare<FailureRow>(`
    INSERT INTO upload_failure_history (failed_at, agency, started_at, payload_json)
    VALUES (@failed_at, @agency, @started_at, @payload_json)`);
  const forgetFailures = db.prepare<[keep: number]>(`
    DELETE FROM upload_failure_history
    WHERE id NOT IN (SELECT id FROM upload_failure_history ${NEWEST_FAILURES})`);
  const readFailures = db
    .prepare<[limit: number], string>(`SELECT payload_json FROM upload_failure_history ${NEWEST_FAILURES}`)
    .pluck();

  return {
    recordUploadFailure: (entry, keep) =>
      inOneCommit(db, () => {
        const { lastInsertRowid } = insertFailure.run(failureRow(entry));
        // Runs after the insert, so the new row competes too: one with an older failed_at than all
        // kept rows is deleted at once, though its id is still returned.
        forgetFailures.run(boundedCount(keep, 25, 500));
        return Number(lastInsertRowid);
      }),

    // Payloads that do not parse to a record are dropped after the limit applies, so fewer entries
    // than asked for may come back.
    getUploadFailures: (limit) =>
      readFailures
        .all(boundedCount(limit, 25, 500))
        .map((payload) => parseJson(payload, null))
        .filter((entry): entry is UploadFailureDiagnostic => isRecord(entry)),
  };
}

function failureRow(entry: UploadFailureDiagnostic): FailureRow {
  return {
    failed_at: entry.failedAt || new Date().toISOString(),
    agency: textOf(entry.agency),
    started_at: entry.startedAt || null,
    payload_json: JSON.stringify(entry),
  };
}
