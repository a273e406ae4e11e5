import type { Connection } from '../database/connection.ts';

const MOST_REMEMBERED = 2000;

/** Stands for all jobs: what an agency takes has changed. */
const EVERY_JOB = 0;

/** Everybody who looks at the queue again and again reads only what has changed since. */
export interface UploadChanges {
  /** The jobs that have changed after this number; null when that is not known, or too many have. */
  after(number: number): number[] | null;
  /** The number of the last change. */
  latest(): number;
}

/** Hears of each job that this connection adds, removes or changes, as far as its progress is not concerned. */
export function noteUploadChanges(db: Connection): UploadChanges {
  /** In the order of the last change of each. */
  const changes = new Map<number, number>();
  let latest = 0;
  let forgotten = 0;
  db.function('note_upload', (id: unknown) => {
    latest++;
    changes.delete(Number(id));
    changes.set(Number(id), latest);
    if (id === EVERY_JOB || changes.size > MOST_REMEMBERED) {
      changes.clear();
      forgotten = latest;
    }
    return null;
  });
  const onAnyChange = (table: string) =>
    ['INSERT', 'UPDATE', 'DELETE']
      .map(
        (event) =>
          `CREATE TEMP TRIGGER note_${event}_${table} AFTER ${event} ON ${table} BEGIN SELECT note_upload(0); END;`,
      )
      .join('\n');
  db.exec(`
    CREATE TEMP TRIGGER note_new_upload AFTER INSERT ON upload_jobs BEGIN SELECT note_upload(NEW.id); END;
    CREATE TEMP TRIGGER note_removed_upload AFTER DELETE ON upload_jobs BEGIN SELECT note_upload(OLD.id); END;
    CREATE TEMP TRIGGER note_changed_upload
    AFTER UPDATE OF asset_id, stage, failure_code, retry_count, finished_at, scheduled_at ON upload_jobs
    BEGIN SELECT note_upload(NEW.id); END;
    CREATE TEMP TRIGGER note_changed_file AFTER UPDATE OF source_path, media_kind, file_size_bytes ON assets
    WHEN (OLD.source_path, OLD.media_kind, OLD.file_size_bytes) IS NOT (NEW.source_path, NEW.media_kind, NEW.file_size_bytes)
    BEGIN SELECT note_upload(id) FROM upload_jobs WHERE asset_id = NEW.id AND stage <> 'completed'; END;
    ${onAnyChange('agencies')}
    ${onAnyChange('agency_inclusion')}`);
  return {
    latest: () => latest,
    after(number) {
      // A number from another run of the program says nothing.
      if (number < forgotten || number > latest) return null;
      return [...changes].filter(([, change]) => change > number).map(([id]) => id);
    },
  };
}
