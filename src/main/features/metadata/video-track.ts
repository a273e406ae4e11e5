import { type Box, type BoxFile, boxAt, boxes, numberAt, payload } from './boxes.ts';

export interface VideoTrack {
  /** "vide", "soun" …; empty when unreadable. */
  handler: string;
  enabled: boolean;
  codec: string;
  frameRate: number | null;
  /** The coded size, turned as the film is shown; 0 when unknown, as with the display size. */
  width: number;
  height: number;
  displayWidth: number;
  displayHeight: number;
  duration: number | null;
}

const CODEC_NAMES: Record<string, string> = {
  avc1: 'H.264/AVC',
  avc3: 'H.264/AVC',
  hvc1: 'H.265/HEVC',
  hev1: 'H.265/HEVC',
  mp4v: 'MPEG-4 Part 2',
  mjpg: 'Motion JPEG',
  apch: 'Apple ProRes 422 HQ',
  apcn: 'Apple ProRes 422',
  apcs: 'Apple ProRes 422 LT',
  apco: 'Apple ProRes 422 Proxy',
  ap4h: 'Apple ProRes 4444',
  ap4x: 'Apple ProRes 4444 XQ',
};

export async function readTrack(file: BoxFile, track: Box): Promise<VideoTrack> {
  const media = await boxAt(file, track, 'mdia');
  const handler = media && (await payload(file, await boxAt(file, media, 'hdlr')));
  const time = timing(media ? await payload(file, await boxAt(file, media, 'mdhd')) : null);
  const table = media && (await boxAt(file, media, 'minf', 'stbl'));
  const header = await payload(file, await boxAt(file, track, 'tkhd'));
  const sizes = {
    ...displaySize(header),
    ...(await sampleEntry(file, table && (await boxAt(file, table, 'stsd')))),
  };
  return {
    handler: handler?.toString('latin1', 8, 12) ?? '',
    enabled: !header || header.length < 4 || (numberAt(header, 0) & 3) !== 0,
    ...(isOnItsSide(header) ? turned(sizes) : sizes),
    frameRate: frameRate(table ? await payload(file, await boxAt(file, table, 'stts')) : null, time.scale),
    duration: time.duration,
  };
}

/** The time scale and the duration in seconds of an `mvhd` or `mdhd` box, which begin alike. */
export function timing(header: Buffer | null): { scale: number; duration: number | null } {
  const long = header?.[0] === 1;
  const scale = numberAt(header, long ? 20 : 12);
  const duration = long ? numberAt(header, 24, 8) : numberAt(header, 16);
  return { scale, duration: scale > 0 && duration > 0 ? rounded(duration / scale, 3) : null };
}

type Sizes = Pick<VideoTrack, 'codec' | 'width' | 'height' | 'displayWidth' | 'displayHeight'>;

function displaySize(header: Buffer | null): Pick<Sizes, 'displayWidth' | 'displayHeight'> {
  const size = header?.[0] === 1 ? 88 : 76;
  return { displayWidth: numberAt(header, size) / 65536, displayHeight: numberAt(header, size + 4) / 65536 };
}

/** Phones store an upright film lying, with a matrix that turns it by a quarter: its first row is then (0, ±1). */
function isOnItsSide(header: Buffer | null): boolean {
  const matrix = header?.[0] === 1 ? 52 : 40;
  return numberAt(header, matrix) === 0 && numberAt(header, matrix + 4) !== 0;
}

function turned({ width, height, displayWidth, displayHeight, ...others }: Sizes): Sizes {
  return { ...others, width: height, height: width, displayWidth: displayHeight, displayHeight: displayWidth };
}

async function sampleEntry(
  file: BoxFile,
  descriptions: Box | undefined,
): Promise<Pick<VideoTrack, 'codec' | 'width' | 'height'>> {
  const [entry] = descriptions ? await boxes(file, descriptions.start + 8, descriptions.end) : [];
  if (!entry) return { codec: '', width: 0, height: 0 };
  const bytes = await file.read(entry.start, Math.min(28, entry.end - entry.start));
  return {
    codec: CODEC_NAMES[entry.type] ?? entry.type,
    width: numberAt(bytes, 24, 2),
    height: numberAt(bytes, 26, 2),
  };
}

function frameRate(times: Buffer | null, scale: number): number | null {
  if (!times || times.length < 8 || scale <= 0) return null;
  const entries = Math.min(numberAt(times, 4), Math.floor((times.length - 8) / 8));
  let samples = 0;
  let ticks = 0;
  for (let entry = 0; entry < entries; entry++) {
    const count = numberAt(times, 8 + entry * 8);
    samples += count;
    ticks += count * numberAt(times, 12 + entry * 8);
  }
  return samples > 0 && ticks > 0 ? rounded((samples * scale) / ticks, 2) : null;
}

function rounded(value: number, decimals: number): number {
  return Number(value.toFixed(decimals));
}
