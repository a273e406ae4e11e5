import { ui } from '../ui.ts';
import type { FileFacts } from './file-facts.ts';

/** The technical value that a message is about, as the inspector's rows name it. */
export type RequirementField =
  | 'fileType'
  | 'colorSpace'
  | 'fileSize'
  | 'captured'
  | 'pixelDimensions'
  | 'resolution'
  | 'duration'
  | 'frameRate'
  | 'codec';

/** What an agency asks of a file, and what the user reads when it falls short. */
export interface Requirement {
  field: RequirementField;
  message: string | ((file: FileFacts) => string);
  fails(file: FileFacts): boolean;
  /** Agencies that share it are named in one message. */
  isToldOnce?: true;
}

/** By kind of file; `artboard` is for SVG and AI. */
export type FileRequirements = Readonly<Record<'photo' | 'eps' | 'artboard' | 'video', readonly Requirement[]>>;

export const requirement = (
  field: RequirementField,
  message: Requirement['message'],
  fails: Requirement['fails'],
): Requirement => ({ field, message, fails });

export const hasNoMeasures = ({ megapixels }: FileFacts): boolean => Number.isNaN(megapixels);

export const hasNoDuration = ({ durationSeconds }: FileFacts): boolean => Number.isNaN(durationSeconds);

export const hasNoFrameRate = ({ frameRate }: FileFacts): boolean => Number.isNaN(frameRate);

/** In megapixels; what is unknown is told by a message of its own, here and below. */
export function isOutside(least: number, most: number) {
  return ({ megapixels }: FileFacts) => megapixels < least || megapixels > most;
}

export const isNoClip = ({ durationSeconds }: FileFacts): boolean => durationSeconds < 5 || durationSeconds > 60;

export function isOtherTypeThan(...accepted: string[]) {
  return ({ type }: FileFacts) => type !== '' && !accepted.includes(type);
}

export function isOtherCodecThan(accepted: RegExp) {
  return ({ codec }: FileFacts) => codec !== '' && !accepted.test(codec);
}

/** `sizes` as in "1920x1080 1080x1920". */
export function isOtherFrameThan(sizes: string) {
  const accepted = new Set(sizes.split(/\s+/));
  return (file: FileFacts) => !hasNoMeasures(file) && !accepted.has(`${file.width}x${file.height}`);
}

export const isCmykOrGray = ({ color }: Pick<FileFacts, 'color'>): boolean => /cmyk|gr[ae]y/i.test(color);

/** What several agencies ask in the same words. */
export const common = {
  photoMeasures: requirement(
    'resolution',
    ui('Resolution cannot be verified because pixel dimensions are unavailable.'),
    hasNoMeasures,
  ),
  fourMegapixels: requirement('resolution', ui('Photo must be at least 4 MP.'), ({ megapixels }) => megapixels < 4),
  artworkMeasures: requirement(
    'resolution',
    ui('EPS artwork bounds are unavailable, so vector dimensions cannot be verified.'),
    hasNoMeasures,
  ),
  noArtboards: requirement(
    'fileType',
    ({ type }) => ui`${type} is not an accepted direct upload format for this agency.`,
    () => true,
  ),
  imageFormat: {
    ...requirement(
      'fileType',
      ui('Image format is unavailable, so compatibility cannot be verified.'),
      ({ type }) => type === '',
    ),
    isToldOnce: true,
  },
  container: {
    ...requirement(
      'fileType',
      ui('Video container is unavailable, so compatibility cannot be verified.'),
      ({ type }) => type === '',
    ),
    isToldOnce: true,
  },
  duration: requirement(
    'duration',
    ui('Duration is unavailable, so the minimum-length requirement cannot be verified.'),
    hasNoDuration,
  ),
  clip: requirement('duration', ui('Clip must be 5–60 seconds.'), isNoClip),
  frameRate: requirement(
    'frameRate',
    ui('Frame rate is unavailable, so compatibility cannot be verified.'),
    hasNoFrameRate,
  ),
  codec: requirement(
    'codec',
    ui('Video codec is unavailable, so compatibility cannot be verified.'),
    ({ codec }) => codec === '',
  ),
  frameSize: {
    ...requirement(
      'pixelDimensions',
      ui('Frame dimensions are unavailable, so supported-size requirements cannot be verified.'),
      hasNoMeasures,
    ),
    isToldOnce: true,
  },
} as const satisfies Record<string, Requirement>;
