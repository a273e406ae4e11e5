/*
 * Puts sales marks on keyword chips and keeps every answer under the normalized keyword. A chip
 * whose keyword is known is marked at once; otherwise it waits for the promise of the request that
 * carries its keyword. Keywords first met in the same turn share one request, which `ask` opens
 * and `askTogether` sends. Other code starts all this through the function set on `extensions`.
 */
import type { KeywordAnalyticsRow } from '../../../../shared/records/keyword.ts';
import { normalizeKeyword } from '../../../../shared/rules/normalized-keyword.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { createTrendArrow, createUsageMarker } from './usage-marker.ts';

/** Marks keyword chips with how their keywords sell. Each keyword is asked about once, many at a time. */
export function initialize({ api, extensions }: Pick<WorkspaceContext, 'api' | 'extensions'>): void {
  /** Null: there are no figures for it. */
  const known = new Map<string, KeywordAnalyticsRow | null>();
  // Entries stay after the answer, so a keyword whose request failed is not asked about again.
  const asked = new Map<string, Promise<void>>();
  let next: { terms: Map<string, string>; answered: Promise<void> } | null = null;

  async function askTogether(terms: Map<string, string>): Promise<void> {
    // The timer lets the other chips of the same pass add their terms first. Clearing `next`
    // before sending makes later keywords open a new request instead of joining one already sent.
    await new Promise((resolve) => setTimeout(resolve));
    next = null;
    let rows: Record<string, KeywordAnalyticsRow> = {};
    try {
      rows = await api.getKeywordAnalytics([...terms.values()]);
    } catch (error) {
      console.warn('Unable to load keyword analytics:', errorText(error));
    }
    // Inherited names such as "constructor" must not pass for figures. After a failure every key
    // gets null.
    for (const key of terms.keys()) known.set(key, (Object.hasOwn(rows, key) && rows[key]) || null);
  }

  function ask(key: string, text: string): Promise<void> {
    if (!next) {
      const terms = new Map<string, string>();
      next = { terms, answered: askTogether(terms) };
    }
    next.terms.set(key, text);
    asked.set(key, next.answered);
    return next.answered;
  }

  function decorate(chip: HTMLElement): void {
    const text = textOfChip(chip);
    const key = normalizeKeyword(text);
    if (!key) return;
    if (known.has(key)) {
      mark(chip, known.get(key) ?? null);
      return;
    }
    void (asked.get(key) ?? ask(key, text)).then(() => {
      // While waiting, the chip may have been removed or given another text.
      if (chip.isConnected && normalizeKeyword(textOfChip(chip)) === key) mark(chip, known.get(key) ?? null);
    });
  }

  extensions.decorateKeywordAnalytics = (host) => {
    for (const chip of host.querySelectorAll<HTMLElement>('.keyword')) decorate(chip);
  };
}

function mark(chip: HTMLElement, row: KeywordAnalyticsRow | null): void {
  for (const old of chip.querySelectorAll('.keyword-analytics-symbol, .keyword-trend')) old.remove();
  if (!row) return;
  const marks = [createUsageMarker(row), createTrendArrow(row)].filter((node) => node !== null);
  // The marks go behind the text, which must stay the first node for textOfChip.
  chip.lastElementChild?.before(...marks);
}

export function textOfChip(chip: Element): string {
  return chip.firstChild?.textContent ?? '';
}
