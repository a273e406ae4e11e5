/*
 * Judges video files by container, length, size, frame rate, codec and frame dimensions, and
 * gathers the rules of six agencies in one flat list. A missing fact and a wrong one have separate
 * rules, and the tests for wrong values are written to skip what is unknown, so that a file is not
 * blamed for both. Tables and small tests come first because the groups use them while the module
 * loads; the function declarations at the end are hoisted and may stand below their callers.
 */
import { MOTION_JPEG, CODECS as VIDEOHIVE_CODECS } from '../../../../shared/rules/requirements/video-hive.ts';
import { ui } from '../../../../shared/ui.ts';
import type { FileFacts } from './file-facts.ts';
import {
  ADOBE,
  DREAMSTIME,
  forEach,
  GETTY,
  isUnknown,
  POND5,
  requirement,
  SHUTTERSTOCK,
  VIDEOHIVE,
} from './requirement.ts';

/**
 * The codec patterns search anywhere in the name and ignore case, so "H.264/AVC" matches. None has
 * the g flag; with it, test() would remember its position from one file to the next.
 */
const ADOBE_CODECS = /h\.264|avc|prores|mpeg.?[24]|motion jpeg|png/i;
/**
 * The bare "jpeg" takes in Motion JPEG as well as Photo JPEG.
 */
const SHUTTERSTOCK_CODECS = /h\.264|avc|h\.265|hevc|prores|jpeg|mpeg.?4|png|animation|rle/i;
/**
 * Matches Motion JPEG too, through "jpeg", so the Pond5 rule has to refuse that codec before it
 * asks this pattern. The word boundaries keep "dv" from matching inside longer words.
 */
const POND5_CODECS = /h\.264|avc|h\.265|hevc|prores|dnx|jpeg|mpeg|png|animation|m2ts|xdcam|mxf|hdv|dvc|\bdv\b/i;
/**
 * The lookaheads refuse variants: "ProRes 422 HQ" and "ProRes 4444" pass, while "ProRes 422 Proxy"
 * and "ProRes 4444 XQ" do not. "ProRes" without a number fails as well.
 */
const GETTY_CODECS = /h\.264|avc|h\.265|hevc|prores 422(?! xq| proxy)|prores 4444(?! xq)/i;

/**
 * Frames are looked up exactly as width x height, so a portrait size counts only if it is listed
 * itself: 720x1280 is, 2160x4096 is not.
 */
const DREAMSTIME_FRAMES = frames(
  '1280x720 1920x1080 3840x2160 4096x2160 7680x4320 8192x4320 720x1280 1080x1920 2160x3840 4320x7680',
);
/** 1440 × 1080 is judged by itself. */
const SHUTTERSTOCK_FRAMES = frames(
  `4096x2160 4096x2304 4000x2160 3840x2160 3996x2160 4800x2700 2048x1080 2400x1350 2432x1366 2702x1520 2704x1520
   1920x1080 1280x720 1888x1062 1920x1088 1080x1920 2160x3840 2160x4096 2304x4096 640x480 703x576 720x480 720x486
   720x576 1440x1080`,
);
const GETTY_FRAMES = frames(
  `4096x2304 4096x2160 3840x2160 1920x1080 1280x720 2304x4096 2160x4096 2160x3840 1080x1920 720x1280 1080x1350
   1080x1440 720x960`,
);

/**
 * These tests are constants and are handed over by value when the groups are built, so they must
 * stay above them.
 */
const hasNoDuration = ({ durationSeconds }: FileFacts) => isUnknown(durationSeconds);
const hasNoFrameRate = ({ frameRate }: FileFacts) => isUnknown(frameRate);
const hasNoFrameSize = ({ megapixels }: FileFacts) => isUnknown(megapixels);
/**
 * Both ends are allowed: 5 and 60 seconds pass, 4.9 and 60.1 do not.
 */
const isNoClip = ({ durationSeconds }: FileFacts) => durationSeconds < 5 || durationSeconds > 60;

const dreamstime = [
  requirement(DREAMSTIME, 'duration', ui('Video must be 5–60 seconds.'), isNoClip),
  requirement(
    DREAMSTIME,
    'duration',
    ui('Duration is unavailable; the 5–60 second requirement cannot be verified.'),
    hasNoDuration,
  ),
  requirement(
    DREAMSTIME,
    'pixelDimensions',
    ui('Use standard 720p, 1080p, 4K, or 8K frame dimensions.'),
    isOtherFrameThan(DREAMSTIME_FRAMES),
  ),
];

/**
 * Only Adobe takes MPG: such a file is reported by Shutterstock, Pond5 and VideoHive. An empty
 * type gets the message about the unavailable container and no second one.
 */
const containers = [
  requirement(
    [SHUTTERSTOCK, ADOBE, POND5],
    'fileType',
    ui('Video container is unavailable, so compatibility cannot be verified.'),
    ({ type }) => type === '',
  ),
  requirement(
    ADOBE,
    'fileType',
    ui('Accepted containers are MOV, MPG, or MP4.'),
    ({ type }) => type !== '' && type !== 'MPG' && !isMovOrMp4(type),
  ),
  requirement(SHUTTERSTOCK, 'fileType', ui('Accepted containers are QuickTime MOV or MP4.'), isOtherContainer),
  requirement(POND5, 'fileType', ui('Prepare footage as MOV or MP4.'), isOtherContainer),
  requirement(
    VIDEOHIVE,
    'fileType',
    ui('Video container is unavailable; VideoHive requires MOV or MP4.'),
    ({ type }) => type === '',
  ),
  requirement(VIDEOHIVE, 'fileType', ui('VideoHive requires a QuickTime MOV or MP4 container.'), isOtherContainer),
];

/**
 * Getty sets no upper limit here, so a clip of 90 seconds is reported by Adobe, Shutterstock and
 * Pond5 but not by Getty.
 */
const durations = [
  ...forEach(
    [ADOBE, SHUTTERSTOCK, POND5, GETTY],
    'duration',
    ui('Duration is unavailable, so the minimum-length requirement cannot be verified.'),
    hasNoDuration,
  ),
  ...forEach([ADOBE, SHUTTERSTOCK, POND5], 'duration', ui('Clip must be 5–60 seconds.'), isNoClip),
  requirement(GETTY, 'duration', ui('Clip must be at least 5 seconds.'), ({ durationSeconds }) => durationSeconds < 5),
];

/**
 * A gigabyte counts as 1000 MB throughout. Pond5's limit depends on the frame, so its test waits
 * until the frame size is known, and its message asks the same function for the number. A file of
 * 3500 MB is too large for Pond5 at 1920 × 1080 but not at 3840 × 2160.
 */
const sizes = [
  requirement(ADOBE, 'fileSize', ui('Video exceeds the 3,900 MB maximum.'), ({ megabytes }) => megabytes > 3900),
  requirement(SHUTTERSTOCK, 'fileSize', ui('Video exceeds the 10 GB maximum.'), ({ megabytes }) => megabytes > 10_000),
  requirement(GETTY, 'fileSize', ui('Video exceeds the 6 GB maximum.'), ({ megabytes }) => megabytes > 6000),
  requirement(
    VIDEOHIVE,
    'fileSize',
    ui('The source file already exceeds VideoHive’s 3 GB final ZIP limit.'),
    ({ megabytes }) => megabytes > 3000,
  ),
  requirement(
    POND5,
    'fileSize',
    (file) => ui`This resolution/orientation has a ${pond5Gigabytes(file)} GB maximum.`,
    (file) => !hasNoFrameSize(file) && file.megabytes > pond5Gigabytes(file) * 1000,
  ),
];

/**
 * Exactly 60 fps passes at Getty; 61 is reported.
 */
const frameRates = [
  ...forEach(
    [ADOBE, SHUTTERSTOCK, POND5, GETTY],
    'frameRate',
    ui('Frame rate is unavailable, so compatibility cannot be verified.'),
    hasNoFrameRate,
  ),
  requirement(
    VIDEOHIVE,
    'frameRate',
    ui('Frame rate is unavailable; enter the footage’s actual frame rate.'),
    hasNoFrameRate,
  ),
  requirement(GETTY, 'frameRate', ui('Getty/iStock video must be 60 fps or lower.'), ({ frameRate }) => frameRate > 60),
];

/**
 * An empty codec gets only the message that it is unavailable. For Motion JPEG, Pond5 checks the
 * name before its list, which would let it through, and VideoHive leaves it out of the list check,
 * so that its own message is the only one.
 */
const codecs = [
  ...forEach(
    [ADOBE, SHUTTERSTOCK, POND5, GETTY],
    'codec',
    ui('Video codec is unavailable, so compatibility cannot be verified.'),
    ({ codec }) => codec === '',
  ),
  requirement(
    VIDEOHIVE,
    'codec',
    ui('Video codec is unavailable; VideoHive requires a supported codec.'),
    ({ codec }) => codec === '',
  ),
  requirement(
    ADOBE,
    'codec',
    ui('Codec is not in the supplied accepted/recommended list.'),
    isOtherCodecThan(ADOBE_CODECS),
  ),
  requirement(
    SHUTTERSTOCK,
    'codec',
    ui('Codec is not in the supplied accepted list.'),
    isOtherCodecThan(SHUTTERSTOCK_CODECS),
  ),
  requirement(
    POND5,
    'codec',
    ui('Codec is not listed as accepted (Motion JPEG is explicitly not accepted).'),
    (file) => /motion jpeg/i.test(file.codec) || isOtherCodecThan(POND5_CODECS)(file),
  ),
  requirement(GETTY, 'codec', ui('Use H.264/H.265 or a supported ProRes variant.'), isOtherCodecThan(GETTY_CODECS)),
  requirement(VIDEOHIVE, 'codec', ui('VideoHive does not accept Motion JPEG.'), ({ codec }) => MOTION_JPEG.test(codec)),
  requirement(
    VIDEOHIVE,
    'codec',
    ui('Use Photo JPEG, Photo PNG + Alpha, H.264, or a supported ProRes variant.'),
    (file) => !MOTION_JPEG.test(file.codec) && isOtherCodecThan(VIDEOHIVE_CODECS)(file),
  ),
];

/**
 * 1440 × 1080 is on Shutterstock's list and therefore passes the lookup, but still draws the
 * remark about its aspect ratio. VideoHive compares the long and the short side, so a portrait
 * film of 1080 × 1920 is large enough.
 */
const frameSizes = [
  requirement(
    VIDEOHIVE,
    'pixelDimensions',
    ui('VideoHive requires at least 1920 × 1080 pixels.'),
    ({ longSide, shortSide }) => longSide < 1920 || shortSide < 1080,
  ),
  requirement(
    SHUTTERSTOCK,
    'pixelDimensions',
    ui(
      'This frame size is accepted only at a 1.778 aspect ratio; the asset details do not expose pixel aspect ratio to verify that condition.',
    ),
    ({ width, height }) => width === 1440 && height === 1080,
  ),
  requirement(
    SHUTTERSTOCK,
    'pixelDimensions',
    ui('Frame dimensions are not on the supplied supported-resolution list.'),
    isOtherFrameThan(SHUTTERSTOCK_FRAMES),
  ),
  requirement(
    GETTY,
    'pixelDimensions',
    ui('Frame dimensions are not on the supplied supported-size list.'),
    isOtherFrameThan(GETTY_FRAMES),
  ),
  requirement(
    [SHUTTERSTOCK, GETTY],
    'pixelDimensions',
    ui('Frame dimensions are unavailable, so supported-size requirements cannot be verified.'),
    hasNoFrameSize,
  ),
  requirement(
    VIDEOHIVE,
    'pixelDimensions',
    ui('Frame dimensions are unavailable; VideoHive requires at least 1920 × 1080 pixels.'),
    hasNoFrameSize,
  ),
];

/**
 * VideoHive asks for a minimum only; a film of exactly 5 seconds passes.
 */
const usableFootage = [
  requirement(
    VIDEOHIVE,
    'duration',
    ui('Duration is unavailable; VideoHive requires at least 5 seconds of usable footage.'),
    hasNoDuration,
  ),
  requirement(
    VIDEOHIVE,
    'duration',
    ui('VideoHive requires at least 5 seconds of usable footage.'),
    ({ durationSeconds }) => durationSeconds < 5,
  ),
];

/**
 * A group takes effect only when it is spread in here.
 */
export const videoRequirements = [
  ...dreamstime,
  ...containers,
  ...durations,
  ...sizes,
  ...frameRates,
  ...codecs,
  ...frameSizes,
  ...usableFootage,
];

/**
 * Splits at any run of white space, so a list may go over several lines. It should start and end
 * without a space, or the set gains an empty entry.
 */
function frames(list: string): ReadonlySet<string> {
  return new Set(list.split(/\s+/));
}

/**
 * Makes a test that looks the frame up as text: 1920 by 1080 becomes "1920x1080". Frames of
 * unknown size are left to the rules that report just that.
 */
function isOtherFrameThan(accepted: ReadonlySet<string>) {
  return (file: FileFacts) => !hasNoFrameSize(file) && !accepted.has(`${file.width}x${file.height}`);
}

function isMovOrMp4(type: string): boolean {
  return type === 'MOV' || type === 'MP4';
}

/**
 * An empty type gives false, as it has a message of its own.
 */
function isOtherContainer({ type }: FileFacts): boolean {
  return type !== '' && !isMovOrMp4(type);
}

/**
 * Makes a test that is true for a known codec the pattern does not find.
 */
function isOtherCodecThan(accepted: RegExp) {
  return ({ codec }: FileFacts) => codec !== '' && !accepted.test(codec);
}

/**
 * Portrait frames get 3 GB whatever their size, even 2160 × 3840. Otherwise the long side decides:
 * 1920 × 1080 gets 3, 3840 × 2160 gets 5 and 7680 × 4320 gets 6. A square frame counts as
 * landscape.
 */
function pond5Gigabytes({ width, height, longSide }: FileFacts): number {
  if (width < height || longSide < 3840) return 3;
  return longSide < 7680 ? 5 : 6;
}
