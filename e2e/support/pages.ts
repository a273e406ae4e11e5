import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { TestProject } from 'vitest/node';
import { buildPages } from '../../tools/build.ts';

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the program’s pages, for tests to read. */
    pages: string;
  }
}

/** Builds the pages once for all test files, apart from the program's own folder. */
export default async function buildOnce({ provide }: TestProject): Promise<() => void> {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-pages-'));
  await buildPages(folder);
  provide('pages', folder);
  return () => rmSync(folder, { recursive: true, force: true });
}
