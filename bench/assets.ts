import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import sharp from 'sharp';
import type { DesktopWindow } from '../src/desktop/types.ts';
import { createAssetService } from '../src/main/features/assets/asset-service.ts';
import { groupsOf, SCAN_BATCH_SIZE } from '../src/main/features/assets/scan/groups.ts';
import { createEmbeddedMetadata } from '../src/main/features/metadata/embedded.ts';
import { EMBEDDED_TAGS } from '../src/main/features/metadata/embedded-fields.ts';
import { readTechnicalMetadata } from '../src/main/features/metadata/technical.ts';
import { writtenTags } from '../src/main/features/metadata/written-tags.ts';
import { createPreviewService } from '../src/main/features/previews/preview-service.ts';
import { createSvgDrawing } from '../src/main/features/previews/svg-drawing.ts';
import { createExifTool, exiftool } from '../src/main/integrations/media-tools/exiftool.ts';
import { readTagsOfMany } from '../src/main/integrations/media-tools/exiftool-batch.ts';
import { AssetDatabase } from '../src/main/persistence/asset-database.ts';
import type { Library } from '../src/main/persistence/operations.ts';
import { createSlots } from '../src/main/platform/slots.ts';
import { getReadyToStart } from '../src/main/platform/start-program.ts';
import { createWorkerClient } from '../src/main/platform/worker-client.ts';
import type { AssetMetadata, AssetRecord } from '../src/shared/records/asset.ts';
import { compared, inMs, milliseconds, type PrintRow } from './figures.ts';
import { growLibrary } from './large-folder.ts';
import { collectGarbage } from './memory.ts';

const PHOTOS = 600;
const MANY_FILES = 20_000;
/** ExifTool would need minutes for all of them: it reads these, and its time is scaled. */
const READ_BY_EXIFTOOL = 1200;
const SAVES = 200;
const THUMBNAILS = 100;
const WINDOW = { id: 1, isDestroyed: () => false, on: () => () => {} } as unknown as DesktopWindow;
export const CALLER = { window: WINDOW, isMainFrame: true, url: '' };

/** Scans and saves, each beside the tools that do the bulk of the work, alone over the same files. */
export async function run(print: PrintRow): Promise<void> {
  getReadyToStart();
  const root = await mkdtemp(join(tmpdir(), 'ferlane-bench-'));
  const libraryFile = join(root, 'ferlane.sqlite');
  const library = openLibrary(libraryFile);
  const service = createService(library);
  let longestPause = 0;
  const measured = async (work: () => unknown) => {
    // The measurement's own, from the tools beside which it was taken.
    collectGarbage();
    const delays = monitorEventLoopDelay({ resolution: 2 });
    delays.enable();
    const time = await milliseconds(work);
    delays.disable();
    longestPause = Math.max(longestPause, delays.max / 1e6);
    return time;
  };
  const load = (folder: string) => service.handlers.assets.loadDirectory(CALLER, folder, 'bench', 100);
  try {
    const folder = join(root, 'photos');
    // A program of its own: what drawing takes of memory would slow down the start of every other program.
    execFileSync(process.execPath, ['tools/run.mjs', 'sample-library', folder, String(PHOTOS)]);
    const photos = readdirSync(folder).map((name) => join(folder, name));

    const scan = await measured(() => load(folder));
    const reading = await milliseconds(() => readTags(photos));
    const libvips = await milliseconds(() => drawPictures(photos, smallPicture));
    print(compared(`Scanning ${PHOTOS} new photos`, scan, Math.max(reading, libvips), '1.3'));

    // Every second one has 12 megapixels: of larger ones, fewer are drawn at once.
    const shown = photos.filter((_, n) => n % 2 === 0).slice(0, THUMBNAILS);
    const { getThumbnail } = createPreviews(root);
    const thumbnails = await measured(() => Promise.all(shown.map((path) => getThumbnail(CALLER, path, 480))));
    const plain = await milliseconds(() => drawPictures(shown, (path) => thumbnail(path, join(root, basename(path)))));
    print(compared(`Thumbnails of ${THUMBNAILS} photos`, thumbnails, plain, '1.3'));

    const many = join(root, 'many');
    await growLibrary(libraryFile, many, MANY_FILES);
    const files = readdirSync(many).map((name) => join(many, name));
    const rescan = await measured(() => load(many));
    const scaled =
      (await milliseconds(() => readTags(files.slice(0, READ_BY_EXIFTOOL)))) * (MANY_FILES / READ_BY_EXIFTOOL);
    print(compared('Scanning 20,000 unchanged files', rescan, scaled, '0.05'));

    const records = library.getAssetsUnderDirectory(folder);
    const saves = await measured(() => saveAll(service, records.slice(0, SAVES)));
    const writes = await milliseconds(() => writeAll(records.slice(SAVES, 2 * SAVES)));
    print(compared(`Saving the metadata of ${SAVES} photos into them`, saves, writes, '1.2'));

    print({ figure: 'Longest pause of the main thread', value: inMs(longestPause), goal: '50 ms' });
    print({ figure: 'Peak memory', value: `${Math.round(process.resourceUsage().maxRSS / 1024)} MB` });
  } finally {
    library.close();
    await rm(root, { recursive: true, force: true });
  }
}

/** As the program opens it: no commit waits for the disk. */
export function openLibrary(file: string): Library {
  return new AssetDatabase(
    file,
    createWorkerClient(resolve('dist/src/main/persistence/database/checkpoint.worker.js')),
  );
}

export function createService(library: Library) {
  const translate = (text: string) => text;
  const dialogs = { messageBox: async () => ({ response: 2, checkboxChecked: true }), openFolder: async () => null };
  const windows = { focused: () => null };
  return createAssetService({
    getDatabase: () => library,
    // What the pages are told is put into words as for a real one.
    messages: {
      to: (...message) => void JSON.stringify(message.slice(1)),
      toAll: (...message) => void JSON.stringify(message),
      toOthers: () => {},
    },
    dialogs,
    preserveMovedPreviews: async () => {},
    clipboard: { writeText: async () => {} },
    embedded: createEmbeddedMetadata({ dialogs, windows, translate, preserveMetadataPreviews: async () => {} }),
    readers: {
      readTechnicalMetadata,
      readVideoTechnicalMetadata: async () => ({}),
      reverseGeocode: async () => 'Porto',
    },
    translate,
    getLanguage: () => 'en',
    getSettings: () => ({}),
    saveSetting: () => {},
    locateFfmpeg: () => 'ffmpeg',
    isAudioSilent: async () => null,
  });
}

async function readTags(paths: readonly string[]): Promise<void> {
  for (const batch of groupsOf(SCAN_BATCH_SIZE, paths)) await readTagsOfMany(batch, EMBEDDED_TAGS);
}

/** As many at once as the program draws. */
async function drawPictures(paths: readonly string[], draw: (path: string) => Promise<unknown>): Promise<void> {
  const oneOfFive = createSlots(5);
  await Promise.all(paths.map((path) => oneOfFive(() => draw(path))));
}

const smallPicture = (path: string) => sharp(path).rotate().resize(192, 192).raw().toBuffer();

const thumbnail = (path: string, output: string) =>
  sharp(path).rotate().resize(480, 480, { fit: 'inside' }).sharpen({ sigma: 0.5 }).jpeg({ quality: 88 }).toFile(output);

function createPreviews(userData: string) {
  return createPreviewService({
    userData,
    appRoot: '',
    exiftool,
    svg: createSvgDrawing(''),
    messages: { to() {}, toAll() {}, toOthers() {} },
    locateFfmpeg: () => 'ffmpeg',
    isShuttingDown: () => false,
  }).handlers;
}

const newMetadata = ({ name }: AssetRecord): AssetMetadata => ({
  title: `A quiet street in the morning light, ${name}`,
  description: 'Quiet street in the morning',
  keywords: ['street', 'morning', 'tree', 'façade', 'туман', '夕暮れ'],
});

async function saveAll(service: ReturnType<typeof createService>, records: AssetRecord[]): Promise<void> {
  const save = (record: AssetRecord) =>
    service.handlers.metadata.saveAssetMetadata(CALLER, { ...record, metadata: newMetadata(record) });
  for (const result of await Promise.all(records.map(save))) if (!result.ok) throw new Error(result.error);
}

async function writeAll(records: AssetRecord[]): Promise<void> {
  const alone = createExifTool();
  for (const record of records) await alone.writeTags(record.path, writtenTags(newMetadata(record)));
  await alone.close();
}
