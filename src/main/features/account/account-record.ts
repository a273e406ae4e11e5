/*
 * Checks an account from the server before the rest of the program may use it as an AccountRecord.
 * One failed condition rejects the whole account with the same error.
 */
import type { AccountRecord } from '../../../shared/records/account.ts';
import { isRecord } from '../../../shared/values.ts';
import { AccountError } from './account-error.ts';

/** Gives the server's account back when everything the program relies on is in order, else fails. */
export function validateAccount(value: unknown, nowMs = Date.now()): AccountRecord {
  if (!isAccount(value, nowMs)) throw new AccountError('Account details could not be verified. Please retry.');
  return value;
}

/**
 * The expiry is in seconds, the clock in milliseconds: 1,000 is valid at 999,999 ms and expired at
 * 1,000,000 ms.
 */
export const isUnexpired = ({ expires_at }: AccountRecord, nowMs: number): boolean => expires_at * 1000 > nowMs;

function isAccount(value: unknown, nowMs: number): value is AccountRecord {
  if (!isRecord(value) || !isRecord(value.credits)) return false;
  const { account_id, email, expires_at, credits } = value;
  const pools = [credits.wallet, credits.monthly, credits.package];
  // The expiry must be known to be a finite number before it is compared with the clock.
  return (
    Boolean(account_id) &&
    typeof email === 'string' &&
    Number.isFinite(expires_at) &&
    isUnexpired(value as AccountRecord, nowMs) &&
    credits.account_id === account_id &&
    credits.units_per_credit === 1000 &&
    pools.every((pool) => isRecord(pool) && Number.isSafeInteger(pool.available_units))
  );
}
