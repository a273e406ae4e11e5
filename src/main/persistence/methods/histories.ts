/*
 * Keeps two independent histories in SQLite: failed uploads and AI generations. Failures are
 * stored as whole JSON payloads and trimmed with each insert, while generations are spread over
 * columns and are not trimmed here. Both are read newest first, with a limit that passes through
 * boundedCount. The row builders below supply defaults before a write, and generationOf restores
 * the record after a read.
 */
import type { AiGenerationRecord } from '../../../shared/records/generation.ts';
import type { UploadFailureDiagnostic } from '../../../shared/records/upload.ts';
import { textOf } from '../../../shared/rules/text.ts';
import { isRecord } from '../../../shared/values.ts';
import { boundedCount } from '../../platform/bounded-count.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { parseJson, parseJsonRecord } from '../helpers/json.ts';
import type { HistoryOperations } from '../operations.ts';

/**
 * The shape of a table row, with settings and output as JSON text. The id is left out on insert,
 * since SQLite assigns it.
 */
interface GenerationRow {
  id: number;
  generated_at: string;
  asset_name: string;
  asset_path: string;
  media_type: string;
  model: string;
  settings_json: string;
  output_json: string;
  input_tokens: number;
  cached_input_tokens: number;
  output_tokens: number;
  total_tokens: number;
  estimated_cost_usd: number;
  credits: number | null;
}

/**
 * Only payload_json is read back; failed_at serves the ordering.
 */
interface FailureRow {
  failed_at: string;
  agency: string;
  started_at: string | null;
  payload_json: string;
}

/**
 * The deletion and the reading must use the same order, or rows could be deleted that a reader
 * would count among the newest.
 */
const NEWEST_FAILURES = 'ORDER BY failed_at DESC, id DESC LIMIT ?';

/** Failed uploads for bug reports, and every AI generation. */
export function createHistories({ db }: LibraryContext): HistoryOperations {
  const insertFailure = db.prepare<FailureRow>(`
    INSERT INTO upload_failure_history (failed_at, agency, started_at, payload_json)
    VALUES (@failed_at, @agency, @started_at, @payload_json)`);
  // Deletes whatever is not among the newest rows. With a limit of 25 and 26 rows, the last in
  // this order goes.
  const forgetFailures = db.prepare<[keep: number]>(`
    DELETE FROM upload_failure_history
    WHERE id NOT IN (SELECT id FROM upload_failure_history ${NEWEST_FAILURES})`);
  const readFailures = db
    .prepare<[limit: number], string>(`SELECT payload_json FROM upload_failure_history ${NEWEST_FAILURES}`)
    .pluck();
  const insertGeneration = db.prepare<Omit<GenerationRow, 'id'>>(INSERT_GENERATION);
  const readGenerations = db.prepare<[limit: number], GenerationRow>(
    'SELECT * FROM ai_generation_history ORDER BY generated_at DESC, id DESC LIMIT ?',
  );

  return {
    // Insert and trimming commit together, so a failed deletion also undoes the insert.
    recordUploadFailure: (entry, keep) =>
      inOneCommit(db, () => {
        const { lastInsertRowid } = insertFailure.run(failureRow(entry));
        forgetFailures.run(boundedCount(keep, 25, 500));
        // The driver may report a row id as number or bigint; callers get a number.
        return Number(lastInsertRowid);
      }),

    // A payload that cannot be parsed becomes null and is filtered out, so one damaged row does
    // not spoil the list. The limit counts such rows too.
    getUploadFailures: (limit) =>
      readFailures
        .all(boundedCount(limit, 25, 500))
        .map((payload) => parseJson(payload, null))
        .filter((entry): entry is UploadFailureDiagnostic => isRecord(entry)),

    // Every call adds a row, even for an equal record. A single statement is atomic by itself and
    // needs no inOneCommit.
    recordAiGeneration: (record) => Number(insertGeneration.run(generationRow(record)).lastInsertRowid),

    getAiGenerationHistory: (limit) => readGenerations.all(boundedCount(limit, 10_000, 100_000)).map(generationOf),
  };
}

/**
 * The names after @ must match the keys that generationRow returns, as the driver binds them by
 * name.
 */
const INSERT_GENERATION = `
  INSERT INTO ai_generation_history (generated_at, asset_name, asset_path, media_type, model, settings_json,
    output_json, input_tokens, cached_input_tokens, output_tokens, total_tokens, estimated_cost_usd, credits)
  VALUES (@generated_at, @asset_name, @asset_path, @media_type, @model, @settings_json,
    @output_json, @input_tokens, @cached_input_tokens, @output_tokens, @total_tokens, @estimated_cost_usd, @credits)`;

/**
 * An empty failedAt is replaced by the current time in the column only; the payload keeps the
 * entry as it came.
 */
function failureRow(entry: UploadFailureDiagnostic): FailureRow {
  return {
    failed_at: entry.failedAt || new Date().toISOString(),
    agency: textOf(entry.agency),
    started_at: entry.startedAt || null,
    payload_json: JSON.stringify(entry),
  };
}

function generationRow(record: Partial<AiGenerationRecord>): Omit<GenerationRow, 'id'> {
  // Separates unknown from free: null or undefined ends as null, 0 stays 0, and text such as 'abc'
  // gives NaN and so null.
  const credits = Number(record.credits ?? Number.NaN);
  return {
    generated_at: record.generatedAt || new Date().toISOString(),
    asset_name: record.assetName || 'Unknown asset',
    asset_path: textOf(record.assetPath),
    media_type: textOf(record.mediaType),
    model: textOf(record.model),
    settings_json: JSON.stringify(record.settings ?? {}),
    output_json: JSON.stringify(record.output ?? {}),
    input_tokens: Number(record.inputTokens) || 0,
    cached_input_tokens: Number(record.cachedInputTokens) || 0,
    output_tokens: Number(record.outputTokens) || 0,
    total_tokens: Number(record.totalTokens) || 0,
    estimated_cost_usd: Number(record.estimatedCostUsd) || 0,
    credits: Number.isFinite(credits) ? credits : null,
  };
}

/**
 * Only the JSON columns need parsing; the rest are renamed. Null credits are passed on and not
 * turned into 0.
 */
function generationOf(row: GenerationRow): AiGenerationRecord {
  return {
    id: row.id,
    generatedAt: row.generated_at,
    assetName: row.asset_name,
    assetPath: row.asset_path,
    mediaType: row.media_type,
    model: row.model,
    settings: parseJsonRecord(row.settings_json),
    output: parseJsonRecord(row.output_json),
    inputTokens: row.input_tokens,
    cachedInputTokens: row.cached_input_tokens,
    outputTokens: row.output_tokens,
    totalTokens: row.total_tokens,
    estimatedCostUsd: row.estimated_cost_usd,
    credits: row.credits,
  };
}
