/*
 * Turns whatever was stored as upload settings into a complete record, and fits a new order of the
 * shown agencies into the full one. `normalizeSettings` lays the stored fields, translated from
 * the older form where needed, over the defaults; it then checks the lists against the known names
 * and brings the numbers into range. Nothing here reads or writes the storage itself.
 */
import type { UploadPriority, UploadSettings } from '../../../shared/records/upload.ts';
import { uploadPriorities, usualAgencyOrder } from '../../../shared/rules/upload-priority.ts';
import { isRecord } from '../../../shared/values.ts';

export const SETTINGS_KEY = 'uploads.settings';

export const defaultSettings = (agencyNames: readonly string[] = usualAgencyOrder): UploadSettings => ({
  priorityMode: 'inserted',
  priorityOrder: [...uploadPriorities],
  priorityCriteria: [],
  agencyOrder: [...agencyNames],
  maxConcurrent: 3,
  maxPerAgency: 2,
  speedLimitMbps: 0,
  retryFailed: true,
  notifyComplete: true,
});

/** Stored settings of any shape and age as this version has them. */
export function normalizeSettings(stored: unknown, agencyNames: readonly string[]): UploadSettings {
  const given = isRecord(stored) ? stored : {};
  // Stored fields win over the defaults, even when null or of the wrong type; hence the checks
  // that follow.
  const values = { ...defaultSettings(agencyNames), ...withOrder(given) };
  const priorityOrder = ordered(values.priorityOrder, uploadPriorities);
  // The set drops repeated criteria and keeps the order in which they were chosen.
  const chosen = new Set(listOf(values.priorityCriteria));
  const priorityCriteria = [...chosen].filter((name): name is UploadPriority =>
    priorityOrder.some((known) => known === name),
  );
  // The fallback comes before the limits, so 0 and text give 3 but -4 gives 1. It is worked out
  // first because it is also the upper limit of `maxPerAgency`.
  const maxConcurrent = within(Math.round(Number(values.maxConcurrent) || 3), 1, 10);
  // The mode follows from the criteria that remain, whatever was stored: `custom` without a valid
  // criterion becomes `inserted`.
  return {
    ...values,
    priorityOrder,
    priorityCriteria,
    priorityMode: priorityCriteria.length > 0 ? 'custom' : 'inserted',
    agencyOrder: ordered(values.agencyOrder, agencyNames),
    maxConcurrent,
    maxPerAgency: within(Math.round(Number(values.maxPerAgency) || 2), 1, maxConcurrent),
    speedLimitMbps: within(Number(values.speedLimitMbps) || 0, 0, 10_000),
  };
}

/** Earlier versions knew a single criterion. */
function withOrder(given: Record<string, unknown>): Record<string, unknown> {
  const single = uploadPriorities.find((name) => name === given.priority);
  if (Array.isArray(given.priorityOrder) || !single) return given;
  // The order may name one criterion here, as `ordered` later adds the rest behind it.
  return { ...given, priorityOrder: [single], priorityCriteria: [single] };
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
/**
 * NaN would pass through both calls, so callers replace it beforehand.
 */
const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** The known names in their stored order, those that it lacks behind them. */
function ordered<Name extends string>(stored: unknown, known: readonly Name[]): Name[] {
  const kept = listOf(stored).filter((name): name is Name => known.some((other) => other === name));
  // A set keeps the first place of each name: Pond5, Gone, Pond5 is first cut to Pond5 twice, then
  // to one, and the known names add just what is lacking.
  return [...new Set([...kept, ...known])];
}

/** The full order with the shown names, in their new order, in the places that shown names had. */
export function mergeAgencyOrder(fullOrder: readonly string[], visibleOrder: readonly string[]): string[] {
  // A copy, because the places below are filled by taking names off its front.
  const next = [...visibleOrder];
  const merged = fullOrder.map((name) => (visibleOrder.includes(name) ? (next.shift() ?? name) : name));
  // What is left over had no place in the full order.
  return [...merged, ...next];
}
