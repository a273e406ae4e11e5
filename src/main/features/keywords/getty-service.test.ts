import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createGettyKeywordService } from './getty-service.ts';
import { programWithWorkers, temporaryFolder, writeTerms } from './keyword-data.fixture.ts';

async function startService(terms: string[]) {
  const folder = temporaryFolder();
  const libraryPath = writeTerms(join(folder, 'terms.sqlite'), terms);
  const logPath = join(folder, 'logs', 'worker.log');
  const workerScript = join(await programWithWorkers(), 'src/main/features/keywords/getty.worker.js');
  const service = createGettyKeywordService({ workerScript, libraryPath, logPath });
  onTestFinished(service.close);
  return { service, libraryPath, logPath };
}

test('the dictionary answers from its own process, also after it was replaced', async () => {
  const { service, libraryPath } = await startService(['Sunset', 'sun', 'Sun', '1980-1989', 'Sea']);
  const before = await service.request('status');
  expect(before).toMatchObject({ available: true, count: 4 });
  expect(await service.request('complete', { prefix: ' SUN' })).toEqual(['Sun', 'Sunset']);
  expect(await service.request('complete', { prefix: '19' })).toEqual(['1980-1989']);
  expect(await service.request('complete', { prefix: 's' })).toEqual([]);

  writeTerms(libraryPath, ['Moon']);
  const metadata = { title: 'Night', gettyKeywords: ['Moon', 'Sun'] };
  const { version, ...validation } = await service.request('validate', { metadata });
  expect(version).not.toBe(before.version);
  expect(validation).toMatchObject({
    metadata: { title: 'Night', gettyDictionaryVersion: version },
    issues: ['Review Getty keywords: Sun.'],
  });
  await expect(service.request('delete' as never)).rejects.toThrow('Unknown Getty keyword operation.');
  await service.close();
  await expect(service.request('status')).rejects.toThrow('The Getty dictionary is closed.');
});

test('a worker that hangs is replaced, and its late end harms nobody', async () => {
  const { service, logPath } = await startService(['Sun']);
  await service.request('status');
  const asked = [service.request('status', {}, { timeout: 0 }), service.request('complete', { prefix: 'su' })];
  const outcomes = Promise.allSettled(asked);
  // Busy until the time is up: no answer can arrive before.
  const until = performance.now() + 20;
  while (performance.now() < until);
  const late = { message: 'The Getty dictionary did not answer within 0 seconds. Please try again.' };
  expect((await outcomes).map((outcome) => outcome.status === 'rejected' && outcome.reason)).toMatchObject([
    late,
    late,
  ]);
  expect(await service.request('complete', { prefix: 'su' })).toEqual(['Sun']);
  await vi.waitFor(() =>
    expect(readFileSync(logPath, 'utf8')).toMatch(/Z \[worker\] Worker exited \(code unknown\)\.\n/),
  );
  expect(await service.request('complete', { prefix: 'su' })).toEqual(['Sun']);
});
