import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { workerData } from 'node:worker_threads';
import type { Coordinates } from '../../../shared/records/coordinates.ts';
import { answerQuestions } from '../../platform/worker-script.ts';
import { nearestPlaceName, readPlaces } from './place-table.ts';

/** Reads the place list once, then answers questions. A list that cannot be read fails every question. */
const places = Promise.all(
  ['cities1000.txt', 'geodata.csv'].map((name) => readFile(join(workerData.dataFolder, name), 'utf8')),
).then(([placeFile = '', countryFile = '']) => readPlaces(placeFile, countryFile));
places.catch(() => {});

answerQuestions<Coordinates, string>(async ({ latitude, longitude }) =>
  nearestPlaceName(await places, latitude, longitude),
);
