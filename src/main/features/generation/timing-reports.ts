/*
 * Checks timing reports that come from outside and appends them as JSON lines to a file of limited
 * size. Cleaning and writing are separate steps: the writer checks nothing itself, so a report has
 * to pass through cleanTiming first.
 */
import { appendFile, mkdir, rename, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { GenerationTimingReport } from '../../../shared/records/generation.ts';
import { errorCode, isRecord } from '../../../shared/values.ts';
import { createChain } from '../../platform/chain.ts';

const MOST_FILE_BYTES = 2 * 1024 * 1024;
const SEVEN_DAYS_MS = 604_800_000;
const OUTCOMES: unknown[] = ['completed', 'failed', 'local_save_failed'];
const DURATIONS = [
  'admission_wait_ms',
  'preparation_ms',
  'upload_submit_ms',
  'poll_wait_ms',
  'result_requests_ms',
  'history_save_ms',
  'metadata_save_ms',
  'main_total_ms',
  'end_to_end_ms',
] as const;

/** The report with nothing but its known members, in their order; a wrong one is refused whole. */
export function cleanTiming(jobId: unknown, report: unknown): GenerationTimingReport {
  // Any 36 hex digits and hyphens will do, wherever the hyphens stand.
  const isJob = typeof jobId === 'string' && /^[0-9a-f-]{36}$/i.test(jobId);
  if (!isJob || !isRecord(report) || !OUTCOMES.includes(report.outcome)) throw new Error('Invalid AI timing report.');
  const cleaned = { outcome: report.outcome, resumed: report.resumed === true } as GenerationTimingReport;
  for (const name of DURATIONS) {
    const duration = report[name];
    if (duration === undefined || duration === null) continue;
    // Written as a negated range so that NaN, for which both comparisons are false, is refused
    // too.
    if (typeof duration !== 'number' || !(duration >= 0 && duration <= SEVEN_DAYS_MS)) {
      throw new Error('Invalid AI timing duration.');
    }
    cleaned[name] = duration;
  }
  return cleaned;
}

/** Keeps one line for each report; a file that has grown too long is moved aside first. */
export function createTimingFile(path: string): (jobId: string, report: GenerationTimingReport) => Promise<void> {
  // Size check, move and append are one piece of work in the chain, so two reports cannot both
  // decide to move the file.
  const inTurn = createChain();
  return (jobId, report) =>
    inTurn(async () => {
      await mkdir(dirname(path), { recursive: true });
      // An earlier ".1" is replaced, so one older file is kept at most.
      if ((await sizeOf(path)) > MOST_FILE_BYTES) await rename(path, `${path}.1`);
      const line = { job_id: jobId, recorded_at: new Date().toISOString(), ...report };
      // The mode counts only when this call creates the file.
      await appendFile(path, `${JSON.stringify(line)}\n`, { mode: 0o600 });
    });
}

async function sizeOf(path: string): Promise<number> {
  try {
    return (await stat(path)).size;
  } catch (error) {
    // Before the first report, and right after a move, there is no file.
    if (errorCode(error) === 'ENOENT') return 0;
    throw error;
  }
}
