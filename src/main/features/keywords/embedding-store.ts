/*
 * Keeps keyword vectors in a SQLite file, together with one row that says what they were made from
 * and how far the work has come. On opening, a complete prepared file is copied if there is none
 * yet, or its rows are imported if the present file is not complete. A damaged file is deleted and
 * begun again, as its content can be rebuilt. Vectors and progress are written in one transaction,
 * so the row does not run ahead of the vectors. Reading and counting ask for the expected number
 * of dimensions and pass over rows of another width.
 */
import { constants, copyFileSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';

/** Says what the stored vectors were made from: others are of no use. */
export interface EmbeddingSource {
  model_id: string;
  model_revision: string;
  source_hash: string;
}

export interface CacheInfo extends EmbeddingSource {
  schema_version: number;
  status: string;
  total: number;
}

export interface EmbeddingStore {
  info(): CacheInfo | undefined;
  /** Also writes the time. */
  setInfo(status: 'building' | 'ready' | 'error', completed: number): void;
  count(): number;
  /** The keywords that have a vector. */
  keywords(): string[];
  vectorOf(keyword: string): Float32Array | undefined;
  vectors(): Iterable<[keyword: string, vector: Float32Array]>;
  save(vectors: readonly [keyword: string, vector: Float32Array][], completed: number): void;
  /** Deletes all other vectors. */
  keepOnly(keywords: ReadonlySet<string>): void;
  close(): void;
}

interface Options {
  file: string;
  /** A file of the same form, taken over where it is complete and of the same source. */
  seed: string | null;
  source: EmbeddingSource;
  /** How many vectors a complete file holds, and how many numbers each. */
  total: number;
  dimensions: number;
}

/**
 * Part of the comparison in isSameModel: with a new number, stored vectors and prepared files of
 * the old one no longer count.
 */
const SCHEMA_VERSION = 2;
/**
 * The file itself and the two that SQLite puts beside it in WAL mode. They go together, as an old
 * log must not meet a new file.
 */
const COMPANIONS = ['', '-wal', '-shm'];

/** Counting by the index reads a hundredth of the file. */
const schema = `
  CREATE TABLE IF NOT EXISTS cache_info (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    schema_version INTEGER NOT NULL,
    model_id TEXT NOT NULL,
    model_revision TEXT NOT NULL,
    source_hash TEXT NOT NULL,
    status TEXT NOT NULL,
    total INTEGER NOT NULL,
    completed INTEGER NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS keyword_embeddings (
    keyword TEXT PRIMARY KEY NOT NULL,
    dimensions INTEGER NOT NULL,
    embedding BLOB NOT NULL
  );
  CREATE INDEX IF NOT EXISTS embedded_keywords ON keyword_embeddings (dimensions, keyword)`;

export function openEmbeddingStore(options: Options): EmbeddingStore {
  const { file, seed, source, total, dimensions } = options;
  mkdirSync(dirname(file), { recursive: true });
  // The count is handed over as a function, so that the rows are counted only where source and
  // status already fit.
  const isUsable = (info: CacheInfo | undefined, count: () => number) =>
    isSameSource(info, source) && info?.status === 'ready' && count() === total;
  // After a successful copy the store is usable and the import below is passed over. The import
  // serves a file that was there before, or a seed that could not be copied whole.
  if (seed && existsSync(seed) && !existsSync(file)) copySeed(seed, file, dimensions, isUsable);
  const database = openOrRenew(file);
  const store = createStore(database, options);
  if (seed && existsSync(seed) && !isUsable(store.info(), store.count))
    importSeed(database, seed, dimensions, isUsable);
  return store;
}

export function deleteEmbeddingStore(file: string): void {
  for (const companion of COMPANIONS) rmSync(`${file}${companion}`, { force: true });
}

export function isSameModel(info: CacheInfo | undefined, source: EmbeddingSource): boolean {
  return (
    info?.schema_version === SCHEMA_VERSION &&
    info.model_id === source.model_id &&
    info.model_revision === source.model_revision
  );
}

export function isSameSource(info: CacheInfo | undefined, source: EmbeddingSource): boolean {
  return isSameModel(info, source) && info?.source_hash === source.source_hash;
}

function createStore(database: Database.Database, { source, total, dimensions }: Options): EmbeddingStore {
  const setInfo = database.prepare(`
    INSERT OR REPLACE INTO cache_info
    VALUES (1, ${SCHEMA_VERSION}, @model_id, @model_revision, @source_hash, @status, @total, @completed, @updated_at)`);
  const save = database.prepare('INSERT OR REPLACE INTO keyword_embeddings VALUES (?, ?, ?)');
  const remove = database.prepare('DELETE FROM keyword_embeddings WHERE keyword = ?');
  const all = database.prepare('SELECT keyword FROM keyword_embeddings').pluck();
  const present = database.prepare('SELECT keyword FROM keyword_embeddings WHERE dimensions = ?').pluck();
  const one = database.prepare('SELECT embedding FROM keyword_embeddings WHERE keyword = ? AND dimensions = ?').pluck();
  // The plus keeps the index away: all rows in their own order are read much faster.
  const each = database.prepare('SELECT keyword, embedding FROM keyword_embeddings WHERE +dimensions = ?').raw();
  const write = (status: string, completed: number) =>
    setInfo.run({ ...source, status, total, completed, updated_at: new Date().toISOString() });
  const close = (): void => {
    // Each step has its own try, so a failed checkpoint does not keep the database open. That also
    // makes a second close harmless.
    for (const step of [() => database.pragma('wal_checkpoint(TRUNCATE)'), () => database.close()]) {
      try {
        step();
      } catch {
        // The vectors can be made again.
      }
    }
  };
  return {
    info: () => readInfo(database, 'main'),
    setInfo: write,
    count: () => countVectors(database, 'main', dimensions),
    keywords: () => present.all(dimensions) as string[],
    vectorOf: (keyword) => vectorOf(one.get(keyword, dimensions), dimensions),
    // Rows are read one by one and not gathered in memory. One whose bytes do not have the right
    // length is passed over, so fewer may come out than count tells.
    *vectors() {
      for (const [keyword, embedding] of each.iterate(dimensions) as Iterable<[string, unknown]>) {
        const vector = vectorOf(embedding, dimensions);
        if (vector) yield [keyword, vector];
      }
    },
    save: database.transaction((vectors: readonly [string, Float32Array][], completed: number) => {
      for (const [keyword, vector] of vectors) {
        // A vector may be a window on a larger buffer, as when a batch shares one; offset and
        // length keep the neighbours out. With 768 dimensions, 3072 bytes are written.
        save.run(keyword, dimensions, Buffer.from(vector.buffer, vector.byteOffset, vector.byteLength));
      }
      write('building', completed);
    }),
    keepOnly: database.transaction((keywords: ReadonlySet<string>) => {
      // The list is read to its end before the first row is deleted. An empty set clears the
      // table.
      for (const keyword of all.all() as string[]) if (!keywords.has(keyword)) remove.run(keyword);
    }),
    close,
  };
}

/** Everything in the file can be made again: a damaged one gives way. */
function openOrRenew(file: string): Database.Database {
  try {
    return open(file);
  } catch (error) {
    // Only damage justifies deleting. Other errors, such as a locked file, go to the caller and
    // the file stays.
    if (!/^SQLITE_(CORRUPT|NOTADB)/.test((error as { code?: string }).code ?? '')) throw error;
    deleteEmbeddingStore(file);
    return open(file);
  }
}

function open(file: string): Database.Database {
  const database = new Database(file);
  // SQLite reads the file only when it is first used, so damage shows in these statements and not
  // in the constructor. The handle is closed before the error goes on, as openOrRenew may then
  // delete the file.
  try {
    database.pragma('journal_mode = WAL');
    database.pragma('synchronous = NORMAL');
    // The schema below would leave an existing table as it is. Dropped here, it is made again in
    // the present form and empty, so a row that still says ready no longer agrees with the count.
    if (isWithoutRowId(database)) database.exec('DROP TABLE keyword_embeddings');
    database.exec(schema);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

type Usable = (info: CacheInfo | undefined, count: () => number) => boolean;

/** Rows would be written twice, first to the log: a copy of the whole file takes a tenth of the time. */
function copySeed(seed: string, file: string, dimensions: number, isUsable: Usable): void {
  const database = new Database(seed, { readonly: true });
  try {
    const count = () => countVectors(database, 'main', dimensions);
    // A seed whose table has no row ids is not copied, as the old form would come along;
    // importSeed can still take its rows.
    if (isWithoutRowId(database) || !isUsable(readInfo(database, 'main'), count)) return;
  } finally {
    database.close();
  }
  // No main file is there, but a log left beside it would be taken for that of the copy.
  deleteEmbeddingStore(file);
  // Copied under another name and then renamed, so that a copy broken off halfway never stands in
  // the file's place. The flag shares the blocks where the file system can do so and otherwise
  // makes a plain copy.
  copyFileSync(seed, `${file}.new`, constants.COPYFILE_FICLONE);
  renameSync(`${file}.new`, file);
}

function importSeed(database: Database.Database, seed: string, dimensions: number, isUsable: Usable): void {
  database.prepare('ATTACH ? AS seed').run(seed);
  try {
    if (!isUsable(readInfo(database, 'seed'), () => countVectors(database, 'seed', dimensions))) return;
    // Old rows go and new ones come in one transaction: after a failure the former content is
    // still there. SELECT * relies on both files having their columns in the same order.
    database.transaction(() => {
      database.exec(`
        DELETE FROM main.keyword_embeddings;
        INSERT INTO main.keyword_embeddings SELECT * FROM seed.keyword_embeddings;
        DELETE FROM main.cache_info;
        INSERT INTO main.cache_info SELECT * FROM seed.cache_info`);
    })();
  } finally {
    // SQLite cannot detach a database within a transaction, so this stands after it and also runs
    // where the seed was refused.
    database.exec('DETACH seed');
  }
}

function readInfo(database: Database.Database, name: 'main' | 'seed'): CacheInfo | undefined {
  return database.prepare(`SELECT * FROM ${name}.cache_info WHERE id = 1`).get() as CacheInfo | undefined;
}

function countVectors(database: Database.Database, name: 'main' | 'seed', dimensions: number): number {
  const count = database.prepare(`SELECT count(*) FROM ${name}.keyword_embeddings WHERE dimensions = ?`).pluck();
  return count.get(dimensions) as number;
}

function isWithoutRowId(database: Database.Database): boolean {
  const found = database.prepare("SELECT sql FROM sqlite_schema WHERE name = 'keyword_embeddings'").pluck().get();
  return /WITHOUT\s+ROWID/i.test(String(found ?? ''));
}

function vectorOf(embedding: unknown, dimensions: number): Float32Array | undefined {
  // Four bytes for each number: with 4 dimensions a blob must have 16 bytes, and any other length
  // counts as no vector.
  if (!(embedding instanceof Uint8Array) || embedding.byteLength !== dimensions * 4) return undefined;
  // Numbers may only be read in place where they lie on a border of four bytes.
  const bytes = embedding.byteOffset % 4 === 0 ? embedding : new Uint8Array(embedding);
  return new Float32Array(bytes.buffer, bytes.byteOffset, dimensions);
}
