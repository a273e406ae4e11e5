import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

/** What features ask of the others in vain. One that is still to come belongs here; the finished program has none. */
const MISSING: string[] = [];

test('whatever a feature asks of the others, one of them publishes', () => {
  const folder = 'src/renderer';
  const sources = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.ts') && !/\.(test|fixture)\.ts$/.test(name))
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('\n');
  const named = (pattern: RegExp) =>
    [...sources.matchAll(pattern)].flatMap(([, names = '']) => names.match(/\w+/g) ?? []);
  const published = new Set(named(/\bextensions\.(\w+) = /g));
  const asked = new Set([...named(/\bextensions\??\.(\w+)\b(?! = )/g), ...named(/\{([\w\s,]+)\} = extensions\b/g)]);
  expect(published.size).toBeGreaterThan(20);
  expect([...asked].filter((name) => !published.has(name))).toEqual(MISSING);
});
