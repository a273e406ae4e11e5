import type { Connection } from '../../database/connection.ts';
import { addColumns } from '../columns.ts';

/** 1 when no audio track carries any sound, 0 when one does; NULL until the file was examined. */
export function videoAudioSilence(db: Connection): void {
  addColumns(db, 'assets', { audio_silent: 'INTEGER' });
}
