import type { TechnicalMetadata } from '../../../shared/records/asset.ts';
import { filmInput } from '../../integrations/media-tools/ffmpeg.ts';
import { runProgram } from '../../integrations/media-tools/run-program.ts';
import { readVideoTechnicalMetadata } from './box-reader.ts';

const TIME_LIMIT_MS = 20_000;

const CODEC_NAMES: Record<string, string> = {
  h264: 'H.264/AVC',
  hevc: 'H.265/HEVC',
  mpeg4: 'MPEG-4 Part 2',
  mpeg2video: 'MPEG-2',
  mpeg1video: 'MPEG-1',
  mjpeg: 'Motion JPEG',
  dvvideo: 'DV',
};

/** The technical details of any film: FFmpeg measures those whose container tells nothing. */
export function createFilmReader(locateFfmpeg: () => string): typeof readVideoTechnicalMetadata {
  return async (path) => {
    const details = await readVideoTechnicalMetadata(path);
    if (details.width && details.height) return details;
    return { ...details, ...measuresIn(await describe(path, locateFfmpeg())) };
  };
}

/** What FFmpeg says of the file. It fails for want of an output, after having said it. */
async function describe(path: string, ffmpeg: string): Promise<string> {
  const question = ['-hide_banner', '-nostdin', ...filmInput(path)];
  const { stderr } = await runProgram(ffmpeg, question, { timeoutMs: TIME_LIMIT_MS }).catch((error) => error);
  return stderr ?? '';
}

function measuresIn(description: string): TechnicalMetadata {
  const streams = description.split('\n').filter((line) => /^ +Stream #/.test(line));
  const picture = streams.find((line) => line.includes(': Video: ') && !line.includes('(attached pic)')) ?? '';
  const [width = 0, height = 0] = numbersIn(picture, /, (\d+)x(\d+)/);
  if (!width || !height) return {};
  const [pixelWidth = 1, pixelHeight = 1] = numbersIn(picture, /SAR (\d+):(\d+)/);
  const [hours = 0, minutes = 0, seconds = 0] = numbersIn(description, /^ +Duration: (\d+):(\d+):([\d.]+)/m);
  const [frameRate = null] = numbersIn(picture, /, ([\d.]+) fps/);
  const codec = /: Video: (\w+)/.exec(picture)?.[1] ?? '';
  return {
    width,
    height,
    ...(pixelWidth !== pixelHeight && {
      displayWidth: Math.round((width * pixelWidth) / pixelHeight),
      displayHeight: height,
    }),
    codec: CODEC_NAMES[codec] ?? codec.toUpperCase(),
    frameRate,
    duration: hours * 3600 + minutes * 60 + seconds || null,
    hasAudio: streams.some((line) => line.includes(': Audio: ')),
  };
}

const numbersIn = (text: string, pattern: RegExp) => (pattern.exec(text) ?? []).slice(1).map(Number);
