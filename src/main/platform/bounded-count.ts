/** A whole number from 1 to the maximum; the fallback for nothing, zero and what is no number. */
export function boundedCount(count: unknown, fallback: number, maximum: number): number {
  return Math.min(maximum, Math.max(1, Math.floor(Number(count) || fallback)));
}
