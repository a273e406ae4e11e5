import { errorCode, isRecord } from '../../../shared/values.ts';
import { pause } from '../../platform/pause.ts';

/** How long a server that is out of reach is waited for, and how often it is asked meanwhile. */
export interface Patience {
  intervalMs: number;
  longestMs: number;
}

/** Enough for a router that starts anew. */
const PATIENCE: Patience = { intervalMs: 2000, longestMs: 120_000 };

/** Does the work again for as long as the server is out of reach. A refusal is an answer, and ends it. */
export async function throughBreaks<Result>(
  work: () => Promise<Result>,
  { intervalMs, longestMs }: Patience = PATIENCE,
  wait = pause,
): Promise<Result> {
  const started = performance.now();
  // At once at first: the server may just have let go of a connection that was kept.
  for (let pauseMs = 0; ; pauseMs = intervalMs) {
    try {
      return await work();
    } catch (error) {
      if (!isBreak(error) || performance.now() - started + pauseMs > longestMs) throw error;
    }
    await wait(pauseMs);
  }
}

function isBreak(error: unknown): boolean {
  const { transient, status } = isRecord(error) ? error : {};
  return transient === true && status !== 429 && ['', 'ENETUNREACH'].includes(errorCode(error));
}
