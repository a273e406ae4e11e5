/*
 * Compares the metadata reader's results with files whose content is known. One movie comes from
 * FFmpeg with real tags; the others are put together byte by byte from small box builders, so that
 * a test can vary a single header field. The builders nest from plain numbers up to whole tracks,
 * and technicalOf writes the result to disk and reads it back. The last tests turn to deep
 * nesting, truncated files and broken lengths.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readVideoEmbeddedMetadata, readVideoTechnicalMetadata } from './box-reader.ts';
import { createMediaFolder, run, tagsOf } from './media.fixture.ts';

const folder = createMediaFolder();

test('a ProRes movie with a phone’s tags reads as ExifTool reads it', async () => {
  const file = join(folder, 'phone.mov');
  const tags = {
    make: 'Apple',
    model: 'iPhone 15',
    title: 'Закат над морем',
    keywords: 'море, 夕日; غروب',
    'location.ISO6709': '+48.8584+002.2945+035.000/',
    'location.name': 'Paris',
    creationdate: '2023-05-01T10:20:30+0200',
  };
  // The location key is written with capitals here, while the reader asks for it in lower case;
  // the coordinates expected below show that both meet.
  const options = Object.entries(tags).flatMap(([key, value]) => ['-metadata', `com.apple.quicktime.${key}=${value}`]);
  const picture = [
    '-f',
    'lavfi',
    '-i',
    'testsrc=s=320x180:r=30000/1001:d=1',
    '-f',
    'lavfi',
    '-i',
    'anullsrc',
    '-t',
    '1',
  ];
  // Without use_metadata_tags FFmpeg's MOV writer would not store these freely named keys.
  run(
    'ffmpeg',
    '-v',
    'error',
    ...picture,
    '-c:v',
    'prores',
    '-pix_fmt',
    'yuv422p10le',
    ...options,
    '-movflags',
    'use_metadata_tags',
    file,
  );

  // Thirty frames of 1001/30000 seconds make the duration 1.001, not 1. The height of 35 metres in
  // the location text is dropped, and the make is put before a model that does not repeat it.
  expect(await readVideoTechnicalMetadata(file)).toEqual({
    captured: '2023-05-01T10:20:30+0200',
    camera: 'Apple iPhone 15',
    coordinates: '48.858400, 2.294500',
    colorSpace: '',
    codec: 'Apple ProRes 422',
    frameRate: 29.97,
    width: 320,
    height: 180,
    displayWidth: 320,
    displayHeight: 180,
    duration: 1.001,
    hasAudio: true,
  });
  const found = await readVideoEmbeddedMetadata(file);
  expect(found).toEqual({ title: tags.title, description: '', keywords: ['море', '夕日', 'غروب'], location: 'Paris' });
  expect(tagsOf(file)['Keys:Title']).toBe(found.title);
});

const u16 = (...values: number[]) => Buffer.from(values.flatMap((value) => [value >> 8, value & 255]));
const u32 = (...values: number[]) => Buffer.concat(values.map((value) => u16(value >>> 16, value & 0xffff)));
/**
 * The type is encoded as Latin-1 so that the sign in "©day" takes one byte and the type stays four
 * bytes long; the length in front includes the eight bytes of the header.
 */
const box = (type: string, ...content: (Buffer | string)[]) => {
  const body = Buffer.concat(content.map((part) => (typeof part === 'string' ? Buffer.from(part) : part)));
  return Buffer.concat([u32(body.length + 8), Buffer.from(type, 'latin1'), body]);
};
/**
 * A length field of 1 announces a 64-bit length after the type, which makes the header 16 bytes
 * long.
 */
const largeBox = (type: string, body: Buffer) =>
  Buffer.concat([u32(1), Buffer.from(type), u32(0, body.length + 16), body]);

interface Track {
  handler?: string;
  flags?: number;
  size?: [number, number];
  codec?: string;
  times?: Buffer;
  /** The first row of the matrix in its header. */
  row?: number[];
}

/**
 * The defaults describe 300 frames of 1001 units at 30000 units a second: 29.97 frames a second
 * and 300300 / 30000 = 10.01 seconds. Width and height in the track header are fixed-point
 * numbers, hence the factor 65536.
 */
function track({
  handler = 'vide',
  flags = 3,
  size = [0, 0],
  codec = 'avc1',
  times = u32(0, 1, 300, 1001),
  row = [65536, 0],
}: Track) {
  const [width, height] = size;
  return box(
    'trak',
    box('tkhd', u32(flags), Buffer.alloc(36), u32(...row), Buffer.alloc(28), u32(width * 65536, height * 65536)),
    box(
      'mdia',
      box('mdhd', u32(0, 0, 0, 30000, 300300)),
      box('hdlr', u32(0, 0), handler),
      box(
        'minf',
        box('stbl', box('stsd', u32(0, 1), box(codec, Buffer.alloc(24), u16(width, height))), box('stts', times)),
      ),
    ),
  );
}

/**
 * Each call overwrites the same file, so one call has to be awaited before the next.
 */
async function technicalOf(...parts: Buffer[]) {
  const file = join(folder, 'made.mp4');
  writeFileSync(file, Buffer.concat(parts));
  return readVideoTechnicalMetadata(file);
}

const main: Track = { size: [1920, 1080], codec: 'hvc1' };
const preview: Track = { size: [160, 90], codec: 'mjpg' };

// Area decides among enabled tracks, and disabled ones count only when no enabled track has a
// size. A track without any size is still used for its codec. The time table of 300,000 bytes
// exceeds the 262,144 that payload reads.
test.each([
  [
    'the larger enabled track',
    [preview, main],
    { codec: 'H.265/HEVC', width: 1920, frameRate: 29.97, duration: 10.01 },
  ],
  [
    'an enabled preview before a disabled track',
    [{ ...main, flags: 0 }, preview],
    { codec: 'Motion JPEG', width: 160 },
  ],
  [
    'an upright film that a phone has stored lying',
    [{ ...main, row: [0, 65536] }],
    { width: 1080, height: 1920, displayWidth: 1080, displayHeight: 1920 },
  ],
  ['an unknown codec by its four characters', [{ codec: 'xyz1' }], { codec: 'xyz1', width: null, height: null }],
  ['sound alone', [{ handler: 'soun' }], { codec: '', width: null, hasAudio: true }],
  ['no track', [], { hasAudio: null, duration: null }],
  [
    'an endless time table',
    [{ ...main, times: Buffer.alloc(300_000) }],
    { frameRate: null, duration: 10.01, width: 1920 },
  ],
])('the details are those of %s', async (_, tracks: Track[], expected) => {
  // The media box in front has a 64-bit length, so moov is found only if that length is followed
  // correctly. No movie header is present, which leaves the duration to the track.
  const details = await technicalOf(largeBox('mdat', Buffer.alloc(9)), box('moov', ...tracks.map(track)));
  expect(details).toMatchObject(expected);
});

/**
 * Dates count seconds from the start of 1904, and 1200 units at 600 a second make two seconds.
 */
const mvhd = (seconds: number) => box('mvhd', u32(0, seconds, seconds, 600, 1200));
const classic = (text: string) => Buffer.concat([u16(Buffer.byteLength(text), 0x55c4), Buffer.from(text)]);
const item = (text: string) => box('data', u32(1, 0), text);
const keys = box('keys', u32(0, 1), box('mdta', 'com.apple.quicktime.creationdate'));

// The one-second header date must lose to the classic item. In the keyed cases the item's type is
// the number 1, which points to the first key; the two differ in the four bytes before the
// children of meta, which QuickTime leaves out.
test.each([
  ['its header, in UTC', [mvhd(3_765_781_230)], '2023-05-01 10:20:30'],
  ['a header without a date', [mvhd(0)], ''],
  ['a classic item', [mvhd(1), box('udta', box('©day', classic('2023-05-01')))], '2023-05-01'],
  ['a keyed item', [box('meta', u32(0), box('hdlr'), keys, box('ilst', box('\0\0\0\x01', item('2022'))))], '2022'],
  [
    'a keyed item as QuickTime writes it',
    [box('meta', box('hdlr'), keys, box('ilst', box('\0\0\0\x01', item('2021'))))],
    '2021',
  ],
])('a movie’s date comes from %s', async (_, content, captured) => {
  expect((await technicalOf(box('moov', ...content))).captured).toBe(captured);
});

test('boxes deep in boxes are not looked into: a damaged file can have a million of them', async () => {
  let boxes = box('udta', box('©mak', 'Canon'));
  for (let depth = 0; depth < 9; depth++) boxes = box('moov', boxes);
  expect((await technicalOf(boxes)).camera).toBe('');
});

test('cut off and damaged files give what was readable', async () => {
  const whole = Buffer.concat([
    box('ftyp', 'isom'),
    box('moov', mvhd(0), track(main), box('udta', box('©mak', 'Canon'))),
  ]);
  // Every cut leaves moov with a stated length beyond the end of the file, or no header at all, so
  // the box list stops before it.
  for (let length = 0; length < whole.length; length += 37) {
    expect((await technicalOf(whole.subarray(0, length))).camera).toBe('');
  }
  // A length of 0 lets moov run to the end of the file. The closing box states 4 bytes, less than
  // its own header, which ends the list but keeps the boxes before it.
  const openEnd = Buffer.concat([box('ftyp'), u32(0), Buffer.from('moov'), mvhd(0), track(main), u32(4, 0)]);
  expect(await technicalOf(openEnd)).toMatchObject({ duration: 2, width: 1920, hasAudio: false });
  await expect(readVideoTechnicalMetadata(join(folder, 'missing.mp4'))).rejects.toThrow('ENOENT');
});
