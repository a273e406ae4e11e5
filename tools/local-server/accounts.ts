import { createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { type Answer, json, refusal } from './behaviour.ts';

export const demoAccount = Object.freeze({ email: 'demo@ferlane.example', password: 'ferlane-demo' });

const THIRTY_DAYS = 30 * 24 * 3600;

/** Any address with one of these names is refused in this way, whatever its domain and password. */
const refusedNames: Record<string, [status: number, code: string]> = {
  suspended: [403, 'account_suspended'],
  unverified: [403, 'email_unverified'],
  limited: [429, 'rate_limited'],
  disabled: [503, 'desktop_unavailable'],
};

interface Accounts {
  login(body: Record<string, unknown>): Answer;
  logout(token: string): Answer;
  session(token: string): Answer;
  isOpen(token: string): boolean;
  /** Ends every session. */
  expireAll(): void;
}

/** In units, of which a credit has a thousand. */
const monthlyUnits = 62_500;
const packageUnits = 200_000;
export const availableUnits = monthlyUnits + packageUnits;

/**
 * One account with its sessions, and what it has not spent yet. Sessions are kept in the file, so that a restart
 * of the program stays signed in.
 */
export function createAccounts(spentUnits: () => number, sessionsFile?: string): Accounts {
  const sessions = new Set<string>(sessionsFile && existsSync(sessionsFile) ? readSessions(sessionsFile) : []);
  const save = () => {
    if (!sessionsFile) return;
    mkdirSync(dirname(sessionsFile), { recursive: true });
    writeFileSync(sessionsFile, JSON.stringify([...sessions]), { mode: 0o600 });
  };
  const isOpen = (token: string) => sessions.has(digest(token));

  return {
    isOpen,
    login: ({ email, password }) => {
      const refused = refusedNames[String(email).split('@')[0] ?? ''];
      if (refused) return refusal(...refused);
      if (email !== demoAccount.email || password !== demoAccount.password) return refusal(401, 'invalid_credentials');
      const token = randomBytes(32).toString('hex');
      sessions.add(digest(token));
      save();
      return json(200, { session_token: token, account: account(spentUnits()) });
    },
    logout: (token) => {
      sessions.delete(digest(token));
      save();
      return json(200, {});
    },
    session: (token) => (isOpen(token) ? json(200, account(spentUnits())) : refusal(401, 'invalid_session')),
    expireAll: () => {
      sessions.clear();
      save();
    },
  };
}

/** The month's credits are spent first: they expire. */
function account(spentUnits: number) {
  const monthly = Math.max(0, monthlyUnits - spentUnits);
  const others = packageUnits - Math.max(0, spentUnits - monthlyUnits);
  const expires = Math.floor(Date.now() / 1000) + THIRTY_DAYS;
  const monthlyExpiry = new Date(expires * 1000).toISOString().slice(0, 19).replace('T', ' ');
  return {
    account_id: 'demo',
    email: demoAccount.email,
    expires_at: expires,
    credits: {
      account_id: 'demo',
      units_per_credit: 1000,
      wallet: { available_units: monthly + others },
      monthly: {
        available_units: monthly,
        used_units: 100_000 - monthly,
        total_units: 100_000,
        expires_at: monthlyExpiry,
      },
      package: { available_units: others, expires_at: null },
    },
  };
}

const digest = (token: string) => createHash('sha256').update(token).digest('hex');

function readSessions(file: string): string[] {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return [];
  }
}
