import Database from 'better-sqlite3';
import { answerQuestions } from '../../platform/worker-script.ts';

/** Carries what was committed from the library's log into the library itself, while others go on reading and writing. */
answerQuestions((library: string): void => {
  const db = new Database(library, { fileMustExist: true });
  try {
    db.pragma('wal_checkpoint(PASSIVE)');
  } finally {
    db.close();
  }
});
