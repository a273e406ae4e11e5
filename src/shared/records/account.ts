/** The server's account object, kept as received. */
export interface AccountRecord {
  account_id: string | number;
  email: string;
  /** Unix time in seconds. */
  expires_at: number;
  credits: AccountCredits;
  [field: string]: unknown;
}

/**
 * Balances are counted in units; 1000 units make one credit. A pool expires at a date and time written as a text,
 * in UTC unless it names its zone.
 */
interface AccountCredits {
  account_id: string | number;
  units_per_credit: 1000;
  wallet: { available_units: number };
  monthly: { available_units: number; used_units: number; total_units: number; expires_at: string | null };
  package: { available_units: number; expires_at: string | null };
  [field: string]: unknown;
}

/** What the account service answers. */
export interface AccountState {
  authenticated: boolean;
  account: AccountRecord | null;
  message: string;
  busy: boolean;
  offline: boolean;
}

export type LoginStage = 'session' | 'dictionaries' | 'dictionaries-failed';

export interface PreparationProgress {
  label: string;
  percent: number;
}

/** What the pages see. Direct answers to sign-in, refresh and sign-out carry no stage. */
export interface AccountStatus extends AccountState {
  language: string;
  loading?: boolean;
  stage?: LoginStage;
  detail?: PreparationProgress | { error: string } | null;
}
