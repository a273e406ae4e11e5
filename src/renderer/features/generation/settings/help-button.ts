/*
 * Keeps the explanation of each AI setting in one table and builds the "?" buttons that refer to
 * it. A button carries just the key of its text, in `data-help`, so the wording stays in
 * `HELP_TEXTS` and whatever shows it has to look it up there by that key. The `ui` calls in the
 * table run once, when the module is first imported, and not each time a text is shown. Numbers
 * inside the texts, such as 7–50 for the keyword count, are plain wording: they don't follow
 * `KEYWORD_RANGE`, from which the sliders take their ends.
 */
import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';

/** What each "?" explains; line breaks are shown. */
export const HELP_TEXTS = {
  inherit: ui(
    'When on, this asset follows the global AI settings. Turn it off to customize this asset independently. Changing global defaults later will not overwrite an asset’s custom settings.',
  ),
  keywordCount: ui(
    'Set the minimum and maximum number of generated keywords by dragging either end of the bar. The allowed range is 7–50.',
  ),
  language: ui(
    'Sets the language used for generated titles, descriptions, and keywords. It does not translate text already stored on the asset.',
  ),
  videoStills: ui(
    'How many frames the AI samples from the video. Use 3 for mostly static clips or little action, 6 for typical movement, and 9 for longer or more complex scenes with several actions or camera moves. More than 9 is rarely needed and may use more credits.',
  ),
  location: ui(
    'When on, the known location is supplied as context for metadata generation. When off, the AI does not use the stored location as context.',
  ),
  guessLocation: ui(
    'The AI suggests a location from visible clues. With “Location context” on and a location supplied, it keeps that location and may name a more specific place within it; without enough evidence it keeps only the supplied location. Inferred places are unverified, and even familiar landmarks can be misidentified: confirm them before you use the generated metadata.',
  ),
  regions: ui(
    'Suggests relevant regions with comparable habitats or landscapes, even on other continents, for example the Amazon and the Congo Basin for a rain forest. A comparable region is never presented as the asset’s actual location.',
  ),
  logos: ui(
    'The AI looks for visible logos, brand names and trademarks. An asset that is not marked as editorial but shows a detected logo is flagged. This is a visual check and no guarantee that every mark is found.',
  ),
  keywordMix: ui(
    'Factual keywords first puts subjects, actions and verified context first. Balanced mixes them with relevant visual descriptions. More visual/style keywords gives more weight to composition, mood and technique, without replacing factual terms.',
  ),
  synonyms: ui(
    'Low stays with the clearest terms and avoids near-duplicates. Medium adds a few useful alternative search terms. High explores more synonyms, which may broaden the reach but needs a closer look for repetition. For “forest”, Low adds nothing, Medium might add “woodland”, and High also “woods” and “timberland”.',
  ),
  phrases: ui(
    '“2 words” encourages useful two-word phrases such as “mountain lake”, “3 words” more specific ones such as “snow covered mountain”. Turning either off makes shorter keywords a preference, not a strict rule: essential names and established terms remain allowed.',
  ),
  priority: ui(
    'Words or phrases that receive extra attention in the generated title, description or keywords, for relevant information that may not be visible.\nSuch as:\n• a project, construction or conservation programme connected to the scene\n• species names, model names\n\nInclude such information only when it is verified: the AI may present it as fact.',
  ),
  avoid: ui(
    'Enter words or phrases the AI should avoid using. Separate multiple terms with commas. Use this for unwanted wording. The AI already avoids using logos and brand names.',
  ),
} as const;

/**
 * Derived from the table, so a new entry there is a valid key at once, and a misspelt or removed
 * key fails type checking wherever a button asks for it.
 */
export type HelpKey = keyof typeof HELP_TEXTS;

/**
 * Every help button names this id in `aria-describedby`, whichever setting it belongs to. The
 * description therefore has to stand in one shared element with exactly this id, and its text has
 * to be that of the button in use, or a screen reader reads the wrong explanation.
 */
export const HELP_ID = 'ai-settings-help';

/** The "?" beside a setting; `settings-help.ts` shows its text. */
export const helpButton = (key: HelpKey, label: string): HTMLButtonElement =>
  element(
    'button',
    {
      type: 'button',
      className: 'help-button',
      dataset: { help: key },
      'aria-label': ui`Help: ${label}`,
      'aria-expanded': 'false',
      'aria-describedby': HELP_ID,
    },
    '?',
  );
