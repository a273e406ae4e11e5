import type { UploadJob } from '../../../../shared/records/upload.ts';
import { VECTOR_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { errorText, isRecord } from '../../../../shared/values.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { extensionOf } from '../../../platform/file-names.ts';

const PREFERENCE = 'uploads.outcomeReports';
const MOST_REPORTS = 500;
const MOST_TRIES = 50;
const LONGEST_STORED_MS = 7 * 24 * 3_600_000;

type FailureType =
  | 'connection'
  | 'internet'
  | 'credentials'
  | 'rejected'
  | 'transfer'
  | 'eligibility'
  | 'source_changed'
  | 'disk_space'
  | 'duplicate'
  | 'interrupted'
  | 'unknown';

export type UploadOutcome = { outcome: 'completed' } | { outcome: 'failed'; failureCode: string; error: unknown };

type ReportedJob = Pick<UploadJob, 'id' | 'filename' | 'mediaKind' | 'retryCount'>;

/** One upload as the server's statistics see it: no name, path, message or word leaves the computer. */
interface OutcomeReport {
  operationId: string;
  mediaType: 'vector' | 'video' | 'photo' | null;
  outcome: 'completed' | 'failed';
  attempts: number;
  failureType: FailureType | null;
  failureDetail: string | null;
  createdAt: number;
  /** Failed sends so far. */
  tries: number;
}

interface ReporterDependencies {
  getDatabase: GetDatabase;
  /** Rejects with the HTTP status as `status` when the server has answered. */
  send(body: Record<string, unknown>): Promise<unknown>;
  operationIdFor(job: ReportedJob): string;
  isOnline?(): boolean;
  log?(level: 'warn', event: string, details: Record<string, unknown>): void;
}

export interface OutcomeReporter {
  /** Keeps the outcome until the server has it; never fails. */
  enqueue(job: ReportedJob, outcome: UploadOutcome): void;
  flush(): Promise<void>;
  pending(): number;
}

/** Tells Ferlane's server how uploads end. The reports survive restarts, and hours without a connection. */
export function createOutcomeReporter(dependencies: ReporterDependencies): OutcomeReporter {
  const { getDatabase, send, operationIdFor, isOnline = () => true, log = () => {} } = dependencies;
  let running: Promise<void> | null = null;

  const load = (): OutcomeReport[] => {
    const stored = getDatabase()?.getPreference(PREFERENCE);
    return Array.isArray(stored) ? stored.filter(isReport) : [];
  };
  const store = (reports: OutcomeReport[]) => getDatabase()?.savePreference(PREFERENCE, reports);
  const remove = (report: OutcomeReport) => store(load().filter((other) => !isSame(other, report)));

  /** Reports that come meanwhile are sent by the next flush. */
  const sendAll = async () => {
    if (!isOnline()) return;
    for (const report of load()) {
      const isOutdated = Date.now() - report.createdAt > LONGEST_STORED_MS || report.tries >= MOST_TRIES;
      const result = isOutdated ? 'done' : await trySend(report);
      if (result === 'done') remove(report);
      else {
        store(load().map((other) => (isSame(other, report) ? { ...other, tries: other.tries + 1 } : other)));
        return;
      }
    }
  };

  /** A refusal is final; anything else may pass. */
  const trySend = async (report: OutcomeReport): Promise<'done' | 'later'> => {
    try {
      await send(bodyOf(report));
      return 'done';
    } catch (error) {
      const status = statusOf(error);
      return status >= 400 && status < 500 && status !== 429 ? 'done' : 'later';
    }
  };

  const flush = () => {
    running ??= sendAll()
      .catch((error) => log('warn', 'statistics.flush-failed', { message: errorText(error) }))
      .finally(() => {
        running = null;
      });
    return running;
  };

  return {
    flush,
    pending: () => load().length,
    enqueue(job, outcome) {
      try {
        const report = buildReport(job, operationIdFor(job), outcome);
        const reports = load();
        const known = reports.find(({ operationId }) => operationId === report.operationId);
        if (known?.outcome === 'completed' && report.outcome === 'failed') return;
        store([...reports.filter((other) => other !== known), report].slice(-MOST_REPORTS));
        void flush();
      } catch (error) {
        log('warn', 'statistics.enqueue-failed', { message: errorText(error) });
      }
    },
  };
}

export function buildReport(job: ReportedJob, operationId: string, outcome: UploadOutcome): OutcomeReport {
  const failure = outcome.outcome === 'failed' ? outcome : null;
  return {
    operationId,
    mediaType: mediaTypeOf(job),
    outcome: outcome.outcome,
    attempts: Math.min(50, Math.max(1, (job.retryCount || 0) + 1)),
    failureType: failure && failureTypeOf(failure.failureCode, failure.error),
    failureDetail: failure && failureDetailOf(failure.error),
    createdAt: Date.now(),
    tries: 0,
  };
}

/** Every field that the server gets. */
function bodyOf({ operationId, outcome, attempts, failureType, failureDetail }: OutcomeReport) {
  return {
    operation_id: operationId,
    outcome,
    attempts,
    ...(failureType && { failure_type: failureType }),
    ...(failureDetail && { failure_detail: failureDetail }),
  };
}

function mediaTypeOf({ filename, mediaKind }: ReportedJob): OutcomeReport['mediaType'] {
  return VECTOR_EXTENSIONS.has(extensionOf(filename)) ? 'vector' : (mediaKind ?? null);
}

const FAILURE_TYPES: Partial<Record<string, FailureType>> = {
  'agency-connection': 'connection',
  'network-timeout': 'internet',
  credentials: 'credentials',
  eligibility: 'eligibility',
  preflight: 'eligibility',
  filename: 'eligibility',
  'source-changed': 'source_changed',
  'insufficient-disk-space': 'disk_space',
  duplicate: 'duplicate',
  'name-taken': 'duplicate',
  interrupted: 'interrupted',
};

export function failureTypeOf(failureCode: string, error: unknown): FailureType {
  const code = codeOf(error);
  if (['transfer', 'agency-connection'].includes(failureCode) && ['530', '532'].includes(code)) return 'credentials';
  if (failureCode !== 'transfer') return FAILURE_TYPES[failureCode] ?? 'unknown';
  if (code === 'ERR_NOT_CONNECTED') return 'connection';
  return ['450', '451', '452', '550', '551', '552', '553'].includes(code) ? 'rejected' : 'transfer';
}

/** A short code such as "ETIMEDOUT" or "550"; a sentence could hold names. */
export function failureDetailOf(error: unknown): string | null {
  const code = codeOf(error);
  return /^[\w.-]{1,24}$/.test(code) ? code : null;
}

/** FTP replies are numbers. */
const codeOf = (error: unknown): string =>
  error instanceof Error && 'code' in error && ['string', 'number'].includes(typeof error.code)
    ? String(error.code).trim()
    : '';

const statusOf = (error: unknown): number =>
  error instanceof Error && 'status' in error ? Number(error.status) || 0 : 0;

/** A job's newer outcome takes the place of the older one, which may be on its way just then. */
const isSame = (one: OutcomeReport, other: OutcomeReport): boolean =>
  one.operationId === other.operationId && one.createdAt === other.createdAt;

const isReport = (value: unknown): value is OutcomeReport => isRecord(value) && typeof value.operationId === 'string';
