import type { Connection } from '../../database/connection.ts';
import { addColumns } from '../columns.ts';

/** NULL stands for "no amount was recorded", as in every row from before. */
export function aiGenerationCredits(db: Connection): void {
  addColumns(db, 'ai_generation_history', { credits: 'REAL' });
}
