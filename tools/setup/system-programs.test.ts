/*
 * Runs the real runner as a process of its own, with a path that leads only to the temporary
 * folder, and checks its messages and exit code.
 */
import { spawnSync } from 'node:child_process';
import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';

test('the tests do not begin where programs are missing, and name all of them at once', () => {
  const env = { PATH: tmpdir(), HOME: tmpdir() };
  const { status, stdout } = spawnSync(process.execPath, ['tools/run.mjs', 'test'], { env, encoding: 'utf8' });
  for (const name of ['python3', 'make', 'g++', 'chromium', 'Xvfb', 'openssl']) {
    expect(stdout).toContain(`Missing: ${name}, for `);
  }
  expect(status).toBe(1);
});
