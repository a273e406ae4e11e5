import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { AssetDatabase } from '../../../persistence/asset-database.ts';
import { createFileTurns } from './file-turns.ts';
import { createMoveJournal } from './move-journal.ts';
import { createMoves } from './moves.ts';
import { createRenames } from './renames.ts';

// A program of its own that renames or moves all files of a folder, so that a test can kill it.
const [libraryPath = '', folder = '', target] = process.argv.slice(2);
const library = new AssetDatabase(libraryPath);
const getDatabase = () => library;
const files = {
  getDatabase,
  turns: createFileTurns(),
  journal: createMoveJournal(getDatabase),
  noteMoves: () => {},
  preserveMovedPreviews: async () => {},
};
const paths = readdirSync(folder).map((name) => join(folder, name));
process.stdout.write('ready\n');
if (target) await createMoves(files).moveAssets(paths, target);
else await createRenames(files).renameAssets(paths, 'renamed', 1, '');
