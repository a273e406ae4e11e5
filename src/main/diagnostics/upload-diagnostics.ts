import type { UploadDiagnosticEvent, UploadFailureDiagnostic } from '../../shared/records/upload.ts';
import { errorText } from '../../shared/values.ts';
import { anonymiseDetails } from './anonymise.ts';
import { redactDetails } from './redaction.ts';

export type UploadLog = (level: 'info' | 'warn' | 'error', event: string, details?: Record<string, unknown>) => void;

interface UploadDiagnostics {
  /** Writes one upload event to the console and keeps it, anonymised, with its attempt. */
  uploadLog: UploadLog;
  /** The kept failed attempts, newest first. */
  getRecentFailedUploadDiagnostics(): UploadFailureDiagnostic[];
  /** From now on no kept attempt tells any of these texts, whoever repeats them. */
  hideLogin(texts: readonly (string | undefined)[]): void;
  /** Closes a job's open attempt without keeping it. */
  discardUploadDiagnostic(jobId: number): void;
}

interface Dependencies {
  logger?: Pick<Console, 'info' | 'warn' | 'error'>;
  /** Null while no library is open. */
  getStore(): { record(failure: UploadFailureDiagnostic): void; list(): UploadFailureDiagnostic[] } | null;
}

interface Attempt {
  attempt: number;
  agency: string;
  filename: string;
  startedAt: string;
  events: UploadDiagnosticEvent[];
}

const MAX_EVENTS = 160;
const MAX_RECENT = 3;
const closingEvents = new Set(['job.failed', 'job.completed', 'job.deferred-paused', 'job.deferred-network']);

export function createUploadDiagnostics({ logger = console, getStore }: Dependencies): UploadDiagnostics {
  const open = new Map<number, Attempt>();
  const logins = new Set<string>();
  let started = 0;
  let recent: UploadFailureDiagnostic[] = [];

  const keepFailure = ({ attempt, agency, startedAt, events }: Attempt) => {
    const failure = { attempt, agency, startedAt, failedAt: now(), events };
    recent = [failure, ...recent].slice(0, MAX_RECENT);
    try {
      getStore()?.record(failure);
    } catch (error) {
      logger.warn('Could not persist upload failure diagnostics:', errorText(error));
    }
  };

  const capture = (level: string, event: string, details: Record<string, unknown>) => {
    const jobId = Number(details.jobId);
    if (!Number.isInteger(jobId) || jobId <= 0) return;
    if (event === 'job.started') open.set(jobId, newAttempt(++started, details));
    const attempt = open.get(jobId);
    if (!attempt) return;
    const { filename } = attempt;
    attempt.events.push({ at: now(), level, event, details: anonymiseDetails(details, { filename, logins }) });
    if (attempt.events.length > MAX_EVENTS) attempt.events.splice(1, attempt.events.length - MAX_EVENTS);
    if (event === 'job.failed') keepFailure(attempt);
    if (closingEvents.has(event)) open.delete(jobId);
  };

  return {
    uploadLog: (level, event, details = {}) => {
      const redacted = redactDetails(details);
      capture(level, event, redacted);
      logger[level](`[Ferlane upload] ${now()} ${event}`, redacted);
    },
    getRecentFailedUploadDiagnostics: () => {
      try {
        return getStore()?.list() ?? recent;
      } catch {
        return recent;
      }
    },
    hideLogin: (texts) => {
      for (const text of texts) if (text) logins.add(text);
    },
    discardUploadDiagnostic: (jobId) => {
      open.delete(jobId);
    },
  };
}

function newAttempt(attempt: number, { agency, filename }: Record<string, unknown>): Attempt {
  return { attempt, agency: String(agency ?? ''), filename: String(filename ?? ''), startedAt: now(), events: [] };
}

const now = () => new Date().toISOString();
