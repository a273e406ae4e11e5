/*
 * Turns successive byte counts into a speed and a remaining time for display. Each transfer keeps
 * its last count and the samples of the past three seconds; `rateOf` updates them and derives both
 * texts from the oldest and newest sample. Callers drop ended transfers with `keepOnly`, or their
 * records would stay.
 */
import { ui } from '../../../shared/ui.ts';

interface Sample {
  bytes: number;
  at: number;
}

const TRANSFER_RATE_WINDOW_MS = 3000;
const BYTES_PER_MB = 1_000_000;

export interface TransferRate {
  speed: string;
  timeLeft: string;
}

/** Measures transfers by the byte counts that the page gets to see; they move in steps of a megabyte. */
export function createTransferRates() {
  const records = new Map<number, { bytes: number; samples: Sample[] }>();
  return {
    /** Forgets the transfers that have ended. */
    keepOnly(ids: readonly number[]): void {
      for (const id of records.keys()) if (!ids.includes(id)) records.delete(id);
    },
    rateOf(id: number, sent: number, total: number, now = Date.now()): TransferRate {
      const record = records.get(id);
      // Fewer bytes than before: the transfer has started over.
      const samples = record && sent >= record.bytes ? [...record.samples] : [];
      // A repeated count adds no sample. During a stall the old samples age out, and the text
      // returns to measuring.
      if (record?.bytes !== sent) samples.push({ bytes: sent, at: now });
      const recent = samples.filter(({ at }) => at >= now - TRANSFER_RATE_WINDOW_MS);
      records.set(id, { bytes: sent, samples: recent });
      return describe(recent, total - sent);
    },
  };
}

/**
 * Needs two samples at different times: from 2 MB to 5 MB in 2 seconds gives 1.5 MB/s, and 6 MB
 * left then take about 4 seconds.
 */
function describe(samples: readonly Sample[], bytesLeft: number): TransferRate {
  const [first, last] = [samples[0], samples.at(-1)];
  const seconds = first && last ? (last.at - first.at) / 1000 : 0;
  const speed = first && last && seconds > 0 ? (last.bytes - first.bytes) / seconds : 0;
  if (speed <= 0) return { speed: ui('Measuring speed'), timeLeft: ui('Estimating time') };
  const megabytes = speed / BYTES_PER_MB;
  return { speed: `${megabytes.toFixed(megabytes < 1 ? 2 : 1)} MB/s`, timeLeft: formatEta(bytesLeft / speed) };
}

/**
 * Rounds up: 3700 seconds are 1 hour and 100 seconds, shown as 1 hr 2 min.
 */
export function formatEta(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds < 0) return ui('Estimating time');
  if (seconds < 60) return ui`~${Math.max(1, Math.ceil(seconds))} sec left`;
  if (seconds < 3600) return ui`~${Math.ceil(seconds / 60)} min left`;
  const hours = Math.floor(seconds / 3600);
  return ui`~${hours} hr ${Math.ceil((seconds - hours * 3600) / 60)} min left`;
}
