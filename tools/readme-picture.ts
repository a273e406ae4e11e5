import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { copySamplePhotos, filmSampleVideo } from '../e2e/support/sample-photos.ts';
import { openComputer } from '../e2e/support/signed-in.ts';
import type { WorkspaceApi } from '../src/shared/bridge/workspace.ts';
import type { DeliveryStatus } from '../src/shared/records/asset.ts';
import type { FolderNode } from '../src/shared/records/folder.ts';
import { buildProgram } from './build.ts';

declare const ferlane: WorkspaceApi;

const AGENCIES = ['Shutterstock', 'Adobe Stock', 'Getty Images / iStock', 'Dreamstime'];
const KEYWORDS = ['landscape', 'nature', 'outdoors', 'tranquil scene', 'scenics', 'no people', 'copy space', 'travel'];

interface Photo {
  name: string;
  title: string;
  location: string;
  /** One for each agency; the last one stands for all that follow. */
  statuses: DeliveryStatus[];
}
const photo = (name: string, title: string, location: string, ...statuses: DeliveryStatus[]): Photo => {
  return { name, title, location, statuses };
};

const PHOTOS = [
  photo('lake_mirror_0735.jpg', 'Firs mirrored in a calm mountain lake', 'Tyrol, Austria', 'To upload'),
  photo('algarve_dawn_pano.jpg', 'Pale sun over the Atlantic at dawn', 'Algarve, Portugal', 'To upload'),
  photo('dune_light_0098.jpg', 'Evening light on desert dunes', 'Merzouga, Morocco', 'In queue', 'Uploaded'),
  photo(
    'fir_forest_fog_0291.jpg',
    'Fir forest rising out of the fog',
    'Black Forest, Germany',
    'Uploaded',
    'In review',
  ),
  photo('open_sea_noon.mp4', 'Open water under summer clouds', 'Algarve, Portugal', 'Uploaded', 'In review'),
  photo('algarve_sunset_0412.jpg', 'Sun over the calm Atlantic', 'Algarve, Portugal', 'Online', 'In review', 'Online'),
  photo('tide_line_0163.jpg', 'Turquoise surf on a sandy beach', 'Algarve, Portugal', 'Online'),
  photo('lavender_rows_0610.jpg', 'Lavender in full bloom', 'Provence, France', 'Online', 'To correct', 'Online'),
  photo('city_bokeh_0044.jpg', 'City lights out of focus', 'Lisbon, Portugal', 'Online', 'Rejected', 'Online'),
  photo('serra_ridges_0377.jpg', 'Mountain ridges in the haze', 'Serra da Estrela, Portugal', 'Online'),
  photo('poppy_field_0520.jpg', 'Poppies in a summer meadow', 'Tuscany, Italy', 'Online'),
  photo('winter_stars_0007.jpg', 'Milky Way above a dark forest', 'Lapland, Finland', 'Online'),
  photo('canyon_wall_0231.jpg', 'Layers of red rock', 'Utah, United States', 'Online'),
];

/** `node tools/run.mjs readme-picture` takes `docs/workspace.png` anew: the real program with real files. */
export async function main(): Promise<void> {
  await buildProgram();
  const home = mkdtempSync(join(tmpdir(), 'ferlane-picture-'));
  const year = join(home, 'Photos', '2024');
  const folder = join(year, 'October submission');
  await fillFolders(year, folder);
  const computer = await openComputer();
  try {
    const { page } = await computer.openWorkspace();
    await page.setViewportSize({ width: 1500, height: 930 });
    await openLibrary(page, year, folder);
    await page.evaluate(writeMetadata, { folder, photos: PHOTOS, keywords: KEYWORDS, agencies: AGENCIES });
    await openLibrary(page, year, folder);
    await page.locator('.asset-card[data-asset-name^=algarve_sunset]').click();
    await page.locator('.preview-toggle').click();
    await page.locator('#preview-image[src]').evaluate((image: HTMLImageElement) => image.decode());
    const picture = sharp(await page.screenshot()).png({ palette: true, quality: 90, effort: 10 });
    mkdirSync('docs', { recursive: true });
    writeFileSync('docs/workspace.png', await picture.toBuffer());
  } finally {
    await computer.close();
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function fillFolders(year: string, folder: string): Promise<void> {
  const photos = copySamplePhotos(folder);
  for (const file of photos) await enlarge(file);
  await filmSampleVideo(join(folder, 'open_sea_noon.mp4'));
  rmSync(join(folder, 'open_sea_noon.jpg'));
  const camera = [
    '-Model=Nordlicht N5',
    '-DateTimeOriginal=2024:09:14 18:42:10',
    '-GPSLatitude=47.26',
    '-GPSLatitudeRef=N',
  ];
  execFileSync('exiftool', [
    '-q',
    '-overwrite_original',
    ...camera,
    '-GPSLongitude=11.39',
    '-GPSLongitudeRef=E',
    ...photos,
  ]);
  for (const name of ['Iceland', 'Portugal', 'Provence']) copySamplePhotos(join(year, name));
}

/** As large as from a camera: agencies take no small photos. */
async function enlarge(file: string): Promise<void> {
  const { width } = await sharp(file).metadata();
  const larger = sharp(file).resize({ width: 2 * width });
  writeFileSync(file, await larger.jpeg({ quality: 88 }).toBuffer());
}

/** Shows the folder as after a restart. */
async function openLibrary(page: Page, year: string, folder: string): Promise<void> {
  const node = (path: string, children: FolderNode[] = []) => ({ name: basename(path), path, children });
  const children = ['Iceland', basename(folder), 'Portugal', 'Provence'].map((name) => node(join(year, name)));
  const inclusion = Object.fromEntries(
    AGENCIES.map((name) => [name, { enabled: true, photos: true, videos: true, exclusive: false }]),
  );
  await page.evaluate(
    async ({ root, queue, opened, agencies }) => {
      await ferlane.saveAgencyInclusion(agencies);
      await ferlane.setAddedFolders([root]);
      await ferlane.setWorkingFolders(queue);
      await ferlane.setLastOpenedFolder(opened);
    },
    { root: node(year, children), queue: children.slice(0, 1), opened: folder, agencies: inclusion },
  );
  await page.reload();
  await page.getByText(`${PHOTOS.length} assets`).waitFor();
  await page.waitForFunction(() => {
    const pictures = [...document.querySelectorAll<HTMLImageElement>('.asset-card img')];
    return pictures.length > 0 && pictures.every(({ naturalWidth }) => naturalWidth > 0);
  });
}

/** Runs in the page: saves what the photographer would have typed, one file after the other. */
async function writeMetadata(work: { folder: string; photos: Photo[]; keywords: string[]; agencies: string[] }) {
  const assets = await ferlane.getCachedDirectoryAssets(work.folder);
  for (const { name, title, location, statuses } of work.photos) {
    const asset = assets.find((each) => each.name === name);
    if (!asset) throw new Error(`The library has no ${name}`);
    const subjects = name.replace(/(_\d+)?\.\w+$/, '').split('_');
    const metadata = {
      ...asset.metadata,
      title,
      location,
      description: `${title}, ${location}`,
      keywords: [...subjects, ...work.keywords],
      category: 'Nature',
      category2: 'Parks/Outdoor',
      releases: 'No releases required',
    };
    const changes = work.agencies.map((agency, index) => {
      return [agency, { status: statuses[index] ?? statuses.at(-1), before: null }];
    });
    await ferlane.saveAssetMetadata({ ...asset, metadata });
    await ferlane.changeAssetStatuses(asset.path, Object.fromEntries(changes));
  }
}
