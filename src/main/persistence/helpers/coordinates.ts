const PAIR = /^\s*(-?\d+(?:\.\d+)?)\s*,\s*(-?\d+(?:\.\d+)?)\s*$/;

/** Latitude and longitude of "48.8566, 2.3522"; two nulls for anything else. */
export function coordinates(value: unknown): [latitude: number, longitude: number] | [null, null] {
  const [, latitude, longitude] = PAIR.exec(typeof value === 'string' ? value : '') ?? [];
  return latitude && longitude ? [Number(latitude), Number(longitude)] : [null, null];
}

export function coordinatesText(latitude: number | null, longitude: number | null): string {
  return latitude === null || longitude === null ? '' : `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`;
}
