/*
 * Turns an asset's metadata into labels of what it still lacks. Each check gives a label or false,
 * and `labelsOf` drops the false entries while keeping the order of the rest. The general check
 * puts title and description before keywords.
 */
import type { AssetMetadata } from '../records/asset.ts';
import { characterCount, limits } from '../rules/metadata-readiness.ts';
import { trimmedText } from '../rules/text.ts';
import { ui } from '../ui.ts';
import { keywordCount } from './requirement-asset.ts';

/** A label of what is missing, or nothing where the words are complete. */
export type Finding = string | false;

export const labelsOf = (findings: readonly Finding[]): string[] => findings.filter((finding) => finding !== false);

/** What every agency asks for that has no rules of its own. */
export const generalFindings = (metadata: AssetMetadata): Finding[] => [
  ...titleAndDescription(metadata),
  keywordCount(metadata) === 0 && 'Keywords',
];

export const titleAndDescription = ({ title, description }: AssetMetadata): Finding[] => [
  textFinding(title, ui('Title'), characterCount(title) > limits.title && ui('Title is too long')),
  descriptionFinding(description, characterCount(description) > limits.description),
];

/**
 * The caller applies its own length limit and passes in only the outcome.
 */
export const descriptionFinding = (description: unknown, isTooLong: boolean): Finding =>
  textFinding(description, ui('Description'), isTooLong && ui('Description is too long'));

/**
 * Emptiness is tested first, so a field gives at most one finding, and blank text is never called
 * too long.
 */
const textFinding = (value: unknown, label: string, tooLong: Finding): Finding =>
  trimmedText(value) === '' ? label : tooLong;

export const isWithin = (value: number, minimum: number, maximum: number): boolean =>
  value >= minimum && value <= maximum;
