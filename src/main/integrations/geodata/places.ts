import { join } from 'node:path';
import { createWorkerClient } from '../../platform/worker-client.ts';

export interface PlaceQuestion {
  latitude: number;
  longitude: number;
}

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
  const script = join(dataFolder, 'src/main/integrations/geodata/places.worker.js');
  const ask = createWorkerClient<PlaceQuestion, string>(script, { dataFolder });
  return {
    nearestPlace: (latitude, longitude) => ask({ latitude, longitude }),
    reverseGeocode: async (coordinates) => {
      const point = parseCoordinates(coordinates);
      return point ? ask(point) : '';
    },
  };
}

function parseCoordinates(text: string): PlaceQuestion | null {
  const [, latitude, longitude] = /^\s*(-?\d+(?:\.\d+)?)\s*,\s*(-?\d+(?:\.\d+)?)\s*$/.exec(text) ?? [];
  const point = { latitude: Number(latitude), longitude: Number(longitude) };
  return Math.abs(point.latitude) <= 90 && Math.abs(point.longitude) <= 180 ? point : null;
}
