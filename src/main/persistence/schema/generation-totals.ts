import type { Connection } from '../database/connection.ts';

/**
 * Keeps count of the history of generations: adding up a hundred thousand takes long. It belongs to no schema version,
 * and an older program that opens the library keeps it up to date all the same.
 */
export function createGenerationTotals(db: Connection): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS ai_generation_totals (count INTEGER NOT NULL, credits REAL NOT NULL);
    CREATE TRIGGER IF NOT EXISTS count_ai_generation AFTER INSERT ON ai_generation_history BEGIN
      UPDATE ai_generation_totals SET count = count + 1, credits = credits + coalesce(NEW.credits, 0);
    END;
    CREATE TRIGGER IF NOT EXISTS uncount_ai_generation AFTER DELETE ON ai_generation_history BEGIN
      UPDATE ai_generation_totals SET count = count - 1, credits = credits - coalesce(OLD.credits, 0);
    END`);
  if (db.prepare('SELECT 1 FROM ai_generation_totals').get()) return;
  db.exec('INSERT INTO ai_generation_totals SELECT count(*), total(credits) FROM ai_generation_history');
}
