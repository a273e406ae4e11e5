/*
 * Checks the cleaning of reports on values alone, and the writing of them on a real file in a
 * temporary folder, which is removed at the end.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, truncateSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { cleanTiming, createTimingFile } from './timing-reports.ts';

/**
 * Capitals and small letters are mixed on purpose: the id's pattern must take both.
 */
const job = '0F8FAD5B-d9cb-469f-a165-70867728950e';

// The first row sits exactly on the longest duration. It also shows that the text 'true' does not
// count as resumed and that an unknown member is dropped.
test.each([
  [job, { outcome: 'completed', resumed: 'true', poll_wait_ms: 604_800_000, note: 'x' }, null],
  [job, { outcome: 'completed', poll_wait_ms: 604_800_001 }, 'Invalid AI timing duration.'],
  [job, { outcome: 'completed', poll_wait_ms: -1 }, 'Invalid AI timing duration.'],
  [job, { outcome: 'completed', poll_wait_ms: Number.NaN }, 'Invalid AI timing duration.'],
  [job, { outcome: 'saved' }, 'Invalid AI timing report.'],
  ['../job', { outcome: 'completed' }, 'Invalid AI timing report.'],
])('a report %s %j: %s', (id, report, problem) => {
  if (problem) expect(() => cleanTiming(id, report)).toThrow(problem);
  else expect(cleanTiming(id, report)).toEqual({ outcome: 'completed', resumed: false, poll_wait_ms: 604_800_000 });
});

test('a file that has grown beyond its limit is moved aside', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-timings-'));
  const file = join(folder, 'profile', 'ai-timings.jsonl');
  const write = createTimingFile(file);
  const report = cleanTiming(job, { outcome: 'failed' });
  await Promise.all([write(job, report), write(job, report)]);
  expect(readFileSync(file, 'utf8').match(/^\{"job_id":"0F8.*"outcome":"failed","resumed":false\}$/gm)).toHaveLength(2);
  // This lengthens the file to exactly the limit. Only a larger file is moved, so the next write
  // still appends, and the one after it starts a new file.
  truncateSync(file, 2 * 1024 * 1024);
  await write(job, report);
  expect(statSync(file).size).toBeGreaterThan(2 * 1024 * 1024);
  await write(job, report);
  expect(statSync(file).size).toBeLessThan(200);
  expect(statSync(`${file}.1`).mode & 0o777).toBe(0o600);
  rmSync(folder, { recursive: true });
});
