import { createHash, randomUUID } from 'node:crypto';
import { isRecord } from '../../src/shared/values.ts';
import { availableUnits } from './accounts.ts';
import { type Answer, json, refusal } from './behaviour.ts';
import { type GeneratedTexts, generateTexts } from './generated-texts.ts';
import type { NearestKeywords } from './nearest-keywords.ts';

export interface GenerationOptions {
  /** How many jobs an account may have open at once. */
  maxPending?: number;
  perUserPerMinute?: number;
  /** How long a job waits, and then takes. */
  queuedMs?: number;
  processingMs?: number;
  /** What the account has spent before; below zero it has more to spend. */
  spentUnits?: number;
}

interface Submission {
  operation_id: string;
  settings: Record<string, unknown>;
  context: Record<string, unknown>;
  images: string[];
}

interface Job {
  id: string;
  operation: string;
  body: string;
  submittedAt: number;
  units: number;
  /** The beginning of the file's name, which chooses how the job ends. */
  fate: string;
  texts: GeneratedTexts;
}

interface Generation {
  spentUnits(): number;
  /** Every job that was ever taken, in order. */
  seen: SeenJob[];
  /** Jobs that are on their way, or wait to be fetched, are gone; what they cost stays spent. */
  forgetJobs(): void;
  routes: Record<string, (body: Record<string, unknown>) => Answer>;
}

/** One job as a test sees it. */
export type SeenJob = Pick<Job, 'id' | 'operation' | 'units' | 'texts'> & {
  name: string;
  /** Tells which pictures the job was about. */
  pictures: string;
  isAcknowledged: boolean;
};

export const pricing = Object.freeze({
  units_per_credit: 1000,
  image_units: 1000,
  getty_units: 500,
  video_units: { 3: 1500, 6: 2500, 9: 3500, 12: 4500, 16: 6000 },
});

/** "fail-harbour.jpg" fails with this reason, and so on. */
const failures: Record<string, string> = {
  fail: 'provider_error',
  title: 'metadata_invalid_title',
  broke: 'no_credits_left',
};

/**
 * Generates metadata for one account. Jobs advance by the clock alone; what they cost is reserved when they are
 * taken, and given back when they fail. Names that begin with "lost-" are forgotten at once, the results of
 * "expired-" have gone when the job is finished.
 */
export function createGeneration(findNearest: NearestKeywords, options: GenerationOptions = {}): Generation {
  const { maxPending = 10, perUserPerMinute = 20, queuedMs = 2000, processingMs = 3000 } = options;
  const jobs = new Map<string, Job>();
  const operations = new Map<string, Job>();
  const seen: SeenJob[] = [];
  let submissions: number[] = [];

  const stateOf = ({ submittedAt, fate }: Job): string => {
    const age = Date.now() - submittedAt;
    if (age < queuedMs) return 'queued';
    if (age < queuedMs + processingMs) return 'processing';
    return failures[fate] ? 'failed' : 'completed';
  };
  const isOpen = (job: Job) => ['queued', 'processing'].includes(stateOf(job));
  /** What is reserved for a job goes back when it has failed. */
  const spentUnits = () =>
    [...operations.values()].reduce(
      (sum, job) => sum + (stateOf(job) === 'failed' ? 0 : job.units),
      options.spentUnits ?? 0,
    );

  function submit(body: Record<string, unknown>): Answer {
    if (!isSubmission(body)) return refusal(400, 'invalid_generation');
    const known = operations.get(body.operation_id);
    const digest = sha256(body);
    if (known) return known.body === digest ? json(200, rowOf(known)) : refusal(409, 'idempotency_conflict');

    const texts = generateTexts(body, findNearest);
    // The first texts take their time: the job begins when they are there.
    const now = Date.now();
    submissions = submissions.filter((time) => now - time < 60_000);
    if (submissions.length >= perUserPerMinute) return refusal(429, 'rate_limited');
    if ([...jobs.values()].filter(isOpen).length >= maxPending) return refusal(429, 'account_queue_full');
    const units = priceOf(body);
    if (spentUnits() + units > availableUnits) return refusal(403, 'insufficient_credits');
    submissions.push(now);
    const name = String(body.context.name);
    const job: Job = {
      id: randomUUID(),
      operation: body.operation_id,
      body: digest,
      submittedAt: now,
      units,
      fate: name.split('-')[0] ?? '',
      texts,
    };
    operations.set(job.operation, job);
    if (job.fate !== 'lost') jobs.set(job.id, job);
    const { id, operation } = job;
    seen.push({ id, operation, units, texts, name, pictures: sha256(body.images), isAcknowledged: false });
    return json(200, rowOf(job));
  }

  function rowOf(job: Job) {
    const state = stateOf(job);
    const row = { id: job.id, state };
    if (state === 'failed') return { ...row, last_error: failures[job.fate] };
    if (state !== 'completed' || job.fate === 'expired') return row;
    const inputTokens = 1200;
    const outputTokens = 40 + JSON.stringify(job.texts).length;
    return {
      ...row,
      metadata: job.texts,
      model: 'stand-in',
      credits: job.units / pricing.units_per_credit,
      usage: { inputTokens, cachedInputTokens: 0, outputTokens, totalTokens: inputTokens + outputTokens },
    };
  }

  return {
    spentUnits,
    seen,
    forgetJobs: () => jobs.clear(),
    routes: {
      'ai/limits': () =>
        json(200, { max_pending: maxPending, per_user_per_minute: perUserPerMinute, paused: false, pricing }),
      'ai/submit': submit,
      'ai/batch': ({ job_ids: ids }) => {
        if (!Array.isArray(ids) || ids.length > 50) return refusal(400, 'invalid_request');
        const rows = ids.flatMap((id) => jobs.get(id) ?? []).map(rowOf);
        return json(200, { jobs: rows, missing_ids: ids.filter((id) => !jobs.has(id)) });
      },
      'ai/ack': ({ job_id: id }) => {
        const job = jobs.get(String(id));
        if (!job) return refusal(404, 'not_found');
        jobs.delete(job.id);
        for (const one of seen) if (one.id === job.id) one.isAcknowledged = true;
        return json(200, {});
      },
      'ai/timings': () => json(200, {}),
      'ai/batch-timings': () => json(200, {}),
      'ai/heartbeat': () => json(200, {}),
    },
  };
}

const sha256 = (value: unknown): string => createHash('sha256').update(JSON.stringify(value)).digest('hex');

function isSubmission(body: Record<string, unknown>): body is Record<string, unknown> & Submission {
  const { operation_id: id, settings, context, images } = body;
  const isPicture = (image: unknown) => typeof image === 'string' && image.startsWith('data:image/jpeg;base64,');
  const isNamed = typeof id === 'string' && /^[\w.:-]{1,128}$/.test(id);
  if (!isNamed || !isRecord(settings) || !isRecord(context) || !Array.isArray(images)) return false;
  return images.every(isPicture) && (images.length > 0 || settings.generationMode === 'getty');
}

/** A request without pictures is about Getty keywords alone. */
function priceOf({ settings, context, images }: Submission): number {
  const getty = settings.generateGetty === true ? pricing.getty_units : 0;
  if (images.length === 0) return getty;
  const byStills: Record<string, number> = pricing.video_units;
  return getty + (context.isVideo ? (byStills[images.length] ?? byStills[6] ?? 0) : pricing.image_units);
}
