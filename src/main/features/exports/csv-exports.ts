/*
 * Checks the files that come from the page, asks the user for a place and writes them there. Both
 * handlers go through `save` and differ in their `ExportKind` and in the name of the count they
 * return. The content is first written under a hidden name beside the chosen one and then renamed,
 * so a failed write leaves an existing file as it was. Several files pass through a temporary
 * folder of their own on the way into the archive.
 */
import { randomUUID } from 'node:crypto';
import { mkdtemp, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DesktopDialogs } from '../../../desktop/types.ts';
import type { CsvSaveResult } from '../../../shared/records/csv-export.ts';
import type { CsvFile } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import { createZipArchive } from '../../platform/zip.ts';

interface Dependencies {
  dialogs: Pick<DesktopDialogs, 'saveFile'>;
  temporaryFolder(): string;
  /** Into the user's language, at the time of the call. */
  translate(text: string): string;
}

interface ExportKind {
  title: string;
  /**
   * For a list without entries; `unusableError` is for one whose entries all fail `isCsvFile`.
   */
  emptyError: string;
  unusableError: string;
  archiveName(firstFile: string): string;
}

const metadata: ExportKind = {
  title: 'Export metadata CSV',
  emptyError: ui('There are no metadata CSV files to export.'),
  unusableError: ui('No metadata CSV files could be prepared.'),
  archiveName(first) {
    // The group is lazy so that the optional ending can match: `ferlane-getty-videos.csv` gives
    // `getty`, where a greedy group would take `getty-videos`.
    const agency = /^ferlane-([a-z\d-]+?)(?:-images|-videos)?\.csv$/i.exec(first)?.[1];
    return agency ? `ferlane-${agency}-metadata.zip` : 'ferlane-metadata.zip';
  },
};
const previousUploads: ExportKind = {
  title: 'Export previous upload CSVs',
  emptyError: ui('There are no completed uploads to export.'),
  unusableError: ui('No agency CSV files could be prepared.'),
  archiveName: () => 'ferlane-previous-uploads.zip',
};

/** Saves the CSV files that the page has written where the user wants them: one as it is, several as an archive. */
export function createExportHandlers(dependencies: Dependencies): WorkspaceGroup<'exports'> {
  return {
    exportMetadataCSVs: (_caller, files) => save(dependencies, metadata, 'fileCount', files),
    exportPreviousUploadCSVs: (_caller, files) => save(dependencies, previousUploads, 'agencyCount', files),
  };
}

async function save<Count extends string>(
  { dialogs, temporaryFolder, translate }: Dependencies,
  kind: ExportKind,
  count: Count,
  given: unknown,
): Promise<CsvSaveResult<Count>> {
  // The type is checked here because `given` comes from the page as it is.
  if (!Array.isArray(given) || given.length === 0) return { ok: false, error: kind.emptyError };
  // Unusable files go first, so they neither take a name nor turn a single file into an archive.
  const files = withOwnNames(given.filter(isCsvFile));
  const [first] = files;
  if (!first) return { ok: false, error: kind.unusableError };
  const zipped = files.length > 1;
  const filePath = await dialogs.saveFile({
    title: translate(kind.title),
    defaultPath: zipped ? kind.archiveName(first.name) : first.name,
    filters: [
      zipped
        ? { name: translate('ZIP archive'), extensions: ['zip'] }
        : { name: translate('CSV spreadsheet'), extensions: ['csv'] },
    ],
  });
  // Nothing has been written up to here, so a cancelled dialog leaves no trace.
  if (!filePath) return { ok: false, canceled: true };
  // Where the chosen name is a link, it is replaced: it may lead to any file of the user's.
  const unfinished = join(dirname(filePath), `.ferlane-export-${randomUUID()}`);
  try {
    if (zipped) await saveArchive(files, unfinished, temporaryFolder());
    else await writeFile(unfinished, first.content, { flag: 'wx' });
    // Both names are in one folder, so the file is not moved across disks, and a link under the
    // chosen name gives way without its target being touched.
    await rename(unfinished, filePath);
  } finally {
    // After a successful rename nothing is left under this name, and `force` lets that pass. After
    // a failure it removes the half-written file.
    await rm(unfinished, { force: true });
  }
  return { ok: true, filePath, zipped, [count]: files.length } as CsvSaveResult<Count>;
}

async function saveArchive(files: CsvFile[], archive: string, temporaryFolder: string): Promise<void> {
  const folder = await mkdtemp(join(temporaryFolder, 'ferlane-csv-export-'));
  try {
    // The names have to be distinct by now, or a later file would overwrite an earlier one. As
    // they hold no slash, they stay inside the folder.
    for (const { name, content } of files) await writeFile(join(folder, name), content);
    await createZipArchive(
      files.map(({ name }) => join(folder, name)),
      archive,
    );
  } finally {
    // A folder that cannot be removed does not turn a finished archive into a failure, nor hide
    // the error that ended the work.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

const isCsvFile = (file: unknown): file is CsvFile =>
  isRecord(file) &&
  typeof file.name === 'string' &&
  /^[a-z\d-]+\.csv$/i.test(file.name) &&
  typeof file.content === 'string';

/** Two agencies can have names that give their files the same one: in an archive, one of them would be lost. */
function withOwnNames(files: CsvFile[]): CsvFile[] {
  const taken = new Set<string>();
  return files.map(({ name, content }) => {
    let own = name;
    // Each try starts from the given name, so a third `a.csv` becomes `a-3.csv` and not
    // `a-2-3.csv`. Made-up names count as taken too: `a.csv`, `A.csv`, `a-2.csv` become `a.csv`,
    // `A-2.csv`, `a-2-2.csv`.
    for (let number = 2; taken.has(own.toLowerCase()); number += 1) own = name.replace(/(?=\.csv$)/i, `-${number}`);
    taken.add(own.toLowerCase());
    return { name: own, content };
  });
}
