import { afterAll } from 'vitest';

/** A page that ends takes its timers along. In tests it ends with its file, but the timers are those of Node. */
if (typeof window !== 'undefined') {
  const timers = new Set<NodeJS.Timeout>();
  const noting = <Start extends typeof setTimeout | typeof setInterval>(start: Start): Start =>
    Object.assign((...given: Parameters<Start>) => {
      const timer = (start as (...given: unknown[]) => NodeJS.Timeout)(...given);
      timers.add(timer);
      return timer;
    }, start) as unknown as Start;
  globalThis.setTimeout = noting(setTimeout);
  globalThis.setInterval = noting(setInterval);
  afterAll(() => {
    for (const timer of timers) clearTimeout(timer);
  });
}
