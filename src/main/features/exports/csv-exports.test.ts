/*
 * Runs both export handlers against a real folder on disk, with a mocked save dialog in place of
 * the user. By default the dialog accepts the suggested name inside that folder, so a test can
 * read back from disk what was saved, with the `unzip` command where it is an archive. Other tests
 * make the dialog cancel or choose a fixed path. The folder is shared by all tests and goes at the
 * end, while the mock starts afresh for each.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopDialogs } from '../../../desktop/types.ts';
import type { CsvFile } from '../../../shared/records/upload.ts';
import type { Caller } from '../../ipc/caller.ts';
import { createExportHandlers } from './csv-exports.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-exports-'));
/**
 * Kept apart from the saved files, so that a test can expect it to be empty once an archive is
 * done.
 */
const temporary = join(folder, 'temporary');
mkdirSync(temporary);
afterAll(() => rmSync(folder, { recursive: true }));

const saveFile = vi.fn<DesktopDialogs['saveFile']>();
const { exportMetadataCSVs, exportPreviousUploadCSVs } = createExportHandlers({
  dialogs: { saveFile },
  temporaryFolder: () => temporary,
  // The brackets show in the expected dialog options which texts went through the translation.
  translate: (text) => `[${text}]`,
});
const caller = {} as Caller;
const file = (name: string, content = 'ä\r\n'): CsvFile => ({ name, content });
beforeEach(() =>
  saveFile.mockReset().mockImplementation(async ({ defaultPath = '' } = {}) => join(folder, defaultPath)),
);

test('a single usable file is saved as it is', async () => {
  // The others fail on a space, a second dot, a slash and a missing record. One file is left, so
  // no archive is made.
  const files = [file('My export.csv'), file('a.b.csv'), file('2024-05-LIST.CSV'), file('../x.csv'), null as never];
  const filePath = join(folder, '2024-05-LIST.CSV');
  expect(await exportMetadataCSVs(caller, files)).toEqual({ ok: true, filePath, zipped: false, fileCount: 1 });
  expect(readFileSync(filePath, 'utf8')).toBe('ä\r\n');
  expect(saveFile).toHaveBeenCalledWith({
    title: '[Export metadata CSV]',
    defaultPath: '2024-05-LIST.CSV',
    filters: [{ name: '[CSV spreadsheet]', extensions: ['csv'] }],
  });
});

test('several files become an archive in which none is lost', async () => {
  // The first two names differ in case alone, which would make them one file on a disk that
  // ignores case.
  const files = [file('ferlane-getty.csv', 'one'), file('ferlane-Getty.csv', 'two 海'), file('ferlane-pond5.csv')];
  const filePath = join(folder, 'ferlane-previous-uploads.zip');
  expect(await exportPreviousUploadCSVs(caller, files)).toEqual({ ok: true, filePath, zipped: true, agencyCount: 3 });
  const read = (name: string) => execFileSync('unzip', ['-p', filePath, name], { encoding: 'utf8' });
  expect(['ferlane-getty.csv', 'ferlane-Getty-2.csv', 'ferlane-pond5.csv'].map(read)).toEqual([
    'one',
    'two 海',
    'ä\r\n',
  ]);
  expect(readdirSync(temporary)).toEqual([]);
});

test.each([1, 2])('%i exported files never go through a link that waits under their name', async (count) => {
  const startFile = join(folder, `start-file-${count}`);
  const filePath = join(folder, `unpacked-${count}`);
  // The link leads to a file that does not exist yet: writing through it would create
  // `start-file-1` or `start-file-2`.
  symlinkSync(startFile, filePath);
  saveFile.mockResolvedValue(filePath);
  // One file takes the path of the plain CSV, two that of the archive.
  await exportMetadataCSVs(caller, [file('a.csv'), file('b.csv')].slice(0, count));
  expect(existsSync(startFile)).toBe(false);
  expect(readFileSync(filePath).length).toBeGreaterThan(0);
});

// The first file decides the name. `-images` is cut off as a known ending, `-photos` stays part of
// the agency, and `list.csv` has no agency to offer.
test.each([
  [['ferlane-shutterstock-images.csv', 'ferlane-shutterstock-videos.csv'], 'ferlane-shutterstock-metadata.zip'],
  [['ferlane-123rf-photos.csv', 'ferlane-123rf-videos.csv'], 'ferlane-123rf-photos-metadata.zip'],
  [['list.csv', 'ferlane-pond5.csv'], 'ferlane-metadata.zip'],
])('%j are offered as %s', async (names, archive) => {
  saveFile.mockResolvedValue(null);
  const files = names.map((name) => file(name));
  expect(await exportMetadataCSVs(caller, files)).toEqual({ ok: false, canceled: true });
  expect(saveFile.mock.lastCall?.[0]?.defaultPath).toBe(archive);
});

test('without anything to save no dialog opens', async () => {
  expect(await exportMetadataCSVs(caller, [])).toEqual({
    ok: false,
    error: expect.stringContaining('no metadata CSV'),
  });
  // This list is not empty, but the space makes its one name unusable, hence the other message.
  expect(await exportPreviousUploadCSVs(caller, [file('a b.csv')])).toEqual({
    ok: false,
    error: 'No agency CSV files could be prepared.',
  });
  expect(saveFile).not.toHaveBeenCalled();
});
