/*
 * Lists the rules on file type, size and colour that photos and vectors share. Each requirement
 * ties one or several agencies to a field, a message and a test that is true when the file breaks
 * the rule. The tests keep no state and read nothing but the facts of the file they are given. The
 * vector lists append this list to their own and borrow three of the helpers at the end.
 */
import { ui } from '../../../../shared/ui.ts';
import type { FileFacts } from './file-facts.ts';
import { ADOBE, GETTY, isUnknown, POND5, requirement, SHUTTERSTOCK } from './requirement.ts';

/**
 * The size rules of one agency split the types between them, so a file gets at most one size
 * message from each. At Shutterstock an EPS may have 100 MB, a TIFF 4000 MB and other types except
 * SVG 50 MB; a file of exactly the limit passes. An unknown type counts as a photo here.
 */
const formatAndSize = [
  requirement(
    [SHUTTERSTOCK, POND5, GETTY],
    'fileType',
    ui('Image format is unavailable, so compatibility cannot be verified.'),
    ({ type }) => type === '',
  ),
  requirement(
    SHUTTERSTOCK,
    'fileType',
    ui('Accepted photo formats are JPEG, TIFF, and EPS.'),
    isOtherThan('JPEG', 'TIFF', 'EPS'),
  ),
  requirement(
    POND5,
    'fileType',
    ui('Accepted still-image formats are JPG, TIFF, PNG, and EPS vectors.'),
    isOtherThan('JPEG', 'TIFF', 'PNG', 'EPS'),
  ),
  requirement(
    GETTY,
    'fileType',
    ui(
      'Getty/iStock requires JPEG for photo submissions; EPS illustrations need a matching JPG/JPEG companion submitted with the EPS.',
    ),
    ({ type, companion }) => type !== '' && type !== 'JPEG' && !companion,
  ),
  requirement(
    GETTY,
    'fileType',
    ui('Getty/iStock requires JPEG for photo submissions and does not accept SVG vectors.'),
    ({ type }) => type === 'SVG',
  ),
  requirement(
    ADOBE,
    'fileSize',
    ui('Vector file exceeds Adobe Stock’s 45 MB upload limit.'),
    ({ type, megabytes }) => ['EPS', 'SVG'].includes(type) && megabytes > 45,
  ),
  requirement(
    ADOBE,
    'fileSize',
    ui('Photo exceeds the 45 MB maximum.'),
    ({ type, megabytes }) => !['EPS', 'SVG'].includes(type) && megabytes > 45,
  ),
  requirement(
    SHUTTERSTOCK,
    'fileSize',
    ui('EPS exceeds the 100 MB upload limit.'),
    ({ type, megabytes }) => type === 'EPS' && megabytes > 100,
  ),
  requirement(
    SHUTTERSTOCK,
    'fileSize',
    ui('Photo exceeds the 50 MB JPEG upload limit.'),
    ({ type, megabytes }) => !['EPS', 'SVG', 'TIFF'].includes(type) && megabytes > 50,
  ),
  requirement(
    SHUTTERSTOCK,
    'fileSize',
    ui('TIFF exceeds the 4 GB FTPS limit.'),
    ({ type, megabytes }) => type === 'TIFF' && megabytes > 4000,
  ),
];

/**
 * An empty colour passes all of these. The two Pond5 rules exclude each other: "CMYK" raises only
 * the first, "ProPhoto RGB" only the second, and "sRGB" neither.
 */
const colors = [
  requirement(
    ADOBE,
    'colorSpace',
    ui('SVG vector artwork must use RGB color mode.'),
    ({ type, color }) => type === 'SVG' && color !== '' && !/rgb/i.test(color),
  ),
  requirement(
    POND5,
    'colorSpace',
    ui('CMYK and grayscale are not accepted; use sRGB or Adobe RGB (1998).'),
    isCmykOrGray,
  ),
  requirement(GETTY, 'colorSpace', ui('Photo submissions must use RGB color space.'), isCmykOrGray),
  requirement(
    POND5,
    'colorSpace',
    ui('Use sRGB or Adobe RGB (1998).'),
    (file) => file.color !== '' && !isCmykOrGray(file) && !/s.?rgb|adobe *rgb/i.test(file.color),
  ),
];

/** What is asked of photos and vectors alike. */
export const stillRequirements = [...formatAndSize, ...colors];

export function hasNoMeasures({ megapixels }: FileFacts): boolean {
  return isUnknown(megapixels);
}

/**
 * Makes a test with both limits allowed: isOutside(4, 25) passes 4 and 25 but reports 3.9 and
 * 25.1. Both comparisons are false for NaN.
 */
export function isOutside(least: number, most: number) {
  return ({ megapixels }: FileFacts) => megapixels < least || megapixels > most;
}

/**
 * Finds the word anywhere in the text, in any letter case and in both spellings, gray and grey. An
 * empty colour gives false.
 */
export function isCmykOrGray({ color }: Pick<FileFacts, 'color'>): boolean {
  return /cmyk|gr[ae]y/i.test(color);
}

/** An unknown type is told by a message of its own. */
function isOtherThan(...accepted: string[]) {
  // The comparison is exact, so types must come in capitals as in the lists: "PNG" is reported by
  // the Shutterstock rule, "TIFF" is not.
  return ({ type }: FileFacts) => type !== '' && !accepted.includes(type);
}
