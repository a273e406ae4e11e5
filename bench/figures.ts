export interface BenchRow {
  figure: string;
  value: string;
  /** Measured in the same run, so that the machine's speed does not count. */
  reference?: string;
  ratio?: string;
  goal?: string;
}

export type PrintRow = (row: BenchRow) => void;

export async function milliseconds(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export const median = (times: readonly number[]): number => times.toSorted((a, b) => a - b)[times.length >> 1] ?? 0;

export function inMs(time: number): string {
  const digits = time < 1 ? 2 : Number(time < 10);
  return `${time.toFixed(digits)} ms`;
}

/** Two times in milliseconds, the second that of the bare tools. */
export function compared(figure: string, value: number, reference: number, goal: string): BenchRow {
  return { figure, value: inMs(value), reference: inMs(reference), ratio: (value / reference).toFixed(2), goal };
}
