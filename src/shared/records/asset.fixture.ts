import { VIDEO_EXTENSIONS } from '../rules/media-types.ts';
import type { AssetRecord } from './asset.ts';

/** A file as the page knows it once its details are read; `fields` add to what its name tells, or replace it. */
export function assetAt(path: string, fields: Partial<AssetRecord> = {}): AssetRecord {
  const name = path.slice(path.lastIndexOf('/') + 1);
  const extension = name.slice(name.lastIndexOf('.') + 1);
  return {
    id: path,
    path,
    name,
    url: `file://${path}`,
    type: extension.toUpperCase(),
    size: 1_000_000,
    modified: '2024-05-01T10:00:00.000Z',
    created: '2024-05-01T10:00:00.000Z',
    isVideo: VIDEO_EXTENSIONS.has(`.${extension.toLowerCase()}`),
    detailsLoaded: true,
    ...fields,
  };
}
