import { execFile } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';

const PHOTOS = join('e2e', 'support', 'photos');
/** The picture of the sample film. */
const SEA = 'open_sea_noon.jpg';

/** Puts the sample photographs into a folder and answers their paths; what is there already stays. */
export function copySamplePhotos(folder: string): string[] {
  mkdirSync(folder, { recursive: true });
  return readdirSync(PHOTOS)
    .filter((name) => name !== SEA)
    .map((name) => {
      const file = join(folder, name);
      if (!existsSync(file)) copyFileSync(join(PHOTOS, name), file);
      return file;
    });
}

/** Three moving seconds with a tone, as MP4, with a still of the same name beside it. */
export async function filmSampleVideo(file: string): Promise<string> {
  const still = file.replace(/\.mp4$/, '.jpg');
  if (existsSync(file) && existsSync(still)) return file;
  const sea = join(PHOTOS, SEA);
  const unfinished = `${file}.${process.pid}.mp4`;
  const inputs = ['-loop', '1', '-t', '3', '-i', sea, '-f', 'lavfi', '-i', 'sine=frequency=330:duration=3'];
  const output = ['-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-movflags', 'faststart', unfinished];
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...inputs, '-vf', 'crop=960:540:t*50:0', ...output]);
  await sharp(sea).extract({ left: 0, top: 0, width: 960, height: 540 }).toFile(still);
  renameSync(unfinished, file);
  return file;
}
