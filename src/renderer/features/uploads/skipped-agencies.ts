import { ui } from '../../../shared/ui.ts';

/** Why an agency was passed over, by its name. */
export type SkippedAgencies = Map<string, string>;

const REASONS = new Map([
  ['Metadata', ui('incomplete metadata')],
  ['Not eligible', ui('not eligible for this agency')],
  ['Exclusive lock', ui('exclusive lock')],
]);

/** Why an asset with this status is not sent; empty when the status needs no word. */
export const skippedReason = (status: string): string => REASONS.get(status) ?? '';

/** Follows the closing message. */
export function skippedSentence(skipped: SkippedAgencies): string {
  if (skipped.size === 0) return '';
  return ui` Skipped: ${[...skipped].map(([agency, reason]) => `${agency}: ${reason}`).join('; ')}.`;
}
