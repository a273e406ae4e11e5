import { copyFile, mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { cpus } from 'node:os';
import { join } from 'node:path';
import { ExifTool } from 'exiftool-vendored';
import sharp from 'sharp';
import { runProgram } from '../src/main/integrations/media-tools/run-program.ts';
import { createSlots } from '../src/main/platform/slots.ts';
import { drawPhoto, type Size } from './drawn-photo.ts';
import { TAG_STYLES } from './mixed-library/tag-styles.ts';

const FOLDERS = 40;
const SMALL_PHOTOS = 60;
const AT_ONCE = 6;
const SMALL: readonly Size[] = [
  [900, 600],
  [600, 900],
  [960, 540],
  [800, 800],
];
/** 12, 24 and 50 megapixels. */
const LARGE: readonly Size[] = [
  [4032, 3024],
  [6000, 4000],
  [8640, 5792],
];
const NAMES = ['Algarve', 'Küste & <b>Meer', '100% “Paper”', 'Кавказ', '京都 #3', 'Studio', 'Drone 🛸', 'Scans'];

type Maker = (file: string, number: number) => Promise<unknown>;

/**
 * Some 3,000 files in 40 folders, as years of work leave them: photos large and small, scans, films, vectors
 * with and without companions, with metadata of many programs, and files that are not what they say.
 */
export async function makeMixedLibrary(root: string): Promise<void> {
  const inSlot = createSlots(AT_ONCE);
  const exiftool = new ExifTool({ maxProcs: cpus().length, useMWG: false });
  const folders = Array.from({ length: FOLDERS }, (_, n) => join(root, `${2018 + (n % 8)}`, folderName(n)));
  await Promise.all(folders.map((folder) => mkdir(folder, { recursive: true })));
  const make = async (folder: string, name: string, maker: Maker, number: number) => {
    const file = join(folder, name);
    await inSlot(() => maker(file, number));
    const { tags, options = [] } = TAG_STYLES[number % TAG_STYLES.length] ?? { tags: {} };
    if (!TAGGED.test(name) || Object.keys(tags).length === 0) return;
    await exiftool.write(file, tags, { writeArgs: ['-overwrite_original', ...options] });
  };
  const fill = (folder: string, n: number) => [
    ...Array.from({ length: SMALL_PHOTOS }, (_, i) => make(folder, `DSC_${1000 + i}.jpg`, photo(SMALL), n * 100 + i)),
    ...Object.entries(KINDS).map(([name, maker], i) => make(folder, name, maker, n * 100 + SMALL_PHOTOS + i)),
  ];
  await Promise.all(folders.flatMap(fill));
  await exiftool.end();
  await addOddFiles(folders[0] ?? root);
}

const folderName = (n: number) => `${String(n + 1).padStart(2, '0')} ${NAMES[n % NAMES.length]}`;
const TAGGED = /\.(jpg|png|tif|heic|webp|eps)$/;

function photo(sizes: readonly Size[]): Maker {
  return async (file, number) => writeFile(file, await drawPhoto(number, sizes[number % sizes.length] ?? [900, 600]));
}

const drawn = (number: number) => drawPhoto(number, [1200, 800]).then((jpeg) => sharp(jpeg));

/** What every folder has beside its small photos. */
const KINDS: Record<string, Maker> = {
  'large.jpg': photo(LARGE),
  'phone.heic': async (file, number) => {
    await photo(SMALL)(`${file}.jpg`, number);
    await runProgram('heif-enc', ['-q', '60', `${file}.jpg`, '-o', file]);
    await rm(`${file}.jpg`);
  },
  'scan 16 bit.tif': async (file, number) =>
    (await drawn(number)).toColourspace('rgb16').tiff({ compression: 'lzw' }).toFile(file),
  'print cmyk.tif': async (file, number) =>
    (await drawn(number)).toColourspace('cmyk').tiff({ compression: 'lzw' }).toFile(file),
  'layout.png': async (file, number) => (await drawn(number)).png().toFile(file),
  'web.webp': async (file, number) => (await drawn(number)).webp().toFile(file),
  'waves.mp4': film('libx264', '-pix_fmt', 'yuv420p', '-c:a', 'aac'),
  'waves hevc.mov': film('libx265', '-x265-params', 'log-level=error', '-tag:v', 'hvc1', '-an'),
  'master.mov': film('prores_ks', '-c:a', 'pcm_s16le'),
  'sign.svg': (file, n) => writeFile(file, svg(n)),
  'badge.svg': (file, n) => writeFile(file, svg(n + 7)),
  'badge.jpg': async (file, n) => sharp(Buffer.from(svg(n + 6))).toFile(file),
  'poster.eps': (file, n) => writeFile(file, postscript(n)),
  'icon.eps': (file, n) => writeFile(file, postscript(n + 7)),
  'icon.jpg': async (file, n) => sharp(Buffer.from(svg(n + 5))).toFile(file),
  'drawing.ai': async (file, n) => {
    await writeFile(`${file}.eps`, postscript(n + 9));
    const options = [
      '-q',
      '-dBATCH',
      '-dNOPAUSE',
      '-dEPSCrop',
      '-sDEVICE=pdfwrite',
      `-sOutputFile=${file.replaceAll('%', '%%')}`,
    ];
    await runProgram('gs', [...options, `${file}.eps`]);
    await rm(`${file}.eps`);
  },
};

function film(codec: string, ...options: string[]): Maker {
  return (file, number) => {
    const colors = `c0=0x${hexColor(number)}:c1=0x${hexColor(number + 3)}`;
    const picture = ['-f', 'lavfi', '-i', `gradients=s=640x360:d=2:r=25:${colors}:seed=${number}:speed=0.05`];
    const sound = ['-f', 'lavfi', '-i', `sine=frequency=${200 + (number % 400)}:duration=2`];
    return runProgram('ffmpeg', ['-v', 'error', '-y', ...picture, ...sound, '-c:v', codec, ...options, file]);
  };
}

const hexColor = (n: number) => ((n * 2_654_435_761) >>> 8).toString(16).padStart(6, '0').slice(-6);

const svg = (n: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"><rect width="900" height="600" fill="#${hexColor(n)}"/>
<circle cx="${100 + (n % 700)}" cy="300" r="${60 + (n % 150)}" fill="#${hexColor(n + 1)}"/></svg>\n`;

const postscript = (n: number) => `%!PS-Adobe-3.0 EPSF-3.0
%%BoundingBox: 0 0 900 600
%%EndComments
0.${n % 10} 0.5 0.${(n * 7) % 10} setrgbcolor 0 0 900 600 rectfill
0.9 0.${(n * 3) % 10} 0.2 setrgbcolor ${100 + (n % 700)} 300 ${60 + (n % 150)} 0 360 arc fill
%%EOF
`;

/** Broken, empty and misnamed files, extreme pictures, and what other programs leave beside photos. */
async function addOddFiles(folder: string): Promise<void> {
  const file = (name: string) => join(folder, name);
  const jpeg = await readFile(file('DSC_1001.jpg'));
  const film = await readFile(file('waves.mp4'));
  const contents: Record<string, string | Buffer> = {
    'empty.jpg': '',
    'empty.mov': '',
    'cut off.jpg': jpeg.subarray(0, jpeg.length / 3),
    'cut off.mp4': film.subarray(0, film.length / 2),
    'text.jpg': 'This is no picture.',
    'a jpeg.png': jpeg,
    'a jpeg.heic': jpeg,
    'broken.svg': '<svg xmlns="http://www.w3.org/2000/svg"><g>',
    'latin1.svg': Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"><title>Caf\u00e9</title></svg>', 'latin1'),
    'broken.eps': '%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 10 10\nnonsense\n',
    '._DSC_1001.jpg': '\0\u0005\u0016\u0007 Mac OS X',
    'DSC_1001.xmp': '<x:xmpmeta xmlns:x="adobe:ns:meta/"/>',
    'Thumbs.db': 'x',
    'UPPER.JPG': await drawPhoto(9001, [900, 600]),
    '&copy; <img src=x onerror=alert(1)> %20#?.jpg': await drawPhoto(9002, [900, 600]),
    [`${'long name '.repeat(20)}.jpg`]: await drawPhoto(9003, [900, 600]),
    'a pixel.png': await plain(1, 1).png().toBuffer(),
    'wall.jpg': await plain(30_000, 20_000).jpeg({ quality: 50 }).toBuffer(),
  };
  for (const [name, content] of Object.entries(contents)) await writeFile(file(name), content);
  await mkdir(file('folder.jpg'));
  await copyFile(file('DSC_1002.jpg'), file('DSC_1002 copy.jpg'));
}

const plain = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: '#7a5' }, limitInputPixels: false });
