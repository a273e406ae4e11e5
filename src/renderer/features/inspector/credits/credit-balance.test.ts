import { expect, it } from 'vitest';
import type { AccountStatus } from '../../../../shared/records/account.ts';
import { creditBalance, creditText } from './credit-balance.ts';

const status = (wallet: unknown, monthly: unknown, packages: unknown, authenticated = true) => {
  const units = (available_units: unknown) => ({ available_units });
  const credits = { wallet: units(wallet), monthly: units(monthly), package: units(packages) };
  return { authenticated, account: { credits } } as unknown as AccountStatus;
};

it.each([
  [
    'bought, monthly and other credits',
    status(5500, 2000, 3000),
    { total: 5500, plan: 2000, package: 3000, other: 500 },
  ],
  ['no other credits', status(5000, 2000, 3000), { total: 5000, plan: 2000, package: 3000, other: 0 }],
  ['less than its parts', status(4000, 2000, 3000), null],
  ['a fraction of a unit', status(5000.5, 0, 0), null],
  ['a missing balance', status(5000, undefined, 0), null],
  ['nobody signed in', status(5000, 0, 0, false), null],
  ['no answer', null, null],
])('%s', (_, account, expected) => expect(creditBalance(account)).toEqual(expected));

it.each([
  [1234, 'en', '1.234'],
  [5500, 'de', '5,5'],
  [0, 'en', '0'],
  [undefined, 'en', '—'],
])('%s units in "%s" are %s', (units, language, expected) => expect(creditText(units, language)).toBe(expected));
