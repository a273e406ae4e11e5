import { ui } from '../../../shared/ui.ts';

/** What callers decide by; the message is always one of the program's own sentences. */
interface AccountFailure {
  /** The server's reason, or ENETUNREACH when there was no answer. */
  code?: string;
  /** The HTTP status of a refusal. */
  status?: number;
  /** Trying again later may help; never a reason to end a session. */
  transient?: boolean;
  /** The request never left: it has no effect on the server. */
  unsent?: boolean;
  /** The message may stand in the login window. */
  safeForLogin?: boolean;
}

export class AccountError extends Error implements AccountFailure {
  declare code?: string;
  declare status?: number;
  declare transient?: boolean;
  declare unsent?: boolean;
  declare safeForLogin?: boolean;

  constructor(message: string, failure: AccountFailure = {}) {
    super(message);
    Object.assign(this, failure);
  }
}

export const failureOf = (error: unknown): AccountFailure => (error instanceof AccountError ? error : {});

const refusals = new Map([
  ['invalid_credentials', 'Email or password is incorrect.'],
  [
    'email_unverified',
    'Please verify your email before logging in. Open your account on the website to resend the verification email.',
  ],
  ['rate_limited', 'Too many attempts. Please wait ten minutes and try again.'],
  ['desktop_unavailable', 'Desktop login is not enabled yet.'],
  ['account_suspended', 'Your account is suspended. Please contact Ferlane.'],
  ['invalid_session', 'Please log in again.'],
  ['insufficient_credits', ui('You do not have enough Ferlane credits.')],
  ['generation_paused', ui('Metadata generation is temporarily paused.')],
  ['generation_unconfigured', ui('Metadata generation is not configured yet.')],
  ['generation_unavailable', ui('Metadata generation is unavailable. Retry to reconnect to your job.')],
  ['queue_full', ui('The metadata queue is full. Please retry later.')],
  ['account_queue_full', ui('Your pending generation limit has been reached.')],
  ['spending_limit', ui('no credits left')],
  ['no_credits_left', ui('no credits left')],
  ['invalid_generation', ui('The image previews or AI settings are invalid.')],
  ['idempotency_conflict', ui('This generation request conflicts with an existing job.')],
  ['not_found', ui('Generation job not found.')],
  ['bug_report_limit', ui('The daily limit for bug reports has been reached. Please try again tomorrow.')],
  ['bug_report_unavailable', 'The bug report could not be sent. Please try again later.'],
  ['invalid_request', ui('The bug report is invalid. Shorten it and try again.')],
]);

/** The server's refusal in the program's own words; its code stays readable. */
export function refusal(status: number, code: unknown): AccountError {
  const name = typeof code === 'string' ? code : '';
  return new AccountError(refusals.get(name) ?? 'Account service is unavailable. Please retry.', {
    ...(name && { code: name }),
    status,
    transient: isTransient(status),
    safeForLogin: true,
  });
}

export const isTransient = (status: number): boolean => status >= 500 || status === 429;
