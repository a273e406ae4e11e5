import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, test } from 'vitest';
import { hashFile } from './hash-file.ts';
import { createWorkerClient } from './worker-client.ts';

test('a photo does not wait until a long video has been read', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-hash-'));
  const [script = '', video = '', photo = ''] = ['worker.mjs', 'a.mov', 'b.jpg'].map((name) => join(folder, name));
  const entryPoints = [join(import.meta.dirname, 'hash-file.worker.ts')];
  await build({ entryPoints, outfile: script, bundle: true, platform: 'node', format: 'esm' });
  writeFileSync(video, 'film');
  truncateSync(video, 200_000_000);
  writeFileSync(photo, 'sea');

  const hash = createWorkerClient<string, string>(script);
  const answered: string[] = [];
  const read = async (path: string) => {
    const fingerprint = await hash(path);
    answered.push(path);
    return fingerprint;
  };
  const fingerprints = await Promise.all([video, photo].map(read));
  expect(answered).toEqual([photo, video]);
  expect(fingerprints).toEqual(await Promise.all([video, photo].map((path) => hashFile(path))));
  rmSync(folder, { recursive: true });
});
