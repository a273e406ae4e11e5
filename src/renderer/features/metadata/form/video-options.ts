/** What the editor offers for a video, in this order. */
export const SHOT_SPEEDS: readonly string[] = ['Real Time', 'Slow Motion', 'Time Lapse'];

export const MOVEMENTS: readonly string[] = [
  'Aerial',
  'Arc',
  'Crab',
  'Crane',
  'Dolly',
  'Drone',
  'Dutch Angle',
  'Fish Eye',
  'Follow',
  'Hand Held',
  'Lockdown',
  'Low Angle View',
  'Pan',
  'Pedestal',
  'Rack Focus',
  'Soft Focus',
  'Steadicam',
  'Tilt Down',
  'Tilt Up',
  'Top Down',
  'Tracking Left',
  'Tracking Right',
  'Zoom In',
  'Zoom Out',
];

/** Older records hold a list of movements: the first one counts. */
export function movementOf(stored: unknown): string {
  const movement: unknown = Array.isArray(stored) ? stored[0] : stored;
  return typeof movement === 'string' ? movement : '';
}
