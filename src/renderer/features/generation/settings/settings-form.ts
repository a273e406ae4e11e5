/*
 * Builds the form for the AI settings, from three blocks of controls, and keeps its keyword slider
 * consistent. Each control carries the name of its setting in `data-ai-setting`; `fillForm` finds
 * controls by it, and so does `readForm` in `setting-controls.ts`, so neither has a list of fields
 * to maintain. The form stores nothing itself: its owners listen for `input` and `change` on
 * `node`, read the values and report back through `showMessage`.
 */
import { ui } from '../../../../shared/ui.ts';
import { element, setText } from '../../../runtime/elements.ts';
import { KEYWORD_RANGE, normalizeSettings, STILL_COUNTS } from './ai-settings.ts';
import { type HelpKey, helpButton } from './help-button.ts';
import { controlsOf, settingOf } from './setting-controls.ts';

/** The same form stands in three places: for all assets, for a preset and for the shown asset. */
export type FormScope = 'global' | 'preset' | 'asset';

/**
 * Each word serves both as the value of the setting and as the text of its option, and isn't
 * passed through `ui`.
 */
const LANGUAGES = ['English', 'Spanish', 'Dutch', 'German', 'French', 'Portuguese'];

export interface SettingsForm {
  node: HTMLFormElement;
  /** Takes settings of any age; nothing is stored by it. */
  fillForm(values: Readonly<Record<string, unknown>> | null | undefined): void;
  showMessage(text: string, isError?: boolean): void;
  enable(isEnabled: boolean): void;
}

export function createSettingsForm(scope: FormScope): SettingsForm {
  const message = element('p', {
    className: 'ai-settings-message caption',
    role: 'status',
    'aria-live': 'polite',
  });
  // The class made from the scope is more than styling: `setting-controls.ts` finds the global and
  // the asset form on the page by it.
  const node = element(
    'form',
    {
      className: `ai-settings-form ai-${scope}-settings-form`,
      // Enter in a text box changes the setting; there is nothing to send.
      onsubmit: (event: Event) => event.preventDefault(),
    },
    generationBlock(),
    analysisBlock(),
    vocabularyBlock(scope),
    element(
      'p',
      { className: 'caption' },
      ui(
        'Video still count and Getty keywords affect Ferlane credits. Describe only visible or supported details; agency requirements take precedence.',
      ),
    ),
    message,
  );
  // These listeners sit on the handles themselves, so they run before the one on the form, to
  // which the event bubbles. The summary is thus written from the corrected value, not from the
  // one dragged too far.
  const handles = node.querySelectorAll<HTMLInputElement>('.range-pair input');
  for (const handle of handles) handle.addEventListener('input', () => stopAtOther(handle, handles));
  node.addEventListener('input', () => updateKeywordRange(node));
  updateKeywordRange(node);

  return {
    node,
    fillForm(values) {
      // Normalized first, so older or missing values can be passed in. Assigning values fires no
      // `input` or `change`, so filling saves nothing, and for the same reason the keyword range
      // has to be updated by hand at the end.
      const settings: Record<string, unknown> = normalizeSettings(values);
      for (const control of controlsOf(node)) {
        const value = settings[settingOf(control)];
        const isInput = control instanceof HTMLInputElement;
        if (isInput && control.type === 'checkbox') control.checked = Boolean(value);
        else if (isInput && control.type === 'radio') control.checked = control.value === String(value);
        else if (control.value !== String(value)) control.value = String(value);
      }
      updateKeywordRange(node);
    },
    showMessage(text, isError = false) {
      setText(message, text);
      message.classList.toggle('failed', isError);
    },
    enable(isEnabled) {
      // Help buttons have no `data-ai-setting` and stay usable. Disabled controls are still read
      // by `readForm`, which goes through the elements and not through `FormData`; an asset that
      // leaves the global settings gets its first values that way.
      for (const control of controlsOf(node)) control.disabled = !isEnabled;
    },
  };
}

/** A handle stops at the other one and never pushes it. */
function stopAtOther(moved: HTMLInputElement, [low, high]: Iterable<HTMLInputElement>): void {
  // Relies on the minimum handle standing first in the form. With the maximum at 25, dragging the
  // minimum to 30 sets it back to 25; equal values are allowed.
  if (!low || !high || Number(low.value) <= Number(high.value)) return;
  moved.value = (moved === low ? high : low).value;
}

function updateKeywordRange(form: HTMLFormElement): void {
  const [low, high] = form.querySelectorAll<HTMLInputElement>('.range-pair input');
  const line = low?.parentElement;
  const summary = form.querySelector('output');
  if (!low || !high || !line || !summary) return;
  const { fewest, most } = KEYWORD_RANGE;
  // Position along the slider from 0 to 1, for the style sheet. In a range of 7 to 50, a value of
  // 10 gives 3 / 43, about 0.07, and 50 gives 1.
  const share = ({ value }: HTMLInputElement) => String((Number(value) - fewest) / (most - fewest));
  line.style.setProperty('--low', share(low));
  line.style.setProperty('--high', share(high));
  // Where both meet at the upper end, only the lower one can still move.
  low.style.zIndex = Number(low.value) === most ? '1' : '';
  setText(summary, `${low.value}–${high.value}`);
  low.setAttribute('aria-valuetext', ui`${low.value} minimum keywords`);
  high.setAttribute('aria-valuetext', ui`${high.value} maximum keywords`);
}

function generationBlock(): HTMLElement {
  // The values passed in, 10 and 50, are what the form shows until `fillForm` is called.
  const handle = (setting: string, label: string, value: number) =>
    element('input', {
      type: 'range',
      min: String(KEYWORD_RANGE.fewest),
      max: String(KEYWORD_RANGE.most),
      value: String(value),
      dataset: { aiSetting: setting },
      'aria-label': label,
    });
  return block(
    ui('Generation'),
    ui('Metadata output'),
    element('label', { className: 'ai-setting-row check' }, checkbox('generateGetty'), ui('Generate Getty keywords')),
    element(
      'div',
      { className: 'ai-setting-row ai-keyword-range' },
      name(ui('Keyword count'), 'keywordCount'),
      element('output', { translate: 'no' }),
      element(
        'div',
        { className: 'range-pair' },
        element('small', {}, String(KEYWORD_RANGE.fewest)),
        element(
          'span',
          {},
          handle('keywordMin', ui('Minimum keywords'), 10),
          handle('keywordMax', ui('Maximum keywords'), 50),
        ),
        element('small', {}, String(KEYWORD_RANGE.most)),
      ),
    ),
    row(
      ui('Language'),
      'language',
      choice(
        'language',
        ui('Language'),
        LANGUAGES.map((language) => [language, language]),
      ),
    ),
  );
}

function analysisBlock(): HTMLElement {
  // Option values are strings. `settingValue` turns this one back into a number because it knows
  // the name `videoStills`, so the name has to stay the same in both places.
  const stills = row(
    ui('Video stills'),
    'videoStills',
    choice(
      'videoStills',
      ui('Video stills'),
      STILL_COUNTS.map((count) => [String(count), ui`${count} stills`]),
    ),
  );
  // The asset settings look for this class to hide the row when the shown asset isn't a video.
  stills.classList.add('ai-video-stills');
  const context = (setting: string, label: string, help: HelpKey) =>
    element('label', { className: 'check' }, checkbox(setting), label, helpButton(help, label));
  return block(
    ui('Analysis'),
    ui('Input and context'),
    stills,
    element(
      'div',
      { className: 'ai-setting-row ai-setting-group', role: 'group', 'aria-label': ui('Analysis context') },
      context('includeLocation', ui('Location context'), 'location'),
      context('guessLocation', ui('Guess location'), 'guessLocation'),
      context('includeSimilarAreas', ui('Comparable regions'), 'regions'),
      context('checkForLogos', ui('Logo check'), 'logos'),
    ),
  );
}

function vocabularyBlock(scope: FormScope): HTMLElement {
  // The shared name makes the browser keep at most one button of a group checked, and `readForm`
  // takes just that one. While none is checked, the setting is missing from what is read.
  const segments = (setting: string, label: string, choices: [string, string][]) =>
    element(
      'div',
      { className: 'switch', role: 'radiogroup', 'aria-label': label },
      ...choices.map(([value, text]) =>
        element(
          'label',
          {},
          element('input', { type: 'radio', name: `${scope}-${setting}`, value, dataset: { aiSetting: setting } }),
          text,
        ),
      ),
    );
  const mix = row(
    ui('Keyword mix'),
    'keywordMix',
    segments('keywordMix', ui('Keyword mix'), [
      ['factual', ui('Factual keywords first')],
      ['balanced', ui('Balanced')],
      ['visual', ui('More visual/style keywords')],
    ]),
  );
  mix.classList.add('wide');
  const synonyms = segments('synonymInclusion', ui('Synonyms'), [
    ['low', ui('Low')],
    ['medium', ui('Medium')],
    ['high', ui('High')],
  ]);
  // Two independent settings under one help text: both, one or neither may be on.
  const phrases = element(
    'div',
    { className: 'ai-phrases', role: 'group', 'aria-label': ui('Keyword phrases') },
    element('label', { className: 'check' }, checkbox('includeTwoWordKeywords'), ui('2 words')),
    element('label', { className: 'check' }, checkbox('includeThreeWordKeywords'), ui('3 words')),
  );
  return block(
    ui('Vocabulary'),
    ui('Keyword preferences'),
    mix,
    row(ui('Synonyms'), 'synonyms', synonyms),
    row(ui('Keyword phrases'), 'phrases', phrases),
    row(ui('Priority terms'), 'priority', textBox('priorityKeywords', ui('Priority terms'))),
    row(ui('Avoid terms'), 'avoid', textBox('avoidTerms', ui('Avoid terms'))),
  );
}

function block(title: string, note: string, ...rows: HTMLElement[]): HTMLElement {
  const header = element('header', {}, element('h3', {}, title), element('small', {}, note));
  return element('section', { className: 'ai-settings-block' }, header, ...rows);
}

/**
 * The label is a plain `span` and not tied to the control, so what is passed in needs an
 * accessible name of its own. That is why `choice`, `textBox` and `segments` take the label too.
 */
const row = (label: string, help: HelpKey, control: HTMLElement): HTMLElement =>
  element('div', { className: 'ai-setting-row' }, name(label, help), control);

const name = (label: string, help: HelpKey): HTMLElement => element('span', {}, label, helpButton(help, label));

/**
 * Has no accessible name itself; callers wrap it in a `label` that holds the text.
 */
const checkbox = (setting: string): HTMLInputElement =>
  element('input', { type: 'checkbox', dataset: { aiSetting: setting } });

const textBox = (setting: string, label: string): HTMLInputElement =>
  element('input', {
    type: 'text',
    autocomplete: 'off',
    placeholder: ui('None set'),
    dataset: { aiSetting: setting },
    'aria-label': label,
  });

const choice = (setting: string, label: string, options: [value: string, text: string][]): HTMLSelectElement =>
  element(
    'select',
    { dataset: { aiSetting: setting }, 'aria-label': label },
    ...options.map(([value, text]) => element('option', { value }, text)),
  );
