import { readdirSync, statSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import sharp from 'sharp';
import { assetAt } from '../../src/shared/records/asset.fixture.ts';
import type { AssetRecord, DeliveryState } from '../../src/shared/records/asset.ts';
import type { FolderNode } from '../../src/shared/records/folder.ts';
import { copySamplePhotos, filmSampleVideo } from './sample-photos.ts';

export interface SampleLibrary {
  folder: FolderNode;
  assets: AssetRecord[];
}

export const sampleAgencies = ['Shutterstock', 'Adobe Stock', 'Getty Images / iStock', 'Dreamstime'];
const STATUSES = ['To upload', 'In queue', 'Uploaded', 'In review', 'Online', 'To correct', 'Rejected'] as const;

/**
 * A folder of photographs and a video, as a finished scan answers it. `FERLANE_STAGE_PHOTOS` names a
 * folder of one's own photographs to look at instead.
 */
export async function sampleLibrary(): Promise<SampleLibrary> {
  const own = process.env.FERLANE_STAGE_PHOTOS;
  const directory = own ?? join('.cache', 'stage', 'October submission');
  if (!own) copySamplePhotos(directory);
  const photos = readdirSync(directory).filter((name) => /\.(jpe?g|png)$/i.test(name));
  const video = await filmSampleVideo(join('.cache', 'stage', 'open_sea_noon.mp4'));
  const files = [...photos.map((name) => join(directory, name)), video];
  const assets = await Promise.all(files.map(assetRecord));
  return { folder: { name: 'October submission', path: '/Photos/2024/October submission', children: [] }, assets };
}

async function assetRecord(file: string, index: number): Promise<AssetRecord> {
  const isVideo = extname(file) === '.mp4';
  // As a camera would have taken them: agencies refuse pictures as small as these files.
  const { width, height } = isVideo ? { width: 1920, height: 1080 } : times(5, await sharp(file).metadata());
  const name = basename(file);
  const day = new Date(Date.UTC(2024, 8, 28 - index, 16, 20)).toISOString();
  return assetAt(`/Photos/2024/October submission/${name}`, {
    url: pathToFileURL(file).href,
    size: statSync(file).size * 40,
    modified: day,
    created: day,
    metadata: {
      title: `Evening light over ${name.split('_')[0]} and the open land behind it`,
      description: 'Low sun above quiet country in late summer',
      keywords: ['sunset', 'landscape', 'calm', 'horizon', 'summer', 'travel', 'nature', 'outdoors', 'light'],
      location: 'Algarve, Portugal',
      gettyKeywords: ['sunset', 'landscape'],
    },
    technical: {
      width,
      height,
      captured: day.slice(0, 10),
      camera: 'Nordlicht N5',
      colorSpace: 'sRGB',
      coordinates: '37.080000, -8.670000',
      ...(isVideo && { duration: 12, frameRate: 25, codec: 'H.264/AVC', hasAudio: true, audioSilent: false }),
    },
    delivery: deliveryState(index),
  });
}

const times = (scale: number, { width = 0, height = 0 }) => ({ width: width * scale, height: height * scale });

function deliveryState(index: number): DeliveryState {
  const status = (agency: number) => STATUSES[(index * (agency + 1)) % STATUSES.length] ?? 'To upload';
  return {
    metadataReady: true,
    agencies: Object.fromEntries(sampleAgencies.map((name, agency) => [name, status(agency)])),
  };
}
