import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import sharp from 'sharp';

/** Width and height of each drawn landscape, with the hue of its sky. */
const SCENES: [name: string, width: number, height: number, hue: number][] = [
  ['algarve_sunset_0412.jpg', 1500, 1000, 18],
  ['algarve_dawn_pano.jpg', 1760, 800, 205],
  ['serra_ridges_0377.jpg', 1500, 1000, 215],
  ['fir_forest_fog_0291.jpg', 1000, 1440, 165],
  ['tide_line_0163.jpg', 1500, 1000, 190],
  ['poppy_field_0520.jpg', 1500, 1000, 95],
  ['dune_light_0098.jpg', 1500, 1000, 36],
  ['city_bokeh_0044.jpg', 960, 1440, 262],
  ['lake_mirror_0735.jpg', 1500, 1000, 222],
  ['lavender_rows_0610.jpg', 1500, 1000, 275],
  ['canyon_wall_0231.jpg', 1200, 1200, 12],
  ['winter_stars_0007.jpg', 1500, 1000, 245],
];

/** Draws the sample photographs into a folder and answers their paths; what is there already stays. */
export async function drawSamplePhotos(folder: string): Promise<string[]> {
  mkdirSync(folder, { recursive: true });
  return Promise.all(SCENES.map(([name, width, height, hue]) => drawPhoto(join(folder, name), width, height, hue)));
}

/** Three moving seconds with a tone, as MP4, with a still of the same name beside it. */
export async function filmSampleVideo(file: string): Promise<string> {
  const still = file.replace(/\.mp4$/, '.jpg');
  if (existsSync(file) && existsSync(still)) return file;
  const unfinished = `${file}.${process.pid}.mp4`;
  const picture = 'gradients=s=960x540:d=3:r=25:c0=#1c3c60:c1=#d98c3a:x0=0:y0=0:x1=960:y1=540:speed=0.02';
  const sound = 'sine=frequency=330:duration=3';
  const output = ['-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-movflags', 'faststart', unfinished];
  const inputs = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', sound];
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', ...inputs, ...output]);
  await promisify(execFile)('ffmpeg', ['-v', 'error', '-y', '-ss', '1', '-i', unfinished, '-frames:v', '1', still]);
  renameSync(unfinished, file);
  return file;
}

async function drawPhoto(file: string, width: number, height: number, hue: number): Promise<string> {
  if (existsSync(file)) return file;
  const picture = await sharp(Buffer.from(landscape(width, height, hue)))
    .jpeg({ quality: 88 })
    .toBuffer();
  const unfinished = `${file}.${process.pid}`;
  writeFileSync(unfinished, picture);
  renameSync(unfinished, file);
  return file;
}

function landscape(width: number, height: number, hue: number): string {
  const ridges = [0.52, 0.62, 0.74, 0.86].map((top, index) => ridge(width, height, top, hue, index));
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <defs><linearGradient id="sky" x2="0" y2="1">
      <stop stop-color="hsl(${hue + 25} 45% 38%)"/><stop offset=".65" stop-color="hsl(${hue} 70% 76%)"/>
    </linearGradient></defs>
    <rect width="100%" height="100%" fill="url(#sky)"/>
    <circle cx="${width * (0.25 + (hue % 50) / 100)}" cy="${height * 0.36}" r="${height * 0.07}" fill="#fff8e0"/>
    ${ridges.join('')}
  </svg>`;
}

function ridge(width: number, height: number, top: number, hue: number, index: number): string {
  const points = Array.from({ length: 41 }, (_, step) => {
    const wave = Math.sin(step * 0.55 + hue + index * 2) + Math.sin(step * 1.7 + index * 5 + hue) * 0.35;
    return `${((step / 40) * width).toFixed(1)},${(height * (top + wave * 0.045)).toFixed(1)}`;
  });
  const color = `hsl(${hue + 8} 38% ${52 - index * 11}%)`;
  return `<polygon points="0,${height} ${points.join(' ')} ${width},${height}" fill="${color}"/>`;
}
