// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { CsvAsset } from '../../../shared/exports/csv.ts';
import type { UploadJob } from '../../../shared/records/upload.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { emptyMessage, savedMessage } from './export-messages.ts';
import { offerPreviousUploads } from './previous-uploads.ts';
import { checkNames, proposedNames, takenNames } from './rename-rules.ts';

/**
 * The name alone decides whether a test asset is a video, as the real records are not needed here.
 */
const asset = (name: string, metadata = {}): CsvAsset => ({ name, metadata, isVideo: /\.(mp4|mov)$/.test(name) });
/**
 * One set of words that breaks several limits at once: the description is one character over 180,
 * the title has 3 characters where Storyblocks wants 16, and there are no keywords. Each agency's
 * row below shows which of these it reports.
 */
const words = { title: 'Sea', description: 'x'.repeat(181), keywords: [] };

// The columns are agency, zipped, assets in scope, names taken, expected text and whether there
// are problems. The number omitted is the scope less the names: 5 - 4 = 1 in the first row. For
// 123RF it is 3 - 2 = 1, and both files taken have the description that is too long.
test.each([
  [
    'Shutterstock',
    true,
    5,
    ['a.jpg', 'b.jpg', 'c.jpg', 'd.mp4'],
    'Image and video CSVs saved in a ZIP for all assets · Shutterstock · 1 unsupported file omitted.',
    true,
  ],
  ['Shutterstock', false, 1, ['a.mov'], 'Video CSV saved for all assets · Shutterstock.', false],
  ['Dreamstime', true, 2, ['a.jpg', 'b.mp4'], 'Dreamstime image and video CSVs saved in a ZIP for all assets.', false],
  ['Dreamstime', false, 1, ['a.jpg'], 'Metadata CSV saved for all assets · Dreamstime.', false],
  [
    'Depositphotos',
    false,
    3,
    ['a.jpg'],
    'Metadata CSV saved for all assets · Depositphotos · 2 unsupported or AI-generated files omitted.',
    true,
  ],
  [
    '123RF',
    true,
    3,
    ['a.jpg', 'b.mp4'],
    'Metadata CSV saved for all assets · 123RF · 1 unsupported file omitted · 2 descriptions exceed 180 characters.',
    true,
  ],
  [
    'Storyblocks',
    false,
    2,
    ['b.mp4'],
    'Metadata CSV saved for all assets · Storyblocks · 1 file has a title (16–140 characters) or keyword count (6–100) Storyblocks would reject.',
    true,
  ],
  [
    'VideoHive',
    false,
    1,
    ['b.mp4'],
    'Metadata CSV saved for all assets · VideoHive · 1 video had no matching VideoHive category from Category 1.',
    true,
  ],
])('what is said of an export for %s (in one archive: %s)', (agency, zipped, inScope, names, text, hasProblems) => {
  // All taken assets share the same words, so a notice about the words counts every file that it
  // applies to.
  const taken = names.map((name) => asset(name, words));
  expect(savedMessage({ agency, scope: 'all', zipped, inScope, taken })).toEqual({ text, hasProblems });
});

// The uploaded scope has one sentence for all agencies; for the other scopes the agency's own
// wording comes first.
test('an export of nothing says why', () => {
  expect(emptyMessage('VideoHive', 'uploaded')).toBe('No VideoHive assets are marked Uploaded in this scope.');
  expect(emptyMessage('VideoHive', 'all')).toBe('There are no videos in this scope to export.');
});

test('finished uploads become the files of their agencies', async () => {
  const job = (agency: string, filename: string, rest: Partial<UploadJob> = {}) =>
    ({ agency, filename, sourcePath: `/p/${filename}`, stage: 'completed', mediaKind: 'photo', ...rest }) as UploadJob;
  // Holds just what `offerPreviousUploads` uses. `extensions` starts empty because the function
  // under test is put there by that call, and the record of one path is null to stand for a file
  // that the library no longer knows.
  const context = {
    extensions: {},
    api: {
      getAppPreference: async () => null,
      getAssetState: async (path: string) => (path === '/p/gone.jpg' ? null : { metadata: { title: path } }),
      preflightUploadItem: vi.fn(async () => ({ ok: true, epsJpegCompanionPath: '/p/Logo.JPEG' })),
    } as unknown as WorkspaceApi,
  } as WorkspaceContext;
  offerPreviousUploads(context);
  // The repeated Pond5 job must give one row, the failed one none, and the file without a record a
  // row with empty cells. The two jobs for the same vector file show how the agencies differ in
  // the name they get.
  const files = await context.extensions.ferlaneBuildPreviousUploadCSVs?.([
    job('Dreamstime', 'logo.eps', { remoteFilename: 'logo_2.eps' }),
    job('Pond5', 'a.jpg'),
    job('Pond5', 'a.jpg'),
    job('Pond5', 'gone.jpg'),
    job('Pond5', 'b.jpg', { stage: 'failed' }),
    job('Depositphotos', 'logo.eps', { remoteFilename: 'logo_2.zip' }),
  ]);
  // Leaves out the header row and the empty piece behind the last line break, and cuts each row to
  // 20 characters, enough to tell the name and the first cells.
  const rows = files?.map(({ name, content }) => [
    name,
    ...content
      .split('\r\n')
      .slice(1, -1)
      .map((row) => row.slice(0, 20)),
  ]);
  // The Dreamstime row takes its extension from the companion Logo.JPEG, in lower case, and the
  // rest from the remote name logo_2.eps.
  expect(rows).toEqual([
    ['ferlane-dreamstime-images.csv', '"logo_2.jpeg","","/p'],
    ['ferlane-pond5.csv', '"a.jpg","/p/a.jpg","', '"gone.jpg","","","",'],
    ['ferlane-depositphotos.csv', '"logo_2.zip","/p/log'],
  ]);
});

const files = (...names: string[]) => names.map((name) => ({ name, path: `/p/${name}` }));

// Numbers have at least three digits, the affixes are trimmed and joined with an underscore, and
// only the last extension is kept, as a.b.jpg shows. README and .hidden have none to keep.
test.each([
  [{ prefix: ' Coast ', suffix: '', start: 1 }, ['Coast_001.jpg', 'Coast_002.JPG', 'Coast_003', 'Coast_004']],
  [{ prefix: '', suffix: 'Peru', start: 2001 }, ['2001_Peru.jpg', '2002_Peru.JPG', '2003_Peru', '2004_Peru']],
])('%j numbers the files and keeps their extensions', (pattern, names) =>
  expect(proposedNames(files('a.b.jpg', 'b.JPG', 'README', '.hidden'), pattern)).toEqual(names),
);

test('new names are held against the rule, the folder, the library and each other', () => {
  const renamed = files('2001.jpg', 'b.jpg', 'c.jpg');
  // The folder holds 2001.jpg, which is itself being renamed, and Taken.jpg, which is not. A
  // library of null means that its names are not known.
  const check = (names: string[], library: string[] | null = []) =>
    checkNames(renamed, names, takenNames(files('2001.jpg', 'Taken.jpg')), library && takenNames(files(...library)));
  expect(check(['x_1.jpg', 'x_2.jpg', 'x_3.jpg'], ['b.jpg']).warnings).toEqual([]);
  // A file may keep its own name, although that name is found in the folder.
  expect(check(['2001.jpg', 'b.jpg', 'x.jpg']).warnings).toEqual([]);
  // Each name meets a different objection, and each match differs in case: 2001.JPG is the present
  // name of the first file, taken.jpg lies in the folder and x.jpg is in the library.
  const { warnings, objections } = check(['x.jpg', '2001.JPG', 'taken.jpg'], ['X.jpg']);
  expect(warnings).toEqual([
    'This name is still used by another selected file.',
    'A file with this name already exists in the folder.',
    'This filename already appears in the library database.',
  ]);
  // The keys are in lower case, which is how the preview looks them up.
  expect([...objections.keys()]).toEqual(['2001.jpg', 'taken.jpg', 'x.jpg']);
  // The hyphen breaks the naming rule, and x.jpg and X.jpg count as the same name. Without library
  // names there is no warning about the library.
  expect(check(['a-b.jpg', 'x.jpg', 'X.jpg'], null).warnings).toEqual([
    expect.stringContaining('Use only ASCII letters'),
    'This rename pattern creates duplicate filenames.',
  ]);
});
