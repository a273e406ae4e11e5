/*
 * Keeps measurements of preview pictures in an SQLite cache. Saving writes the measurements as
 * JSON beside both paths, a size and a modification time. Reading has to present the same four
 * values, so once the size or time differs the answer is null until new measurements are saved.
 */
import type { LibraryContext } from '../database/asset-store.ts';
import { parseJsonRecord } from '../helpers/json.ts';
import type { LibraryFile } from '../operations.ts';

interface PreviewFile {
  source_path: string;
  preview_path: string;
  file_size: number;
  modified_ms: number;
}

/** What was measured of the pictures that Depositphotos takes for vector files. */
export function createDepositphotosPreviews({
  db,
}: Pick<LibraryContext, 'db'>): Pick<LibraryFile, 'saveDepositphotosPreview' | 'getDepositphotosPreview'> {
  const save = db.prepare<PreviewFile & { technical_json: string }>(`
    INSERT INTO depositphotos_preview_cache (source_path, preview_path, file_size, modified_ms, technical_json)
    VALUES (@source_path, @preview_path, @file_size, @modified_ms, @technical_json)
    ON CONFLICT DO UPDATE SET preview_path = excluded.preview_path, file_size = excluded.file_size,
      modified_ms = excluded.modified_ms, technical_json = excluded.technical_json`);
  // All four columns must match exactly: a row saved with file_size 500 is not found for 501.
  // pluck() returns the bare JSON text instead of a row object.
  const read = db
    .prepare<PreviewFile, string>(`
      SELECT technical_json FROM depositphotos_preview_cache
      WHERE source_path = @source_path AND preview_path = @preview_path
        AND file_size = @file_size AND modified_ms = @modified_ms`)
    .pluck();

  return {
    saveDepositphotosPreview(source, preview, stat, technical) {
      save.run({ ...previewFile(source, preview, stat), technical_json: JSON.stringify(technical) });
    },
    getDepositphotosPreview(source, preview, stat) {
      const stored = read.get(previewFile(source, preview, stat));
      return stored === undefined ? null : parseJsonRecord(stored);
    },
  };
}

/**
 * Both operations build their parameters here, so a lookup compares the same fields that a save
 * has written.
 */
function previewFile(
  source: string,
  preview: string,
  { size, mtimeMs }: { size: number; mtimeMs: number },
): PreviewFile {
  return { source_path: source, preview_path: preview, file_size: size, modified_ms: mtimeMs };
}
