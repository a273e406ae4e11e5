import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import {
  AI_TECHNICAL_METADATA_VERSION,
  EPS_TECHNICAL_METADATA_VERSION,
  SVG_TECHNICAL_METADATA_VERSION,
} from '../../../../shared/rules/media-types.ts';
import { errorText } from '../../../../shared/values.ts';
import { exists } from '../../../platform/exists.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import { VIDEO_TECHNICAL_METADATA_VERSION } from '../../metadata/box-reader.ts';
import type { EmbeddedMetadata } from '../../metadata/embedded-fields.ts';

/** What a scan asks of the files themselves. */
export interface MediaReaders {
  /** A file that is not there is missing from the answer. */
  readEmbeddedRecords(paths: string[]): Promise<Map<string, EmbeddedMetadata>>;
  readTechnicalMetadata(path: string): Promise<TechnicalMetadata>;
  readVideoTechnicalMetadata(path: string): Promise<TechnicalMetadata>;
  /** The name of the place nearest to a text "latitude, longitude"; empty when there is none. */
  reverseGeocode(coordinates: string): Promise<string>;
}

export type TechnicalDetails = Pick<AssetRecord, 'technical' | 'technicalMetadataVersion'>;

const VECTOR_VERSIONS = new Map([
  ['.eps', EPS_TECHNICAL_METADATA_VERSION],
  ['.svg', SVG_TECHNICAL_METADATA_VERSION],
  ['.ai', AI_TECHNICAL_METADATA_VERSION],
]);

/** Stored technical details of a lower version are read again; files without a version never are. */
export const technicalMetadataVersionFor = ({ path, isVideo }: Pick<AssetRecord, 'path' | 'isVideo'>) =>
  isVideo ? VIDEO_TECHNICAL_METADATA_VERSION : VECTOR_VERSIONS.get(extensionOf(path));

/** The version as a field; none for files without one. */
export function versionField(asset: Pick<AssetRecord, 'path' | 'isVideo'>): TechnicalDetails {
  const technicalMetadataVersion = technicalMetadataVersionFor(asset);
  return technicalMetadataVersion === undefined ? {} : { technicalMetadataVersion };
}

export const readTechnical = (asset: Pick<AssetRecord, 'path' | 'isVideo'>, readers: MediaReaders) =>
  asset.isVideo ? readers.readVideoTechnicalMetadata(asset.path) : readers.readTechnicalMetadata(asset.path);

/** A file that cannot be read gets empty details: it is not tried again until it changes, unless it was just away. */
export async function readTechnicalDetails(asset: AssetRecord, readers: MediaReaders): Promise<TechnicalDetails> {
  try {
    return { technical: await readTechnical(asset, readers), ...versionField(asset) };
  } catch (error) {
    console.warn(`Unable to read technical metadata for ${asset.name}: ${errorText(error)}`);
    const version = (await exists(asset.path)) ? versionField(asset) : {};
    return { technical: { captured: '', camera: '', coordinates: '', colorSpace: '' }, ...version };
  }
}
