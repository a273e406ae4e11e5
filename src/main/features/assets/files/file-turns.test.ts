import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createFileInspector } from '../scan/discovered-record.ts';
import { createFileTurns } from './file-turns.ts';

test('work that waits for a move is done at the new place, and no other move meanwhile', async () => {
  const turns = createFileTurns();
  const order: string[] = [];
  const move = (from: string, to: string) =>
    turns.run([from, to], async () => {
      order.push(`move to ${to}`);
      await pause(5);
      turns.noteMoves([{ from, to }]);
    });
  const first = move('/a', '/b');
  const writing = turns.runAt('/a', async (path) => {
    order.push(`write ${path}`);
    await pause(20);
    order.push('written');
  });
  // A program that quits now waits for all of it.
  const isWritten = Promise.all(turns.pending()).then(() => order.includes('written'));
  await first;
  await pause(1);
  await Promise.all([writing, move('/b', '/c')]);
  expect(order).toEqual(['move to /b', 'write /b', 'written', 'move to /c']);
  expect(await isWritten).toBe(true);
});

test('files that have taken each other’s places are found where they are now', () => {
  const turns = createFileTurns();
  turns.noteMoves([
    { from: '/1', to: '/2' },
    { from: '/2', to: '/1' },
  ]);
  expect(['/1', '/2'].map(turns.currentPath)).toEqual(['/1', '/2']);
});

test('a file that is moved while a scan looks at it is still found by its former name', async () => {
  const turns = createFileTurns();
  const path = import.meta.filename;
  const inspect = createFileInspector({ readTechnicalMetadata: async () => ({}) }, () => null, turns);
  const looking = inspect(path, null);
  turns.noteMoves([{ from: path, to: '/moved' }]);
  await looking;
  expect(turns.currentPath(path)).toBe('/moved');
  await inspect(path, null);
  expect(turns.currentPath(path)).toBe(path);
});
