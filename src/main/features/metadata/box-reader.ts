import type { TechnicalMetadata } from '../../../shared/records/asset.ts';
import { coordinatesText } from '../../../shared/records/coordinates.ts';
import { type BoxFile, boxAt, boxes, payload, withBoxFile } from './boxes.ts';
import { cameraName } from './camera.ts';
import type { EmbeddedMetadata } from './embedded-fields.ts';
import { first, readVideoTags, type VideoTags } from './video-tags.ts';
import { readTrack, timing, type VideoTrack } from './video-track.ts';

/** Stored with each video; details of another version are read again. */
export const VIDEO_TECHNICAL_METADATA_VERSION = 4;

/**
 * The technical details of a QuickTime or MPEG-4 file, from its box headers alone. What is missing or
 * damaged stays empty; only a file that cannot be opened or read fails.
 */
export async function readVideoTechnicalMetadata(path: string): Promise<TechnicalMetadata> {
  return withBoxFile(path, async (file) => technicalDetails(file, await readVideoTags(file)));
}

/** The words that cameras and editors store in such a file; fails likewise. */
export async function readVideoEmbeddedMetadata(path: string): Promise<EmbeddedMetadata> {
  return withBoxFile(path, async (file) => embeddedFields(await readVideoTags(file)));
}

async function technicalDetails(file: BoxFile, tags: VideoTags): Promise<TechnicalMetadata> {
  const movie = (await boxes(file, 0, file.size)).find((box) => box.type === 'moov');
  const trackBoxes = movie ? (await boxes(file, movie.start, movie.end)).filter((box) => box.type === 'trak') : [];
  const tracks = await Promise.all(trackBoxes.map((box) => readTrack(file, box)));
  const header = movie ? await payload(file, await boxAt(file, movie, 'mvhd')) : null;
  const track = mainTrack(tracks.filter(({ handler }) => handler === 'vide'));
  return {
    captured: first(tags, 'com.apple.quicktime.creationdate', '©day', '@day', 'mvhd'),
    camera: cameraName(
      first(tags, 'com.apple.quicktime.make', '©mak', '@mak'),
      first(tags, 'com.apple.quicktime.model', '©mod', '©mdl', '@mod'),
    ),
    coordinates: location(first(tags, 'com.apple.quicktime.location.iso6709', '©xyz', '@xyz')),
    colorSpace: '',
    codec: track?.codec ?? '',
    frameRate: track?.frameRate ?? null,
    width: track?.width || Math.round(track?.displayWidth ?? 0) || null,
    height: track?.height || Math.round(track?.displayHeight ?? 0) || null,
    ...(track?.displayWidth && { displayWidth: track.displayWidth }),
    ...(track?.displayHeight && { displayHeight: track.displayHeight }),
    duration: timing(header).duration ?? track?.duration ?? null,
    hasAudio: tracks.length > 0 ? tracks.some(({ handler }) => handler === 'soun') : null,
  };
}

/** The largest track that is switched on: files can begin with a small preview track. */
function mainTrack(tracks: VideoTrack[]): VideoTrack | undefined {
  const measured = tracks.filter((track) => area(track) > 0);
  const enabled = measured.filter((track) => track.enabled);
  const candidates = enabled.length > 0 ? enabled : measured;
  return [...candidates].sort((a, b) => area(b) - area(a))[0] ?? tracks[0];
}

function area(track: VideoTrack): number {
  return (track.width || track.displayWidth) * (track.height || track.displayHeight);
}

/** From an ISO 6709 text in decimal degrees, for example "+48.8584+002.2945+035.000/". */
function location(text: string): string {
  const [, latitude, longitude] = /^([+-]\d{2}(?:\.\d+)?)([+-]\d{3}(?:\.\d+)?)/.exec(text) ?? [];
  return latitude && longitude ? coordinatesText(Number(latitude), Number(longitude)) : '';
}

function embeddedFields(tags: VideoTags): EmbeddedMetadata {
  return {
    title: first(tags, 'com.apple.quicktime.title', '©nam', '@nam'),
    description: first(tags, 'com.apple.quicktime.description', '©des', '@des'),
    keywords: first(tags, 'com.apple.quicktime.keywords', '©kwd', '@kwd')
      .split(/[,;]/)
      .map((keyword) => keyword.trim())
      .filter(Boolean),
    location: first(tags, 'com.apple.quicktime.location.name'),
  };
}
