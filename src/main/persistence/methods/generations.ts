/*
 * Records AI generations in SQLite and tracks the file of each pending operation. An operation is
 * noted with its path first; recording its result then links the new history row to it, so that
 * recording again returns the same id. Rows are built by generationRow and turned back by
 * generationOf, with settings and output held as JSON. Totals are read from a table of their own
 * and not summed from the history.
 */
import type { AiGenerationRecord } from '../../../shared/records/generation.ts';
import { textOf } from '../../../shared/rules/text.ts';
import { boundedCount } from '../../platform/bounded-count.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { parseJsonRecord } from '../helpers/json.ts';
import type { GenerationOperations } from '../operations.ts';

/**
 * Credits may be null, which keeps an unknown amount apart from 0. Token counts and cost make no
 * such distinction.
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

/** The history of AI generations, and where the files of pending ones are. */
export function createGenerations({ db }: LibraryContext): GenerationOperations {
  const insert = db.prepare<Omit<GenerationRow, 'id'>>(INSERT_GENERATION);
  const readNewest = db.prepare<[limit: number], GenerationRow>(
    'SELECT * FROM ai_generation_history ORDER BY generated_at DESC, id DESC LIMIT ?',
  );
  // No statement in this module writes the totals, so recording a generation relies on the
  // database to keep them current.
  const readTotals = db.prepare<[], { count: number; credits: number }>(
    'SELECT count, credits FROM ai_generation_totals',
  );
  // Noting a known operation again changes only its path. The history_id stays, so a result
  // already recorded is still recognised.
  const notePending = db.prepare<[operation: string, path: string]>(`
    INSERT INTO pending_generations (operation_id, source_path) VALUES (?, ?)
    ON CONFLICT DO UPDATE SET source_path = excluded.source_path`);
  const forgetPending = db.prepare<[operation: string]>('DELETE FROM pending_generations WHERE operation_id = ?');
  // raw() yields each row as an array in column order, which is the pair that the Map constructor
  // takes. Swapping the columns would swap keys and values.
  const readPending = db.prepare('SELECT operation_id, source_path FROM pending_generations').raw();
  const historyOf = db
    .prepare<[operation: string], number | null>('SELECT history_id FROM pending_generations WHERE operation_id = ?')
    .pluck();
  const noteHistory = db.prepare<[id: number, operation: string]>(
    'UPDATE pending_generations SET history_id = ? WHERE operation_id = ?',
  );

  return {
    recordAiGeneration: (record, operation = '') =>
      inOneCommit(db, () => {
        // The result is undefined for an operation that is not pending and null for one not yet
        // recorded; both lead to an insert. For the first, noteHistory then updates no row, so
        // each further call adds another generation. Lookup, insert and link share a transaction,
        // so a failure cannot leave a row without its link.
        const known = historyOf.get(operation);
        if (known) return known;
        const id = Number(insert.run(generationRow(record)).lastInsertRowid);
        noteHistory.run(id, operation);
        return id;
      }),
    getAiGenerationHistory: (limit) => readNewest.all(boundedCount(limit, 10_000, 100_000)).map(generationOf),
    getAiGenerationTotals: () => readTotals.get() ?? { count: 0, credits: 0 },
    notePendingGeneration: (operation, path) => void notePending.run(operation, path),
    forgetPendingGeneration: (operation) => void forgetPending.run(operation),
    getPendingGenerations: () => new Map(readPending.all() as [operation: string, path: string][]),
  };
}

/**
 * Declared after the function that uses it, which works because createGenerations reads it only
 * when called. A call while this module is still loading would fail.
 */
const INSERT_GENERATION = `
  INSERT INTO ai_generation_history (generated_at, asset_name, asset_path, media_type, model, settings_json,
    output_json, input_tokens, cached_input_tokens, output_tokens, total_tokens, estimated_cost_usd, credits)
  VALUES (@generated_at, @asset_name, @asset_path, @media_type, @model, @settings_json,
    @output_json, @input_tokens, @cached_input_tokens, @output_tokens, @total_tokens, @estimated_cost_usd, @credits)`;

/**
 * Text that is missing falls back to a default, and counts that are missing or not numeric become
 * 0.
 */
function generationRow(record: Partial<AiGenerationRecord>): Omit<GenerationRow, 'id'> {
  // Number(null) would be 0, so null is first turned into NaN, which is stored as null. A real 0
  // stays 0.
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
 * The counterpart of generationRow: a field added to one has to be added to the other and to the
 * INSERT.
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
