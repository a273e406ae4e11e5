import { join } from 'node:path';
import { Worker } from 'node:worker_threads';

export interface PlaceQuestion {
  id: number;
  latitude: number;
  longitude: number;
}

export type PlaceAnswer = { id: number; place: string } | { id: number; error: string };

export interface Places {
  /** "place, country" of the nearest place less than 100 km away; empty when there is none. */
  nearestPlace(latitude: number, longitude: number): Promise<string>;
  /** The same for a text "latitude, longitude" in decimal degrees; empty for anything else. */
  reverseGeocode(coordinates: string): Promise<string>;
}

/**
 * Looks up places offline, in the list that lies in the program folder. The list is read at the first
 * question and searched on a thread of its own.
 */
export function createPlaces({ dataFolder }: { dataFolder: string }): Places {
  let ask: ReturnType<typeof startWorker> | null = null;
  const nearestPlace: Places['nearestPlace'] = (latitude, longitude) => {
    ask ??= startWorker(dataFolder);
    return ask(latitude, longitude);
  };
  return {
    nearestPlace,
    reverseGeocode: async (coordinates) => {
      const point = parseCoordinates(coordinates);
      return point ? nearestPlace(...point) : '';
    },
  };
}

function parseCoordinates(text: string): [latitude: number, longitude: number] | null {
  const [, latitude, longitude] = /^\s*(-?\d+(?:\.\d+)?)\s*,\s*(-?\d+(?:\.\d+)?)\s*$/.exec(text) ?? [];
  const point: [number, number] = [Number(latitude), Number(longitude)];
  return Math.abs(point[0]) <= 90 && Math.abs(point[1]) <= 180 ? point : null;
}

function startWorker(dataFolder: string): Places['nearestPlace'] {
  const waiting = new Map<number, { resolve(place: string): void; reject(error: Error): void }>();
  let failure: Error | null = null;
  let lastId = 0;
  const worker = new Worker(join(dataFolder, 'src/main/integrations/geodata/places.worker.js'), {
    workerData: { dataFolder },
  });
  worker.on('message', (answer: PlaceAnswer) => {
    const question = waiting.get(answer.id);
    waiting.delete(answer.id);
    if ('error' in answer) question?.reject(new Error(answer.error));
    else question?.resolve(answer.place);
  });
  worker.on('error', (error) => {
    failure = error;
    for (const { reject } of waiting.values()) reject(error);
    waiting.clear();
  });
  // Only now: a listener for messages keeps the process running again.
  worker.unref();
  return (latitude, longitude) =>
    new Promise((resolve, reject) => {
      if (failure) return reject(failure);
      const id = ++lastId;
      waiting.set(id, { resolve, reject });
      worker.postMessage({ id, latitude, longitude } satisfies PlaceQuestion);
    });
}
