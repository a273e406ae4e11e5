export interface Place {
  name: string;
  latitude: number;
  longitude: number;
  /** Empty when the table of countries has no name for its code. */
  country: string;
}

const KM_PER_DEGREE = 111.195;
const EARTH_RADIUS_KM = 6371.0088;
const MAX_DISTANCE_KM = 100;

/** The places of GeoNames' tab-separated list, from south to north, with the names of their countries. */
export function readPlaces(placeFile: string, countryFile: string): Place[] {
  const countries = new Map(lines(countryFile).map(toCountry));
  return lines(placeFile)
    .map((line) => toPlace(line.split('\t'), countries))
    .filter(({ name, latitude, longitude }) => name && Number.isFinite(latitude) && Number.isFinite(longitude))
    .sort((a, b) => a.latitude - b.latitude);
}

/** "place, country" of the nearest place less than 100 km away; empty when there is none. */
export function nearestPlaceName(places: readonly Place[], latitude: number, longitude: number): string {
  const window = MAX_DISTANCE_KM / KM_PER_DEGREE;
  let nearest: Place | null = null;
  let nearestKm = MAX_DISTANCE_KM;
  for (let index = firstFrom(places, latitude - window); index < places.length; index++) {
    const place = places[index];
    if (!place || place.latitude > latitude + window) break;
    const km = distanceKm(latitude, longitude, place);
    if (km < nearestKm) [nearest, nearestKm] = [place, km];
  }
  return nearest ? [nearest.name, nearest.country].filter(Boolean).join(', ') : '';
}

function lines(file: string): string[] {
  return file.trim().split(/\r?\n/);
}

function toCountry(line: string): [code: string, name: string] {
  const [code = '', , , name = ''] = line.split(',');
  return [code, name];
}

function toPlace(fields: string[], countries: ReadonlyMap<string, string>): Place {
  const [, name = '', , , latitude = '', longitude = '', , , countryCode = ''] = fields;
  return {
    name,
    latitude: Number(latitude || Number.NaN),
    longitude: Number(longitude || Number.NaN),
    country: countries.get(countryCode) ?? '',
  };
}

/** The index of the first place at or north of a latitude. */
function firstFrom(places: readonly Place[], latitude: number): number {
  let low = 0;
  let high = places.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((places[middle]?.latitude ?? 0) < latitude) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** By the haversine formula, which needs no special case at the 180th meridian. */
function distanceKm(latitude: number, longitude: number, place: Place): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const h =
    Math.sin(radians(place.latitude - latitude) / 2) ** 2 +
    Math.cos(radians(latitude)) *
      Math.cos(radians(place.latitude)) *
      Math.sin(radians(place.longitude - longitude) / 2) ** 2;
  return 2 * EARTH_RADIUS_KM * Math.atan2(Math.sqrt(h), Math.sqrt(1 - h));
}
