import type { Connection } from '../../database/connection.ts';
import { addColumns } from '../columns.ts';

/** 1 or 0; NULL until the file was examined. */
export function videoAudioTrack(db: Connection): void {
  addColumns(db, 'assets', { has_audio: 'INTEGER' });
}
