import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createFileInspector } from '../scan/discovered-record.ts';
import { createFileTurns } from './file-turns.ts';

test('work on a file keeps its order through a move, and no other move comes meanwhile', async () => {
  const turns = createFileTurns();
  const order: string[] = [];
  const file = turns.fileAt('/a');
  const work = (name: string) =>
    turns.runOn(file, async () => {
      order.push(`${name} ${file.path}`);
      await pause(5);
      order.push(`${name} done`);
    });
  const move = (to: string, afterwards = async () => {}) =>
    turns.run(
      () => [file.path, to],
      async () => {
        order.push(`move to ${to}`);
        turns.noteMoves([{ from: file.path, to }]);
        await afterwards();
      },
    );
  let late = Promise.resolve();
  const moving = move('/b', async () => {
    late = work('late');
    await pause(5);
  });
  const early = work('early');
  // A program that quits now waits for all of it.
  const isDone = Promise.all(turns.pending()).then(() => order.includes('late done'));
  await moving;
  await Promise.all([early, late, move('/c')]);
  expect(order).toEqual(['move to /b', 'early /b', 'early done', 'late /b', 'late done', 'move to /c']);
  expect(await isDone).toBe(true);
});

test('a file is known by its former path until another one stands there, also when two change places', () => {
  const turns = createFileTurns();
  const [first, second] = ['/1', '/2'].map(turns.fileAt);
  turns.noteMoves([
    { from: '/1', to: '/2' },
    { from: '/2', to: '/1' },
  ]);
  expect([first?.path, second?.path]).toEqual(['/2', '/1']);
  expect(['/1', '/2'].map(turns.fileAt)).toEqual([second, first]);
  turns.noteMoves([{ from: '/1', to: '/3' }]);
  expect(turns.fileAt('/1')).toBe(second);
  turns.noteMoves([{ from: '/2', to: '/1' }]);
  expect(turns.fileAt('/1')).toBe(first);
});

test('a file that is moved while a scan looks at it is still found by its former name', async () => {
  const turns = createFileTurns();
  const path = import.meta.filename;
  const inspect = createFileInspector({ readTechnicalMetadata: async () => ({}) }, () => null, turns);
  const file = turns.fileAt(path);
  const looking = inspect(path, null);
  turns.noteMoves([{ from: path, to: '/moved' }]);
  await looking;
  expect(turns.fileAt(path)).toBe(file);
  await inspect(path, null);
  expect(turns.fileAt(path).path).toBe(path);
});
