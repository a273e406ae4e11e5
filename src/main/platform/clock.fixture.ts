import { vi } from 'vitest';

const steadyNow = performance.now.bind(performance);
let skippedMs = 0;

/** Lets time pass at once, on the clock that the user can set and on the steady one. */
export function letPass(ms: number): void {
  skippedMs += ms;
  vi.spyOn(performance, 'now').mockImplementation(() => steadyNow() + skippedMs);
  vi.setSystemTime(Date.now() + ms);
}
