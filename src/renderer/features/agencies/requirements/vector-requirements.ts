/*
 * Builds the requirements for vector files in two flat lists, one for EPS and one for SVG and AI,
 * both ending with the rules shared with photos. An EPS is judged twice: by the bounds of its own
 * artwork and by the JPEG that accompanies it, found in companion. Where a measure can be missing,
 * one rule reports that it is unknown and another that it is wrong.
 */
import { ui } from '../../../../shared/ui.ts';
import type { FileFacts } from './file-facts.ts';
import { ADOBE, DREAMSTIME, forEach, GETTY, isUnknown, POND5, requirement, SHUTTERSTOCK } from './requirement.ts';
import { hasNoMeasures, isCmykOrGray, isOutside, stillRequirements } from './still-requirements.ts';

/**
 * Part of both lists. It reads hasJpegBeside, a fact separate from the companion that the Pond5
 * and Getty rules below use.
 */
const dreamstimeVector = requirement(
  DREAMSTIME,
  'fileType',
  ui('A matching JPG/JPEG with the same filename stem is required.'),
  ({ hasJpegBeside }) => !hasJpegBeside,
);

/** The measures of an EPS file are those of its artwork. */
const epsArtwork = [
  ...forEach(
    [ADOBE, SHUTTERSTOCK],
    'resolution',
    ui('EPS artwork bounds are unavailable, so vector dimensions cannot be verified.'),
    hasNoMeasures,
  ),
  requirement(ADOBE, 'resolution', ui('Vector artboard must be 15–65 MP.'), isOutside(15, 65)),
  requirement(SHUTTERSTOCK, 'resolution', ui('EPS artwork bounds must be 4–25 MP.'), isOutside(4, 25)),
];

/**
 * Applies while there is no companion. As soon as there is one, these fall silent and the rules on
 * its size and colour take over.
 */
const epsWithoutJpeg = [
  requirement(
    POND5,
    'fileType',
    ui('Pond5 vector submissions require a matching JPEG preview in the EPS package.'),
    ({ companion }) => !companion,
  ),
  requirement(
    GETTY,
    'fileType',
    ui('EPS illustrations require a matching JPG/JPEG with the same filename in the same folder.'),
    ({ companion }) => !companion,
  ),
];

/**
 * Each test first makes sure that a companion exists, so an EPS without one gets no message about
 * its size. Sides are compared as short and long, which makes orientation irrelevant: 2500 × 2500
 * satisfies Pond5, whose short side must reach 2000, but not Getty, whose long side must reach
 * 2800.
 */
const epsJpeg = [
  requirement(
    POND5,
    'fileType',
    ui('The matching JPEG preview dimensions are not available to verify Pond5’s 2000 × 2000 px minimum.'),
    ({ companion }) => companion !== null && isUnknown(companion.megapixels),
  ),
  requirement(
    POND5,
    'fileType',
    ui('The matching JPEG preview must be at least 2000 × 2000 px for Pond5.'),
    ({ companion }) => companion !== null && companion.shortSide < 2000,
  ),
  requirement(
    GETTY,
    'resolution',
    ui('The matching JPEG dimensions are unavailable; verify it is at least 1900 × 2800 px.'),
    ({ companion }) => companion !== null && isUnknown(companion.megapixels),
  ),
  requirement(
    GETTY,
    'resolution',
    ui('The matching JPEG must be at least 1900 × 2800 px (either orientation).'),
    ({ companion }) => companion !== null && (companion.shortSide < 1900 || companion.longSide < 2800),
  ),
  requirement(
    GETTY,
    'colorSpace',
    ui('The matching JPEG color mode is unavailable; verify it is RGB.'),
    ({ companion }) => companion?.color === '',
  ),
  requirement(
    GETTY,
    'colorSpace',
    ui('The matching JPEG must use RGB color.'),
    ({ companion }) => companion !== null && companion.color !== '' && !isRgb(companion),
  ),
];

/** SVG and AI files. */
const artboard = [
  requirement(
    ADOBE,
    'resolution',
    ({ type }) => ui`${type} artboard dimensions are unavailable, so the 15–65 MP requirement cannot be verified.`,
    hasNoMeasures,
  ),
  requirement(ADOBE, 'resolution', ({ type }) => ui`${type} artboard must be 15–65 MP.`, isOutside(15, 65)),
  ...forEach(
    [SHUTTERSTOCK, POND5, GETTY],
    'fileType',
    ({ type }) => ui`${type} is not an accepted direct upload format for this agency.`,
    () => true,
  ),
];

/**
 * The rules for a missing and for a present JPEG can stand side by side, since each checks the
 * companion itself.
 */
export const epsRequirements = [dreamstimeVector, ...epsArtwork, ...epsWithoutJpeg, ...epsJpeg, ...stillRequirements];
/**
 * Each file judged by this list draws the format message of Shutterstock, Pond5 and Getty, because
 * their test is constantly true. The shared rules add, among others, Adobe's RGB rule for SVG.
 */
export const artboardRequirements = [dreamstimeVector, ...artboard, ...stillRequirements];

/**
 * "sRGB" passes and "Lab" does not; a text that names both RGB and CMYK counts as not RGB. An
 * empty colour also gives false, so the caller rules it out first.
 */
function isRgb(picture: Pick<FileFacts, 'color'>): boolean {
  return /rgb/i.test(picture.color) && !isCmykOrGray(picture);
}
