import { buildProgram } from './build.ts';
import { fewKeywords, keywordData } from './keyword-data.ts';
import { runPackageProgram } from './package-program.ts';
import { useOwnTemporaryFolder } from './temporary-files.ts';
import { main as checkTypes } from './types.ts';

/** Everything that has to hold: types, style, the parts one by one, the program in real windows. */
export async function main(filters: string[]): Promise<number> {
  useOwnTemporaryFolder();
  const build = buildProgram();
  const checks = await Promise.all([checkTypes(), runPackageProgram('biome', 'check')]);
  await build;
  // Otherwise every test file that needs them would make them.
  await keywordData();
  await fewKeywords();
  const tests = await runPackageProgram('vitest', 'run', ...filters);
  return Math.max(...checks, tests);
}
