import { join } from 'node:path';
import { stateAt } from '../../platform/file-state.ts';
import { createProcessClient, TookTooLong } from '../../platform/process-client.ts';

/** A drawing's preview; without an output, its fingerprint. */
export interface SvgQuestion {
  path: string;
  output?: { path: string; maxPixels: number };
}

export interface SvgDrawing {
  /** Fails with `TookTooLong` for a heavy drawing, which is then worth a second, `patient` try. */
  createPreview(path: string, outputPath: string, maxPixels: number, patient?: boolean): Promise<void>;
  fingerprint(path: string): Promise<string>;
  /** Somebody needs its picture now: it is tried again, whatever it took before. */
  giveAnotherTry(path: string): void;
}

const PROCESSES = 2;
const LIMITS = { fingerprintMs: 1000, previewMs: 2000, patientMs: 15_000 };
/** A drawing that was given up rests this many times as long: the computer may only have been busy. */
const REST = 8;

/**
 * Drawings with many filters take minutes, and libvips cannot be stopped: it works in processes that can. The patient one
 * keeps heavy drawings out of the way of all others.
 */
export function createSvgDrawing(appRoot: string, { fingerprintMs, previewMs, patientMs } = LIMITS): SvgDrawing {
  const script = join(appRoot, 'src/main/features/previews/svg.worker.js');
  const ask = createProcessClient<SvgQuestion, string>(script, PROCESSES);
  const askPatiently = createProcessClient<SvgQuestion, string>(script, 1);
  /** By path: the state of the file that was not drawn in this time, and until when that counts. */
  const tooHeavy = new Map<string, { state: string; limitMs: number; until: number }>();
  const draw = async (question: SvgQuestion, limitMs: number) => {
    const { path } = question;
    const state = await stateAt(path);
    const known = tooHeavy.get(path);
    if (known?.state === state && limitMs <= known.limitMs && performance.now() < known.until) {
      throw new TookTooLong('This drawing takes too long.');
    }
    try {
      return await (limitMs === patientMs ? askPatiently : ask)(question, limitMs);
    } catch (error) {
      if (error instanceof TookTooLong) {
        tooHeavy.set(path, { state, limitMs, until: performance.now() + REST * limitMs });
      }
      throw error;
    }
  };
  return {
    createPreview: async (path, outputPath, maxPixels, patient = false) => {
      await draw({ path, output: { path: outputPath, maxPixels } }, patient ? patientMs : previewMs);
    },
    fingerprint: (path) => draw({ path }, fingerprintMs),
    giveAnotherTry: (path) => void tooHeavy.delete(path),
  };
}
