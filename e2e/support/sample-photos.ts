import { execFile } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';
import {
  clouds,
  dunes,
  field,
  firs,
  type Layer,
  lights,
  paint,
  ridges,
  sky,
  stars,
  sun,
  surf,
  water,
} from './painting.ts';

interface Scene {
  width: number;
  height: number;
  /** From back to front. */
  layers: Layer[];
}

const photo = (width: number, height: number, ...layers: Layer[]): Scene => ({ width, height, layers });

const SCENES: Record<string, Scene> = {
  algarve_sunset_0412: photo(
    1500,
    1000,
    water(0.56, 1, sky('#3b3f78', '#b7678f', '#ffb066'), clouds('#ffb98c', 0.9), sun(0.95, 0.45, '#fff0c0')),
  ),
  algarve_dawn_pano: photo(
    1760,
    800,
    water(0.54, 0.8, sky('#86a9c4', '#c9d8df', '#ffe2bd'), clouds('#ffffff', 0.6), sun(0.7, 0.36, '#fffbe9')),
  ),
  serra_ridges_0377: photo(
    1500,
    1000,
    sky('#5888bf', '#a9c6df', '#e9e7df'),
    sun(1.1, 0.2, '#ffffff'),
    ...ridges(6, 0.4, 0.92, '#a9c2d6', '#17344a'),
  ),
  fir_forest_fog_0291: photo(
    1000,
    1440,
    sky('#b4c4c2', '#d5dedb', '#dfe6e2'),
    ...firs(5, 0.3, 0.9, '#b3c3bf', '#0f2b26'),
  ),
  tide_line_0163: photo(1500, 1000, surf()),
  poppy_field_0520: photo(
    1500,
    1000,
    sky('#4f93d6', '#a5cff0', '#e8f3f4'),
    clouds('#ffffff', 1),
    ...ridges(2, 0.5, 0.54, '#9dbccb', '#6d9a72'),
    field(0.56, '#93b04f', '#3c6a22', '#e0301c'),
  ),
  dune_light_0098: photo(1500, 1000, sky('#3a78ba', '#86b4d8', '#f3dfc2'), ...dunes(4, 0.42, 0.82)),
  city_bokeh_0044: photo(
    960,
    1440,
    sky('#0b0d20', '#1d1938', '#0e0c1e'),
    lights('#ff9a45', '#ff5a86', '#4fa3ff', '#ffd687'),
  ),
  lake_mirror_0735: photo(
    1500,
    1000,
    water(
      0.64,
      0.22,
      sky('#4a80b8', '#9cc0da', '#edf0ea'),
      clouds('#ffffff', 0.7),
      ...ridges(3, 0.36, 0.54, '#a5bdce', '#47687e'),
      ...firs(2, 0.6, 0.66, '#2f5650', '#122b26'),
    ),
  ),
  lavender_rows_0610: photo(
    1500,
    1000,
    sky('#6a9ad2', '#b9cfe6', '#f6e3d6'),
    clouds('#fff4ee', 0.9),
    ...ridges(2, 0.45, 0.48, '#a9b3cc', '#68798c'),
    field(0.5, '#a786da', '#3f4a2c'),
  ),
  canyon_wall_0231: photo(
    1200,
    1200,
    sky('#3f76b8', '#86aed4', '#f1dcc0'),
    ...ridges(5, 0.36, 0.9, '#dba385', '#5a1f12'),
  ),
  winter_stars_0007: photo(
    1500,
    1000,
    sky('#060a1a', '#142348', '#3c568a'),
    stars(),
    ...firs(2, 0.82, 0.95, '#0d1830', '#04070f'),
  ),
};
const SEA = photo(1120, 540, water(0.5, 1, sky('#3f86cc', '#9ccbea', '#e9f2f2'), clouds('#ffffff', 1)));

/** Painting takes a few seconds, the first time. */
const painted = join('.cache', 'painted-photos');

/** Puts the sample photographs into a folder and answers their paths; what is there already stays. */
export function drawSamplePhotos(folder: string): Promise<string[]> {
  mkdirSync(folder, { recursive: true });
  return Promise.all(
    Object.entries(SCENES).map(async ([name, scene]) => {
      const file = join(folder, `${name}.jpg`);
      if (!existsSync(file)) copyFileSync(await paintedPhoto(name, scene), file);
      return file;
    }),
  );
}

/** Three moving seconds with a tone, as MP4, with a still of the same name beside it. */
export async function filmSampleVideo(file: string): Promise<string> {
  const still = file.replace(/\.mp4$/, '.jpg');
  if (existsSync(file) && existsSync(still)) return file;
  const sea = await paintedPhoto('open_sea_noon', SEA);
  const unfinished = `${file}.${process.pid}.mp4`;
  const inputs = ['-loop', '1', '-t', '3', '-i', sea, '-f', 'lavfi', '-i', 'sine=frequency=330:duration=3'];
  const output = ['-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-movflags', 'faststart', unfinished];
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...inputs, '-vf', 'crop=960:540:t*50:0', ...output]);
  await sharp(sea).extract({ left: 0, top: 0, width: 960, height: 540 }).toFile(still);
  renameSync(unfinished, file);
  return file;
}

/** At half the size, then enlarged: as soft as a photograph, and four times as fast. */
async function paintedPhoto(name: string, { width, height, layers }: Scene): Promise<string> {
  const file = join(painted, `${name}.jpg`);
  if (existsSync(file)) return file;
  const [columns, rows] = [width / 2, height / 2];
  const picture = await sharp(paint(layers, columns, rows), { raw: { width: columns, height: rows, channels: 3 } })
    .resize(width, height)
    .blur(0.9)
    .jpeg({ quality: 88 })
    .toBuffer();
  const unfinished = `${file}.${process.pid}`;
  mkdirSync(painted, { recursive: true });
  writeFileSync(unfinished, picture);
  renameSync(unfinished, file);
  return file;
}
