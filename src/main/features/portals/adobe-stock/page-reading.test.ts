import { expect, test } from 'vitest';
import { type PageReading, type UploadState, watchUpload } from './page-reading.ts';

const earlier = 2;
const uploading = { placeholders: ['Uploading…'] };
const quiet = {};
const arrived = { tiles: earlier + 1 };
const failed = { alerts: ['Kan niet worden geüpload: te klein'] };

type Moment = [seconds: number, shows: Partial<PageReading> | 'reloaded', state?: UploadState];

test.each<{ name: string; moments: Moment[] }>([
  {
    name: 'a new tile',
    moments: [
      [2, uploading, 'busy'],
      [4, arrived, 'confirmed'],
    ],
  },
  {
    name: 'the late tile of the file before',
    moments: [
      [2, { tiles: earlier - 1, ...uploading }, 'busy'],
      [4, { tiles: earlier, ...uploading }, 'busy'],
    ],
  },
  {
    name: 'silence after work, for six seconds',
    moments: [
      [2, { placeholders: ['Bezig'] }, 'busy'],
      [4, quiet, 'waiting'],
      [9, quiet, 'waiting'],
      [10, quiet, 'confirmed'],
    ],
  },
  {
    name: 'silence without any work',
    moments: [
      [2, quiet, 'waiting'],
      [600, quiet, 'waiting'],
    ],
  },
  {
    name: 'a counter that reaches nothing',
    moments: [
      [2, { placeholders: ['nog 2 bestanden'] }, 'waiting'],
      [4, { placeholders: ['0 uploads'] }, 'confirmed'],
    ],
  },
  {
    name: 'a page that was loaded anew: only a new tile counts, for a minute',
    moments: [
      [2, uploading, 'busy'],
      [3, 'reloaded'],
      [12, quiet, 'waiting'],
      [62, quiet, 'waiting'],
      [64, quiet, 'lost'],
    ],
  },
  { name: 'a failure', moments: [[2, failed, { problem: failed.alerts[0] ?? '' }]] },
  { name: 'the failure of another file beside a new tile', moments: [[2, { ...failed, ...arrived }, 'confirmed']] },
])('$name', ({ moments }) => {
  const watch = watchUpload(earlier);
  for (const [seconds, shows, state] of moments) {
    const now = 1_000_000 + seconds * 1000;
    if (shows === 'reloaded') watch.reloaded(now);
    else expect(watch.read({ tiles: earlier, placeholders: [], alerts: [], ...shows }, now)).toEqual(state);
  }
});
