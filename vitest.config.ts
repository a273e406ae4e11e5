import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import LongestFirst from './tools/longest-first.ts';

const reporters = ['default', './tools/closing-line.ts'];

export default defineConfig({
  test: {
    reporters,
    sequence: { sequencer: LongestFirst },
    // More than there are cores: most tests wait for other programs half of the time.
    maxWorkers: Math.max(3, Math.ceil(availableParallelism() * 1.25)),
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'tools/**/*.test.ts'],
          setupFiles: ['./tools/patient-waits.ts', './tools/page-end.ts'],
          testTimeout: 30_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
        },
      },
      {
        test: {
          name: 'windows',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['./e2e/support/pages.ts'],
          // Each step has a limit of its own, which names it when it hangs.
          testTimeout: 300_000,
          hookTimeout: 120_000,
          // Tests that run side by side wait for other programs most of the time.
          maxConcurrency: 8,
          expect: { poll: { timeout: 20_000 } },
        },
      },
    ],
  },
});
