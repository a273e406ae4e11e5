import { spawnSync } from 'node:child_process';
import type { BenchRow, PrintRow } from '../bench/figures.ts';
import { buildProgram } from './build.ts';
import { useOwnTemporaryFolder } from './temporary-files.ts';

type Benches = Record<string, () => Promise<{ run(print: PrintRow, minutes?: number): Promise<void> }>>;

const benches: Benches = {
  bridge: () => import('../bench/bridge.ts'),
  library: () => import('../bench/library.ts'),
  assets: () => import('../bench/assets.ts'),
  page: () => import('../bench/page.ts'),
  editor: () => import('../bench/editor.ts'),
  imports: () => import('../bench/imports.ts'),
  uploads: () => import('../bench/uploads.ts'),
  keywords: () => import('../bench/keywords.ts'),
  generation: () => import('../bench/generation.ts'),
};

/** Too long for a plain `npm run bench`. */
const longBenches: Benches = {
  'long-use': () => import('../bench/long-use.ts'),
};

const ONLY_ROWS = '--rows';

/** `npm run bench` measures everything that is quick, `npm run bench -- library` one part, `-- long-use 10` ten minutes. */
export async function main(names: string[]): Promise<number> {
  if (!names.includes(ONLY_ROWS)) {
    printRow({ figure: 'figure', value: 'value', reference: 'reference', ratio: 'ratio', goal: 'goal' });
  }
  if (names.length === 0) return runEachAlone();
  useOwnTemporaryFolder();
  await buildProgram();
  const minutes = names.map(Number).find(Number.isFinite);
  for (const [name, load] of Object.entries({ ...benches, ...longBenches })) {
    if (names.includes(name)) await (await load()).run(printRow, minutes);
  }
  return 0;
}

/** What one part leaves in memory would slow down the next. */
function runEachAlone(): number {
  const runs = Object.keys(benches).map((name) =>
    spawnSync(process.execPath, ['tools/run.mjs', 'bench', name, ONLY_ROWS], { stdio: 'inherit' }),
  );
  return runs.every(({ status }) => status === 0) ? 0 : 1;
}

function printRow(row: BenchRow): void {
  const columns: [keyof BenchRow, number][] = [
    ['figure', 56],
    ['value', 12],
    ['reference', 12],
    ['ratio', 7],
    ['goal', 10],
  ];
  console.log(columns.map(([name, width]) => (row[name] ?? '').padEnd(width)).join(' '));
}
