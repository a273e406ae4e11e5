import { buildProgram } from './build.ts';
import { useOwnTemporaryFolder } from './temporary-files.ts';

export interface BenchRow {
  figure: string;
  value: string;
  /** Measured in the same run, so that the machine's speed does not count. */
  reference?: string;
  ratio?: string;
  goal?: string;
}

export type PrintRow = (row: BenchRow) => void;

type Benches = Record<string, () => Promise<{ run(print: PrintRow, minutes?: number): Promise<void> }>>;

const benches: Benches = {
  bridge: () => import('../bench/bridge.ts'),
  library: () => import('../bench/library.ts'),
  assets: () => import('../bench/assets.ts'),
  page: () => import('../bench/page.ts'),
  editor: () => import('../bench/editor.ts'),
};

/** Too long for a plain `npm run bench`. */
const longBenches: Benches = {
  'long-use': () => import('../bench/long-use.ts'),
};

/** `npm run bench` measures everything that is quick, `npm run bench -- library` one part, `-- long-use 10` ten minutes. */
export async function main(names: string[]): Promise<number> {
  useOwnTemporaryFolder();
  await buildProgram();
  const columns: [keyof BenchRow, number][] = [
    ['figure', 56],
    ['value', 12],
    ['reference', 12],
    ['ratio', 7],
    ['goal', 10],
  ];
  const line = (row: Record<keyof BenchRow, string> | BenchRow) =>
    console.log(columns.map(([name, width]) => (row[name] ?? '').padEnd(width)).join(' '));
  line({ figure: 'figure', value: 'value', reference: 'reference', ratio: 'ratio', goal: 'goal' });
  const minutes = names.map(Number).find(Number.isFinite);
  const chosen = names.length === 0 ? Object.keys(benches) : names;
  for (const [name, load] of Object.entries({ ...benches, ...longBenches })) {
    if (chosen.includes(name)) await (await load()).run(line, minutes);
  }
  return 0;
}
