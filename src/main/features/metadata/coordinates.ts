/** "latitude, longitude" with six decimals each; empty when one is missing or impossible. */
export function coordinatesText(latitude: number | null, longitude: number | null): string {
  if (latitude === null || longitude === null) return '';
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180)) return '';
  return `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`;
}
