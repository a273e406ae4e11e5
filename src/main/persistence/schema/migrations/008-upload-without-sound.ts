import type { Connection } from '../../database/connection.ts';
import { addColumns } from '../columns.ts';

/** A video keeps what the user chose when it was queued. For those that wait already, that is the setting as it stands. */
export function uploadWithoutSound(db: Connection): void {
  addColumns(db, 'upload_jobs', { without_sound: 'INTEGER NOT NULL DEFAULT 0' });
  db.exec(`
    UPDATE upload_jobs SET without_sound = 1
    WHERE stage <> 'completed' AND asset_id IN (SELECT id FROM assets WHERE media_kind = 'video')
      AND EXISTS (
        SELECT 1 FROM app_preferences WHERE key = 'metadata.removeVideoAudioBeforeUpload' AND value_json = 'true')`);
}
