import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createLineCollector, createRotatingLog } from './rotating-log.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-log-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('lines are dated, labelled and redacted; a full file becomes the one backup', () => {
  const path = join(folder, 'logs', 'worker.log');
  const { write } = createRotatingLog(path, { maxBytes: 200 });
  write(Buffer.from('first\r\n\r\nthird, token=abc\r\n\r\n'), '[stderr] ');
  write('  \n');
  const lines = readFileSync(path, 'utf8').split('\n');
  expect(lines.map((line) => line.replace(/^\d{4}-\S+Z /, ''))).toEqual([
    '[stderr] first',
    '[stderr] ',
    '[stderr] third, token=[redacted]',
    '',
  ]);
  for (const letter of ['a', 'b', 'c']) write(letter.repeat(150));
  expect(readdirSync(join(folder, 'logs'))).toEqual(['worker.log', 'worker.log.1']);
  expect([path, `${path}.1`].map((file) => readFileSync(file, 'utf8').trim().at(-1))).toEqual(['c', 'b']);
});

test('a problem with the file stays unseen, and an entry larger than the limit is kept', () => {
  writeFileSync(join(folder, 'taken'), '');
  expect(() => createRotatingLog(join(folder, 'taken', 'x.log')).write('lost')).not.toThrow();
  const path = join(folder, 'large.log');
  createRotatingLog(path, { maxBytes: 10 }).write('longer than ten bytes');
  expect(readFileSync(path, 'utf8')).toContain('longer than ten bytes');
});

test('lines are handed on whole, however the stream was cut', () => {
  const lines: string[] = [];
  const { write, end } = createLineCollector((line) => lines.push(line));
  for (const chunk of ['pass', 'word=a', 'bc\nnext\nla', 'st']) write(chunk);
  expect(lines).toEqual(['password=abc', 'next']);
  end();
  end();
  expect(lines.at(-1)).toBe('last');
  expect(lines).toHaveLength(3);
});
