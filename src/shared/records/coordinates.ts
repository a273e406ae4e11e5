export interface Coordinates {
  latitude: number;
  longitude: number;
}

const PAIR = /^\s*(-?\d+(?:\.\d+)?)\s*,\s*(-?\d+(?:\.\d+)?)\s*$/;

/** "latitude, longitude" with six decimals each, as records hold it; empty when one is missing or impossible. */
export function coordinatesText(latitude: number | null, longitude: number | null): string {
  if (latitude === null || longitude === null || !isOnEarth({ latitude, longitude })) return '';
  return `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`;
}

/** Reads such a text, with any number of decimals; null for anything else. */
export function readCoordinates(text: unknown): Coordinates | null {
  const [, latitude, longitude] = PAIR.exec(typeof text === 'string' ? text : '') ?? [];
  const point = { latitude: Number(latitude), longitude: Number(longitude) };
  return isOnEarth(point) ? point : null;
}

const isOnEarth = ({ latitude, longitude }: Coordinates) => Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
