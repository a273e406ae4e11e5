import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { VIDEO_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { ui } from '../../../shared/ui.ts';
import { errorCode, errorText } from '../../../shared/values.ts';
import { filmInput } from '../../integrations/media-tools/ffmpeg.ts';
import { ProgramError, runProgram } from '../../integrations/media-tools/run-program.ts';
import type { Library } from '../../persistence/operations.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { hashFile } from '../../platform/hash-file.ts';
import { chooseBuildVolume } from './build-volume.ts';
import { carryTags } from './film-tags.ts';
import { createFoldersBesideSources } from './folders-beside-sources.ts';
import { type UploadCopy, UploadCopyError } from './upload-copy.ts';

const BUILDING = '-building-';

interface Dependencies {
  /** The cache, kept over restarts. */
  folder: string;
  getDatabase(): Pick<Library, 'getRetainedUploadSourcePaths'> | null;
  locateFfmpeg(): string;
}

export interface SilentCopies {
  /** A copy of the video without sound, its picture untouched; null for other files. */
  createSilentVideoUploadCopy(path: string, sourceFingerprint: string): Promise<UploadCopy | null>;
  /** Deletes the cached copies that no open upload needs. Never fails. */
  cleanupUnusedSilentVideoCopies(): Promise<void>;
  /** Ends running copies; their uploads fail. */
  stop(): void;
  pending(): Promise<unknown>[];
}

export function createSilentCopies({ folder, getDatabase, locateFfmpeg }: Dependencies): SilentCopies {
  const builds = new Map<string, Promise<UploadCopy>>();
  const stopping = new AbortController();
  const foldersBesideSources = createFoldersBesideSources(folder);

  const build = async (key: string, path: string, fingerprint: string): Promise<UploadCopy> => {
    const cached = await readCached(join(folder, key), path, fingerprint);
    if (cached) return cached;
    await mkdir(folder, { recursive: true });
    const besideSource = (await chooseBuildVolume(folder, path)) === 'source';
    const directory = besideSource
      ? await foldersBesideSources.create(path)
      : await mkdtemp(join(folder, `${key}${BUILDING}`));
    try {
      const copy = await copyWithoutSound(path, fingerprint, directory, locateFfmpeg(), stopping.signal);
      return besideSource ? { ...copy, reusable: false } : await keep(copy, join(folder, key), path, fingerprint);
    } catch (error) {
      await rm(directory, { recursive: true, force: true });
      throw buildFailure(error);
    }
  };

  const isUnused = async (name: string, retained: ReadonlySet<string>) => {
    const [key = ''] = name.split(BUILDING);
    // A killed program has left a half-made copy that nobody makes now.
    if (key !== name) return !builds.has(key);
    const { sourcePath } = await readManifest(join(folder, name));
    if (builds.has(key)) return false;
    return typeof sourcePath !== 'string' || !retained.has(resolve(sourcePath));
  };

  const cleanUp = async (retained: ReadonlySet<string>) => {
    const entries = await readdir(folder, { withFileTypes: true });
    for (const { name } of entries.filter((entry) => entry.isDirectory())) {
      try {
        if (await isUnused(name, retained)) await rm(join(folder, name), { recursive: true });
      } catch (error) {
        console.warn('Unable to clean silent upload copy:', errorText(error));
      }
    }
  };

  return {
    createSilentVideoUploadCopy: async (path, sourceFingerprint) => {
      if (!VIDEO_EXTENSIONS.has(extensionOf(path))) return null;
      const key = createHash('sha256')
        .update(`${resolve(path)}\0${sourceFingerprint}`)
        .digest('hex');
      const running = builds.get(key) ?? build(key, path, sourceFingerprint).finally(() => builds.delete(key));
      builds.set(key, running);
      return running;
    },
    cleanupUnusedSilentVideoCopies: async () => {
      try {
        const sources = getDatabase()?.getRetainedUploadSourcePaths();
        if (sources) await cleanUp(new Set(sources.map((path) => resolve(path))));
        await foldersBesideSources.deleteForgotten();
      } catch (error) {
        if (errorCode(error) !== 'ENOENT') console.warn('Unable to inspect silent upload copies:', errorText(error));
      }
    },
    stop: () => stopping.abort(),
    pending: () => [...builds.values()],
  };
}

interface Manifest {
  sourcePath: unknown;
  sourceFingerprint: unknown;
  size: unknown;
  fingerprint: unknown;
}

async function readManifest(directory: string): Promise<Partial<Manifest>> {
  const manifest: unknown = JSON.parse(await readFile(join(directory, 'manifest.json'), 'utf8'));
  return typeof manifest === 'object' && manifest !== null ? manifest : {};
}

async function readCached(directory: string, path: string, sourceFingerprint: string): Promise<UploadCopy | null> {
  try {
    const manifest = await readManifest(directory);
    const copy = join(directory, basename(path));
    const size = await filledSize(copy);
    const { fingerprint } = manifest;
    const isSame = manifest.sourcePath === resolve(path) && manifest.sourceFingerprint === sourceFingerprint;
    if (!isSame || size === 0 || size !== manifest.size) return null;
    if (typeof fingerprint !== 'string' || fingerprint.length !== 64) return null;
    return { directory, path: copy, size, fingerprint, reusable: true };
  } catch {
    return null;
  }
}

async function copyWithoutSound(
  source: string,
  sourceFingerprint: string,
  directory: string,
  ffmpeg: string,
  signal: AbortSignal,
): Promise<UploadCopy> {
  const path = join(directory, basename(source));
  const streams = ['-map', '0:v:0', '-c:v', 'copy', '-an', '-sn', '-dn', '-map_metadata', '0', '-map_chapters', '0'];
  const input = ['-hide_banner', '-loglevel', 'error', '-nostdin', '-y', ...filmInput(source)];
  await runProgram(ffmpeg, [...input, ...streams, path], { maxOutputBytes: 4 * 1024 * 1024, signal });
  if ((await filledSize(path)) === 0) throw new Error(ui('FFmpeg created an empty video copy.'));
  await carryTags(source, path);
  if ((await hashFile(source, signal)) !== sourceFingerprint) {
    throw new Error(ui('Source video changed while preparing the upload copy.'));
  }
  return { directory, path, size: await filledSize(path), fingerprint: await hashFile(path, signal) };
}

/** 0 for anything but a file. */
async function filledSize(path: string): Promise<number> {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ? found.size : 0;
}

/** The finished folder comes into place whole. */
async function keep(copy: UploadCopy, target: string, source: string, sourceFingerprint: string): Promise<UploadCopy> {
  const { size, fingerprint } = copy;
  const manifest = { sourcePath: resolve(source), sourceFingerprint, size, fingerprint } satisfies Manifest;
  await writeFile(join(copy.directory, 'manifest.json'), JSON.stringify(manifest));
  await rm(target, { recursive: true, force: true });
  await rename(copy.directory, target);
  return { ...copy, directory: target, path: join(target, basename(copy.path)), reusable: true };
}

function buildFailure(error: unknown): UploadCopyError {
  const text = error instanceof ProgramError ? error.stderr.trim() || error.message : errorText(error);
  if (['ENOSPC', 'EDQUOT'].includes(errorCode(error)) || /no space left|disk quota/i.test(text)) {
    const message = ui('Not enough disk space to prepare this video upload. Free disk space, then retry this upload.');
    return new UploadCopyError(message, 'insufficient-disk-space');
  }
  return new UploadCopyError(ui`Could not remove audio from the upload copy: ${text}`, 'video-audio-processing');
}
