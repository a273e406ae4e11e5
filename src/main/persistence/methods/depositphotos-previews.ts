import type { TechnicalMetadata } from '../../../shared/records/asset.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { parseJsonRecord } from '../helpers/json.ts';
import type { MeasuredPreview } from '../helpers/media-eligibility.ts';
import type { LibraryFile } from '../operations.ts';

type PreviewRow = Omit<MeasuredPreview, 'technical'> & { source_path: string; technical_json: string };

/** What was measured of the pictures that Depositphotos takes for vector files. */
export function createDepositphotosPreviews({ db }: Pick<LibraryContext, 'db'>) {
  const save = db.prepare<PreviewRow>(`
    INSERT INTO depositphotos_preview_cache (source_path, preview_path, file_size, modified_ms, technical_json)
    VALUES (@source_path, @preview_path, @file_size, @modified_ms, @technical_json)
    ON CONFLICT DO UPDATE SET preview_path = excluded.preview_path, file_size = excluded.file_size,
      modified_ms = excluded.modified_ms, technical_json = excluded.technical_json`);
  const read = db.prepare<[sourcePath: string], PreviewRow>(
    'SELECT * FROM depositphotos_preview_cache WHERE source_path = ?',
  );

  const saveDepositphotosPreview: LibraryFile['saveDepositphotosPreview'] = (source, preview, stat, technical) => {
    save.run({
      source_path: source,
      preview_path: preview,
      file_size: stat.size,
      modified_ms: stat.mtimeMs,
      technical_json: JSON.stringify(technical),
    });
  };

  return {
    operations: { saveDepositphotosPreview },
    measuredPreview(sourcePath: string): MeasuredPreview | undefined {
      const row = read.get(sourcePath);
      return row && { ...row, technical: parseJsonRecord(row.technical_json) as TechnicalMetadata };
    },
  };
}
