import { join } from 'node:path';
import { createProcessClient } from '../../platform/process-client.ts';

/** A drawing's preview; without an output, its fingerprint. */
export interface SvgQuestion {
  path: string;
  output?: { path: string; maxPixels: number };
}

export interface SvgDrawing {
  createPreview(path: string, outputPath: string, maxPixels: number): Promise<void>;
  fingerprint(path: string): Promise<string>;
}

/** Drawings with many filters take minutes, and libvips cannot be stopped: it works in processes that can. */
const LIMITS = { limitMs: 10_000, processes: 2 };

export function createSvgDrawing(appRoot: string): SvgDrawing {
  const script = join(appRoot, 'src/main/features/previews/svg.worker.js');
  const ask = createProcessClient<SvgQuestion, string>(script, LIMITS);
  // What has taken too long once is not tried again, at another size or for the fingerprint, while the program runs.
  const tooHeavy = new Set<string>();
  const draw = async (question: SvgQuestion) => {
    if (tooHeavy.has(question.path)) throw new Error('This drawing takes too long.');
    const started = performance.now();
    try {
      return await ask(question);
    } catch (error) {
      if (performance.now() - started >= LIMITS.limitMs) tooHeavy.add(question.path);
      throw error;
    }
  };
  return {
    createPreview: async (path, outputPath, maxPixels) => {
      await draw({ path, output: { path: outputPath, maxPixels } });
    },
    fingerprint: (path) => draw({ path }),
  };
}
