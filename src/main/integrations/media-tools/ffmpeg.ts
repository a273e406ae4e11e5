import { basename, dirname, join } from 'node:path';
import { reportMissingProgram } from './missing-program.ts';
import { firstExisting, placesOnPath } from './program-search.ts';

interface FfmpegPlaces {
  /** The program folder; an FFmpeg shipped with the program lies there, or in its `ffmpeg` or `vendor` folder. */
  appRoot?: string;
  platform?: NodeJS.Platform;
  env?: NodeJS.ProcessEnv;
}

/**
 * The FFmpeg program to run: the first of the known places that exists, else its bare name, which then
 * fails when it is started. Never fails itself.
 */
export function locateFfmpeg(places: FfmpegPlaces = {}): string {
  const { platform = process.platform, env = process.env } = places;
  const name = platform === 'win32' ? 'ffmpeg.exe' : 'ffmpeg';
  const found = firstExisting([...settledPlaces(name, places, env, platform), ...placesOnPath(name, env.PATH)]);
  if (!found) reportMissingProgram('FFmpeg', 'videos get no pictures, playback copies and audio checks.');
  return found ?? name;
}

/** What films are stored in. FFmpeg would also follow a playlist under a film's name to any file on the disk. */
const FILM_FORMATS = 'mov,asf,avi,dv,flv,mpeg,mpegts,mpegvideo,matroska';

/** Several times what any camera films; a small file can claim frames of gigabytes. */
const MOST_PIXELS = '200000000';

/** The one way in which FFmpeg and ffprobe are given a film, which can come from anywhere. */
export const filmInput = (path: string): string[] => [
  ...['-format_whitelist', FILM_FORMATS, '-max_pixels', MOST_PIXELS],
  ...['-i', path],
];

/** The ffprobe beside a located FFmpeg; null when there is none, or only FFmpeg's bare name is known. */
export function locateFfprobe(ffmpeg: string): string | null {
  if (basename(ffmpeg) === ffmpeg) return null;
  const name = ffmpeg.toLowerCase().endsWith('.exe') ? 'ffprobe.exe' : 'ffprobe';
  return firstExisting([join(dirname(ffmpeg), name)]) ?? null;
}

function settledPlaces(
  name: string,
  { appRoot }: FfmpegPlaces,
  env: NodeJS.ProcessEnv,
  platform: NodeJS.Platform,
): (string | undefined)[] {
  return [
    env.FERLANE_FFMPEG_PATH,
    env.PELLWICK_FFMPEG_PATH,
    ...(appRoot ? [join(appRoot, 'ffmpeg', name), join(appRoot, name), join(appRoot, 'vendor', name)] : []),
    ...(platform === 'darwin' ? ['/opt/homebrew/bin/ffmpeg', '/usr/local/bin/ffmpeg'] : []),
  ];
}
