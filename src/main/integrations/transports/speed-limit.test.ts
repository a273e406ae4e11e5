import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createSourceReader, createSpeedLimit } from './speed-limit.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-'));
const path = join(folder, 'photo.jpg');
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test.each([
  {
    name: 'a whole file is read to its end before anybody may check it',
    size: 10,
    events: ['1234', '5678', 'read', '90'],
  },
  { name: 'a file that has lost its end was never read to it', size: 12, events: ['1234', '5678', '90'] },
])('$name', async ({ size, events }) => {
  writeFileSync(path, '1234567890');
  const seen: string[] = [];
  const chunks = createSourceReader(createSpeedLimit())({ path, size, offset: 0, onRead: () => seen.push('read') }, 4);
  for await (const chunk of chunks) seen.push(String(chunk));
  expect(seen).toEqual(events);
});
