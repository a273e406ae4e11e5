/*
 * Checks the place lookup at two levels. A small hand-made list goes straight through `readPlaces`
 * and `nearestPlaceName`, which covers unusable lines, the distance limit and the 180th meridian.
 * The worker is then bundled into a temporary program folder and questioned through
 * `createPlaces`, first without the list and then with it, so the order of steps in that last test
 * matters.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { nearestPlaceName, readPlaces } from './place-table.ts';
import { createPlaces } from './places.ts';

const line = (name: string, latitude: number | string, longitude: number, country: string) =>
  ['1', name, 'ascii', 'other,names', latitude, longitude, 'P', 'PPL', country].join('\t');

/**
 * The country code XX has no line in `countryFile`, so Nowhere is expected without a comma and
 * country. The two list files differ in their line endings, and both must split properly.
 */
const placeFile = [
  line('Zürich', 47.36667, 8.55, 'CH'),
  line('Suva', -18.14161, 178.44149, 'FJ'),
  line('Matei', -16.69, -179.87, 'FJ'),
  line('Nowhere', 0, 0, 'XX'),
  line('', 1, 0, 'CH'),
  line('No latitude', '', 0, 'CH'),
].join('\r\n');
const countryFile = 'CH,47,8,Switzerland\nFJ,,,Fiji\n';
const places = readPlaces(placeFile, countryFile);

test('unusable lines are left out, the others lie from south to north', () => {
  expect(places.map(({ name }) => name)).toEqual(['Suva', 'Matei', 'Nowhere', 'Zürich']);
});

/**
 * Nowhere lies at 0, 0, so a latitude of 99.9 times this value is a point 99.9 km due north of it.
 */
const degreesPerKm = 1 / 111.195;

test.each([
  ['beside a place', 47.3769, 8.5417, 'Zürich, Switzerland'],
  ['99.9 km from one', 99.9 * degreesPerKm, 0, 'Nowhere'],
  ['100.1 km from one', 100.1 * degreesPerKm, 0, ''],
  ['across the 180th meridian', -16.69, 179.9, 'Matei, Fiji'],
])('a point %s', (_, latitude, longitude, expected) => {
  expect(nearestPlaceName(places, latitude, longitude)).toBe(expected);
});

const program = mkdtempSync(join(tmpdir(), 'ferlane-places-'));
afterAll(() => rmSync(program, { recursive: true, force: true }));
beforeAll(async () => {
  // With `outbase` at the project root the bundle keeps its path under `src/main`, where
  // `createPlaces` looks for it.
  const entryPoints = ['src/main/integrations/geodata/places.worker.ts'];
  await build({ entryPoints, outdir: program, outbase: '.', bundle: true, platform: 'node', format: 'esm' });
  // Node takes a `.js` file for an ES module only if the nearest package.json says so.
  writeFileSync(join(program, 'package.json'), '{"type": "module"}');
});

test('texts are looked up on another thread; without the list every question fails', async () => {
  writeFileSync(join(program, 'geodata.csv'), countryFile);
  const missing = createPlaces({ dataFolder: program });
  const questions = [missing.reverseGeocode('1, 2'), missing.reverseGeocode('3, 4')];
  await Promise.all(questions.map((question) => expect(question).rejects.toThrow('cities1000.txt')));

  // A second client is needed from here on: a worker script reads its list once and keeps the
  // outcome, even a failure.
  writeFileSync(join(program, 'cities1000.txt'), placeFile);
  const { reverseGeocode } = createPlaces({ dataFolder: program });
  const texts = ['47.376900, 8.541700', ' 47.4,8.5 ', '+47.4, 8.5', '91, 8', '47.4, 181', '47° 22′, 8° 32′', ''];
  const found = 'Zürich, Switzerland';
  expect(await Promise.all(texts.map(reverseGeocode))).toEqual([found, found, '', '', '', '', '']);
});
