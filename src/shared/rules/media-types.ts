/**
 * Which files the library handles, by extension: lower case, with the leading dot.
 * Compare with the lower-cased text from the last dot of a path on.
 */
type ExtensionSet = ReadonlySet<string>;

export const VIDEO_EXTENSIONS: ExtensionSet = new Set([
  '.mp4',
  '.mov',
  '.m4v',
  '.asf',
  '.avi',
  '.dv',
  '.flv',
  '.mpeg',
  '.mpg',
  '.wmv',
]);

/** Still images whose previews the image pipeline renders. */
export const IMAGE_EXTENSIONS: ExtensionSet = new Set([
  '.jpg',
  '.jpeg',
  '.png',
  '.webp',
  '.gif',
  '.tif',
  '.tiff',
  '.heic',
  '.svg',
]);

/** Files into which embedded metadata is written as for images. */
export const IMAGE_METADATA_EXTENSIONS: ExtensionSet = new Set([...IMAGE_EXTENSIONS, '.eps']);

export const VECTOR_EXTENSIONS: ExtensionSet = new Set(['.eps', '.svg', '.ai']);

/** Everything that a scanned folder lists as an asset. */
export const MEDIA_EXTENSIONS: ExtensionSet = new Set([...IMAGE_EXTENSIONS, ...VECTOR_EXTENSIONS, ...VIDEO_EXTENSIONS]);

/** The companions that can serve as a vector's preview, the preferred one first. */
export const EPS_PREVIEW_EXTENSIONS: readonly string[] = Object.freeze(['.jpg', '.jpeg', '.png']);

/** Stored with a vector's technical details: a lower stored version is read again on the next scan. */
export const EPS_TECHNICAL_METADATA_VERSION = 1;
export const SVG_TECHNICAL_METADATA_VERSION = 1;
export const AI_TECHNICAL_METADATA_VERSION = 2;
