import { buildProgram } from './build.ts';

export interface BenchRow {
  figure: string;
  value: string;
  /** Measured in the same run, so that the machine's speed does not count. */
  reference?: string;
  ratio?: string;
  goal?: string;
}

export type PrintRow = (row: BenchRow) => void;

const benches: Record<string, () => Promise<{ run(print: PrintRow): Promise<void> }>> = {
  bridge: () => import('../bench/bridge.ts'),
  library: () => import('../bench/library.ts'),
  assets: () => import('../bench/assets.ts'),
  page: () => import('../bench/page.ts'),
  editor: () => import('../bench/editor.ts'),
};

/** `npm run bench` measures everything, `npm run bench -- library` one part. */
export async function main(names: string[]): Promise<number> {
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
  for (const [name, load] of Object.entries(benches)) {
    if (names.length === 0 || names.includes(name)) await (await load()).run(line);
  }
  return 0;
}
