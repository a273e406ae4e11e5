import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { nearestPlaceName, readPlaces } from './place-table.ts';
import type { PlaceAnswer, PlaceQuestion } from './places.ts';

/** Reads the place list once, then answers questions. A list that cannot be read fails every question. */
const places = Promise.all(
  ['cities1000.txt', 'geodata.csv'].map((name) => readFile(join(workerData.dataFolder, name), 'utf8')),
).then(([placeFile = '', countryFile = '']) => readPlaces(placeFile, countryFile));
places.catch(() => {});

parentPort?.on('message', async ({ id, latitude, longitude }: PlaceQuestion) => {
  let answer: PlaceAnswer;
  try {
    answer = { id, place: nearestPlaceName(await places, latitude, longitude) };
  } catch (error) {
    answer = { id, error: error instanceof Error ? error.message : String(error) };
  }
  parentPort?.postMessage(answer);
});
