/** A whole number from 1 to the maximum. */
export function bound(count: unknown, fallback: number, maximum: number): number {
  return Math.min(maximum, Math.max(1, Math.floor(Number(count) || fallback)));
}
