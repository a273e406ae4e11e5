import { defineConfig } from 'vitest/config';

const reporters = ['default', './tools/closing-line.ts'];

export default defineConfig({
  test: {
    reporters,
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'tools/**/*.test.ts'],
          setupFiles: ['./tools/patient-waits.ts'],
          testTimeout: 30_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
        },
      },
      {
        test: {
          name: 'windows',
          include: ['e2e/**/*.test.ts'],
          // Each step has a limit of its own, which names it when it hangs.
          testTimeout: 300_000,
          hookTimeout: 120_000,
          // After the unit tests: windows want the machine to themselves.
          sequence: { groupOrder: 1 },
          maxWorkers: 3,
          // Tests that run side by side wait for other programs most of the time.
          maxConcurrency: 8,
          expect: { poll: { timeout: 20_000 } },
        },
      },
    ],
  },
});
