/*
 * Holds the limits and defaults of the AI settings, with one function that repairs and one that
 * judges. The first turns incomplete or outdated values into complete settings without complaint;
 * the second changes nothing and returns the first problem it finds as text for the user.
 */
import type { AiSettings } from '../../../../shared/records/generation.ts';
import { ui } from '../../../../shared/ui.ts';

type Fields = Readonly<Record<string, unknown>>;

export const KEYWORD_RANGE = { fewest: 7, most: 50 };
export const STILL_COUNTS: readonly number[] = [3, 6, 9, 12, 16];

const DEFAULTS: AiSettings = {
  generateGetty: false,
  keywordMin: 10,
  keywordMax: 50,
  photoAnalysisSize: 'original',
  videoStills: 6,
  includeLocation: true,
  guessLocation: false,
  includeSimilarAreas: false,
  checkForLogos: false,
  synonymInclusion: 'medium',
  keywordMix: 'factual',
  includeTwoWordKeywords: true,
  includeThreeWordKeywords: true,
  priorityKeywords: '',
  avoidTerms: '',
  language: 'English',
  style: 'factual',
};
/** The wording that goes with each mix of keywords. */
const STYLES: Record<string, string> = { factual: 'factual', balanced: 'descriptive', visual: 'evocative' };
const SYNONYMS = ['low', 'medium', 'high'];
/** Of older versions. */
const FORMER_FIELDS = ['requiredKeywords', 'specific', 'general', 'cinematic'];

/** Complete settings from whatever was stored or entered; fields that are unknown here pass unchanged. */
export function normalizeSettings(value?: Fields | null): AiSettings {
  const { fewest, most } = KEYWORD_RANGE;
  // Defaults fill in absent fields only. A field that is present but undefined replaces its
  // default, so a minimum of undefined ends as 7 and not as 10.
  const fields: Fields & AiSettings = { ...DEFAULTS, ...value };
  const entries = Object.entries(fields).filter(([name]) => !FORMER_FIELDS.includes(name));
  const videoStills = Number(fields.videoStills);
  // Looks at own keys only, so inherited names such as 'constructor' fall back to 'factual'.
  const keywordMix = Object.hasOwn(STYLES, fields.keywordMix) ? fields.keywordMix : 'factual';
  // 0 and text that is no number become 7, and 60 becomes 50. A fraction such as 10.5 stays and is
  // left for validate to refuse.
  const keywordMin = Math.min(most, Math.max(fewest, Number(fields.keywordMin) || fewest));
  // The stored fields are spread first so that the computed ones win; a stored style gives way to
  // the one that belongs to the mix. The maximum never falls below the minimum: 40 and 20 become
  // 40 and 40.
  return {
    ...(Object.fromEntries(entries) as AiSettings),
    photoAnalysisSize: 'original',
    videoStills: STILL_COUNTS.includes(videoStills) ? videoStills : 6,
    keywordMix,
    style: STYLES[keywordMix] ?? 'factual',
    keywordMin,
    keywordMax: Math.max(keywordMin, Math.min(most, Number(fields.keywordMax) || most)),
  };
}

/** Why settings cannot be stored or used; empty when they can. */
export function validate({ keywordMin, keywordMax, videoStills, synonymInclusion, keywordMix }: Fields): string {
  const { fewest, most } = KEYWORD_RANGE;
  // Numbers held as text fail here, since nothing is converted before the integer check.
  const isWithin = (value: unknown, least: unknown) =>
    Number.isInteger(value) && Number(value) >= Number(least) && Number(value) <= most;
  if (!isWithin(keywordMin, fewest)) return ui('Minimum keywords must be between 7 and 50.');
  // The minimum has passed its own check by now, so it can serve as the lower limit.
  if (!isWithin(keywordMax, keywordMin)) {
    return ui('Maximum keywords must be at least the minimum and no more than 50.');
  }
  if (!STILL_COUNTS.includes(videoStills as number)) return ui('Choose a supported number of video stills.');
  if (!SYNONYMS.includes(String(synonymInclusion))) return ui('Choose low, medium, or high synonym inclusion.');
  return Object.hasOwn(STYLES, String(keywordMix)) ? '' : ui('Choose a keyword mix.');
}
