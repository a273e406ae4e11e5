import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { GenerationRequest, GetAccountId } from './types.ts';

const HOUR_MS = 3_600_000;

interface Dependencies {
  request: GenerationRequest;
  getAccountId: GetAccountId;
}

/** The prices of the signed-in account as the server sends them, asked for once an hour. */
export function createGenerationPrices({ request, getAccountId }: Dependencies): () => Promise<unknown> {
  let known: { accountId: string; prices: unknown; fetchedAt: number } | null = null;
  let underWay: { accountId: string; prices: Promise<unknown> } | null = null;

  async function fetchPrices(accountId: string): Promise<unknown> {
    const answer = await request('limits', {});
    if (getAccountId() !== accountId) throw new Error(ui('Account changed while loading generation prices.'));
    const prices = isRecord(answer) ? answer.pricing : null;
    if (!prices) throw new Error(ui('Generation pricing is unavailable.'));
    known = { accountId, prices, fetchedAt: Date.now() };
    return prices;
  }

  return async () => {
    const accountId = getAccountId();
    if (accountId === null) throw new Error(ui('Log in before loading generation prices.'));
    if (known?.accountId === accountId && Date.now() - known.fetchedAt < HOUR_MS) return known.prices;
    if (underWay?.accountId === accountId) return underWay.prices;
    const fetching = {
      accountId,
      prices: fetchPrices(accountId).finally(() => {
        if (underWay === fetching) underWay = null;
      }),
    };
    underWay = fetching;
    return fetching.prices;
  };
}
