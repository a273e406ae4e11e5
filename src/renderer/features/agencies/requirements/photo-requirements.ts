import { ui } from '../../../../shared/ui.ts';
import { ADOBE, DREAMSTIME, forEach, GETTY, POND5, requirement, SHUTTERSTOCK } from './requirement.ts';
import { hasNoMeasures, isOutside, stillRequirements } from './still-requirements.ts';

const dreamstimePhoto = [
  requirement(DREAMSTIME, 'fileType', ui('Direct image uploads require JPEG.'), ({ type }) => !isJpegOrPng(type)),
  requirement(
    DREAMSTIME,
    'resolution',
    ui('Image dimensions are unavailable; the 3 MP minimum cannot be verified.'),
    (file) => file.type !== 'PNG' && hasNoMeasures(file),
  ),
  requirement(
    DREAMSTIME,
    'resolution',
    ui('Image must be at least 3 MP.'),
    ({ type, megapixels }) => type !== 'PNG' && megapixels < 3,
  ),
  requirement(
    DREAMSTIME,
    'fileSize',
    ui('Image exceeds the 1 GB maximum.'),
    ({ type, megabytes }) => type !== 'PNG' && megabytes > 1000,
  ),
  requirement(
    DREAMSTIME,
    'colorSpace',
    ui('JPEG images must use RGB color.'),
    ({ type, color }) => type === 'JPEG' && color !== '' && !/rgb/i.test(color),
  ),
];

const photo = [
  ...forEach(
    [ADOBE, SHUTTERSTOCK, POND5, GETTY],
    'resolution',
    ui('Resolution cannot be verified because pixel dimensions are unavailable.'),
    hasNoMeasures,
  ),
  requirement(POND5, 'pixelDimensions', ui('Minimum dimensions of 1200 × 1200 px cannot be verified.'), hasNoMeasures),
  ...forEach([ADOBE, SHUTTERSTOCK], 'resolution', ui('Photo must be at least 4 MP.'), (file) => file.megapixels < 4),
  requirement(POND5, 'resolution', ui('Photo must be 2–170 MP.'), isOutside(2, 170)),
  requirement(ADOBE, 'resolution', ui('Photo maximum is 100 MP.'), (file) => file.megapixels > 100),
  requirement(GETTY, 'resolution', ui('Photo must be 3–256 MP.'), isOutside(3, 256)),
  requirement(
    POND5,
    'pixelDimensions',
    ui('Both dimensions must be at least 1200 px.'),
    ({ shortSide }) => shortSide < 1200,
  ),
];

export const photoRequirements = [...dreamstimePhoto, ...photo, ...stillRequirements];

function isJpegOrPng(type: string): boolean {
  return type === 'JPEG' || type === 'PNG';
}
