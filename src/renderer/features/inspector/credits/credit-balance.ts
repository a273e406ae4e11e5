import type { AccountStatus } from '../../../../shared/records/account.ts';

const UNITS_PER_CREDIT = 1000;

/** In units. */
interface CreditBalance {
  total: number;
  plan: number;
  package: number;
  other: number;
}

/** The balances of a signed-in account; null when one is missing or they contradict each other. */
export function creditBalance(status: AccountStatus | null): CreditBalance | null {
  const credits = status?.authenticated ? status.account?.credits : undefined;
  const total = credits?.wallet?.available_units;
  const plan = credits?.monthly?.available_units;
  const packages = credits?.package?.available_units;
  if (!isBalance(total) || !isBalance(plan) || !isBalance(packages) || total < plan + packages) return null;
  return { total, plan, package: packages, other: total - plan - packages };
}

/** As credits, in the page's language; a dash when unknown. */
export function creditText(units: number | undefined, language: string): string {
  if (units === undefined) return '—';
  return new Intl.NumberFormat(language, { maximumFractionDigits: 3 }).format(units / UNITS_PER_CREDIT);
}

const isBalance = (units: unknown): units is number => Number.isSafeInteger(units) && Number(units) >= 0;
