/*
 * Draws the stored presets as rows and keeps one form below them for both new and changed presets.
 * `open` fills the form and sets `edited`, which `submit` reads to decide whose id to use, and
 * `close` clears it again. Saving and deleting both write a whole new array through the shared
 * list, whose followers then redraw the rows, so no row is changed by hand.
 */
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords, setText } from '../../../runtime/elements.ts';
import { foldedKeyword } from '../../metadata/keywords/keyword-list.ts';
import { type KeywordPreset, type PresetList, parseKeywords } from './preset-list.ts';

/**
 * Limits what is typed, not what a script sets: a longer stored name still appears whole in the
 * form.
 */
const LONGEST_NAME = 60;
const LINES = 6;

/** The card on which the user makes, changes and deletes presets. */
export function createPresetCard({ extensions }: Pick<WorkspaceContext, 'extensions'>, list: PresetList): HTMLElement {
  const rows = element('ul', { className: 'keyword-preset-rows' });
  const name = element('input', {
    required: true,
    maxLength: LONGEST_NAME,
    autocomplete: 'off',
    placeholder: ui('e.g. Tropical landscapes'),
  });
  const keywords = element('textarea', {
    required: true,
    rows: LINES,
    placeholder: ui('One keyword or phrase per line'),
  });
  const title = element('h3');
  const status = element('p', { className: 'keyword-preset-form-status', role: 'status', 'aria-live': 'polite' });
  // With `noValidate` the browser does not hold back an empty form, so `submit` runs and can give
  // its own message.
  const form = element(
    'form',
    { className: 'keyword-preset-form', hidden: true, noValidate: true },
    title,
    field(ui('Preset name'), name),
    field(ui('Keywords'), keywords),
    element(
      'p',
      { className: 'caption' },
      ui('Separate keywords with commas or new lines. Repeated keywords are removed automatically.'),
    ),
    element(
      'div',
      { className: 'keyword-preset-form-actions' },
      element('button', { className: 'button primary' }, ui('Save keyword preset')),
      button('button', ui('Cancel'), close),
      status,
    ),
  );
  const addButton = button('button', ui('+ Add keyword preset'), () => open(null));
  /** The preset that the form changes; null for a new one. */
  let edited: KeywordPreset | null = null;

  function say(text: string): void {
    setText(status, text);
    status.hidden = text === '';
  }

  // Replaces whatever the form held, unsaved text included.
  function open(preset: KeywordPreset | null): void {
    edited = preset;
    title.textContent = preset ? ui('Edit keyword preset') : ui('New keyword preset');
    name.value = preset?.name ?? '';
    // `parseKeywords` splits at line breaks, so keywords saved from this form survive being opened
    // and saved again.
    keywords.value = preset?.keywords.join('\n') ?? '';
    say('');
    form.hidden = false;
    // Comes after the form is shown, because a hidden field cannot take focus.
    name.focus();
  }

  function close(): void {
    // Moves focus while the form is still visible; once hidden, it would drop the focus and leave
    // keyboard users without a place.
    if (form.contains(document.activeElement)) addButton.focus();
    form.hidden = true;
    edited = null;
    say('');
  }

  // When the storage refuses, the list keeps its former presets, and `submit` leaves the form open
  // with what was typed.
  function save(presets: readonly KeywordPreset[]): boolean {
    const isSaved = list.save(presets);
    if (!isSaved) say(ui('Could not save keyword presets.'));
    return isSaved;
  }

  function submit(): void {
    // A changed preset keeps its id, by which the list finds it; only a new one gets a random id.
    const preset = {
      id: edited?.id ?? crypto.randomUUID(),
      name: name.value.trim(),
      keywords: parseKeywords(keywords.value),
    };
    const presets = list.presets();
    // Leaves out the preset being changed, so it does not clash with its own name: “Travel” can
    // become “TRAVEL”, while a second preset called “travel” is refused.
    const others = presets.filter(({ id }) => id !== preset.id);
    if (!preset.name || preset.keywords.length === 0) {
      say(ui('Enter a name and at least one keyword.'));
    } else if (others.some((other) => foldedKeyword(other.name) === foldedKeyword(preset.name))) {
      say(ui('A preset with this name already exists.'));
    } else {
      // One that another window has deleted meanwhile comes back.
      const isListed = others.length < presets.length;
      // Puts the new version in the old one's place, so the order stays. With three presets and
      // the second one edited, `others` holds two, which marks it as listed; a new preset leaves
      // three and is appended.
      const changed = presets.map((other) => (other.id === preset.id ? preset : other));
      if (save(isListed ? changed : [...changed, preset])) close();
    }
  }

  async function remove(preset: KeywordPreset): Promise<void> {
    // Without a `confirmTranslated` the answer is undefined, and nothing is deleted.
    const isSure = await extensions.confirmTranslated?.(ui`Delete keyword preset “${preset.name}”?`);
    // The list is read after the answer, so presets saved while the question was open are kept.
    if (!isSure || !save(list.presets().filter(({ id }) => id !== preset.id))) return;
    // Left open, the form could save the deleted preset right back under its old id.
    if (edited?.id === preset.id) close();
    // The row that was left for the question is gone.
    if (document.activeElement === document.body) addButton.focus();
  }

  function row(preset: KeywordPreset): HTMLElement {
    const words = preset.keywords.map((word) => ownWords(word, 'keyword-preset-word'));
    return element(
      'li',
      {},
      element(
        'h3',
        {},
        ownWords(preset.name, 'keyword-preset-name-text'),
        ' ',
        element('small', {}, ui`${preset.keywords.length} keywords`),
      ),
      element(
        'span',
        { className: 'keyword-preset-actions' },
        button('button quiet', ui('Edit'), () => open(preset)),
        button('button quiet', ui('Delete'), () => void remove(preset)),
      ),
      element('p', {}, ...words),
    );
  }

  form.addEventListener('submit', (event) => {
    // Otherwise the browser would send the form and load a page in place of this one.
    event.preventDefault();
    submit();
  });
  // Runs at once for the first drawing. It touches only the rows, so a change from another window
  // leaves half-typed text in the form alone.
  list.follow(() => {
    const presets = list.presets().map(row);
    rows.replaceChildren(...(presets.length > 0 ? presets : [element('li', {}, ui('No keyword presets yet.'))]));
  });

  return element(
    'section',
    { className: 'setting-card keyword-presets-card' },
    element('h2', {}, ui('Keyword presets')),
    element('p', {}, ui('Save groups of keywords and add them to one or more assets.')),
    rows,
    addButton,
    form,
  );
}

/**
 * The explicit type keeps Cancel, which stands inside the form, from submitting it. The save
 * button is made without a type and therefore does submit.
 */
function button(className: string, label: string, onclick: () => void): HTMLButtonElement {
  return element('button', { type: 'button', className, onclick }, label);
}

/**
 * The label encloses its control, which ties the two together without an id.
 */
function field(label: string, control: HTMLElement): HTMLElement {
  return element('label', { className: 'field' }, element('span', { className: 'field-label-text' }, label), control);
}
