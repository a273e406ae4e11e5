import { join } from 'node:path';
import { createProcessClient, TookTooLong } from '../../platform/process-client.ts';

/** A drawing's preview; without an output, its fingerprint. */
export interface SvgQuestion {
  path: string;
  output?: { path: string; maxPixels: number };
}

export interface SvgDrawing {
  createPreview(path: string, outputPath: string, maxPixels: number): Promise<void>;
  fingerprint(path: string): Promise<string>;
}

const PROCESSES = 2;

/**
 * Drawings with many filters take minutes, and libvips cannot be stopped: it works in processes that can. Where some
 * have taken too long, others are like them, and a whole folder would wait for each.
 */
export function createSvgDrawing(appRoot: string): SvgDrawing {
  const script = join(appRoot, 'src/main/features/previews/svg.worker.js');
  const ask = createProcessClient<SvgQuestion, string>(script, PROCESSES);
  const tooHeavy = new Set<string>();
  const draw = async (question: SvgQuestion, limitMs: number) => {
    if (tooHeavy.has(question.path)) throw new Error('This drawing takes too long.');
    try {
      return await ask(question, tooHeavy.size < PROCESSES ? limitMs : limitMs / 5);
    } catch (error) {
      if (error instanceof TookTooLong) tooHeavy.add(question.path);
      throw error;
    }
  };
  return {
    createPreview: async (path, outputPath, maxPixels) => {
      await draw({ path, output: { path: outputPath, maxPixels } }, 10_000);
    },
    fingerprint: (path) => draw({ path }, 3000),
  };
}
