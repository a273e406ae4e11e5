import { join } from 'node:path';
import { type Coordinates, readCoordinates } from '../../../shared/records/coordinates.ts';
import { createWorkerClient } from '../../platform/worker-client.ts';

export interface Places {
  /** "place, country" of the nearest place less than 100 km away; empty when there is none. */
  reverseGeocode(coordinates: string): Promise<string>;
}

/**
 * Looks up places offline, in the list that lies in the program folder. The list is read at the first
 * question and searched on a thread of its own.
 */
export function createPlaces({ dataFolder }: { dataFolder: string }): Places {
  const script = join(dataFolder, 'src/main/integrations/geodata/places.worker.js');
  const ask = createWorkerClient<Coordinates, string>(script, { dataFolder });
  return {
    reverseGeocode: async (coordinates) => {
      const point = readCoordinates(coordinates);
      return point ? ask(point) : '';
    },
  };
}
