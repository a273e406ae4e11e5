import { readStoredList } from '../runtime/page-storage.ts';

/** Where writing begins. */
const FIRST_FIELD = 'title-input';
const LAST_TEXT = 'description-input';
/** The asset's own, or those for Getty: one of the two is shown. */
const KEYWORDS = ['keyword-entry-input', 'getty-keyword-input'];
const ASSETS = '.asset-card, .showcase-thumb';
const FIELDS = 'input[id], textarea[id], select[id]';
const TEXTS = 'input:not([type="checkbox"], [type="range"]), textarea';

/** Where the window that showed the inspector last was left. */
const LEFT_KEY = 'ferlane.fieldInUse';

/** The last one that had the focus, for as long as that stays in the inspector. */
let fieldId = FIRST_FIELD;

interface FieldSteps {
  /** Answers the way back into the field that is being filled, else into the first one. */
  leaveField(): () => Element | null;
}

/**
 * Writing goes on in the same field of the next asset. From an asset one Tab leads into its first field, past all
 * controls above it. Shift+Tab leads back from there, and pressed again to the controls above the field.
 */
export function connectFieldSteps(grid: HTMLElement): FieldSteps {
  /** The field into which the user has just come from an asset. */
  let entered: HTMLElement | null = null;
  /** The field from which Shift+Tab has just led back to the asset. */
  let left: HTMLElement | null = null;

  grid.addEventListener('keydown', (event) => {
    const isOnAsset = event.target instanceof Element && event.target.matches(ASSETS);
    const isTab = event.key === 'Tab' && !event.shiftKey && !event.ctrlKey;
    if (!isTab || !isOnAsset) return;
    entered = enterField(FIRST_FIELD);
    selectText(entered);
    if (entered) event.preventDefault();
  });
  document.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab' || !event.shiftKey) return;
    // The browser goes on from where the focus is then.
    left?.focus();
    const asset = grid.querySelector<HTMLElement>(`:is(${ASSETS}).selected`);
    const field = entered;
    if (!field || event.target !== field || !asset) return;
    event.preventDefault();
    asset.focus();
    left = field;
  });
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (!target.closest('.inspector')) fieldId = FIRST_FIELD;
    else if (target.closest('#metadata-panel') && target.matches(FIELDS)) fieldId = target.id;
    if (target !== entered) entered = null;
    left = null;
  });
  connectKeywordStep();
  connectTextSelection();

  return {
    leaveField() {
      const id = fieldId;
      const isFromAsset = grid.contains(document.activeElement);
      return () => {
        const field = enterField(id) ?? enterField(FIRST_FIELD);
        // Nothing can be written there: the field is meant for the asset after it.
        if (!field) fieldId = id;
        if (isFromAsset) entered = field;
        return field;
      };
    },
  };
}

/**
 * Title, description, keywords, and then the choices that stand between the last two: the browser itself passes the field
 * for keywords by, so that it has one place in that order, however the user came there.
 */
function connectKeywordStep(): void {
  let isFromChoice = false;
  document.addEventListener('focusin', ({ target }) => {
    const isPassedBy = isFromChoice && target instanceof Element && target.id === LAST_TEXT;
    isFromChoice = false;
    if (isPassedBy) KEYWORDS.some(enterField);
  });
  document.addEventListener('keydown', (event) => {
    const { key, target } = event;
    isFromChoice = false;
    if (key !== 'Tab' || event.ctrlKey || event.defaultPrevented || !(target instanceof HTMLElement)) return;
    const isInKeywords = target.closest('#metadata-panel .keyword-editor') !== null;
    isFromChoice = event.shiftKey && !isInKeywords && target.closest('#metadata-panel') !== null;
    if (target.id === LAST_TEXT && !event.shiftKey) {
      if (KEYWORDS.some(enterField)) event.preventDefault();
    } else if (isInKeywords && enterField(LAST_TEXT) && event.shiftKey) {
      // Without Shift the browser goes on from there.
      event.preventDefault();
    }
  });
}

/** In a text of several lines the browser itself would put the cursor at one end. */
function connectTextSelection(): void {
  let isByTab = false;
  const noteKey = ({ key }: KeyboardEvent) => {
    isByTab = key === 'Tab';
    // A window that comes back gives the focus back as well: what is being typed there goes on.
    setTimeout(() => {
      isByTab = false;
    });
  };
  document.addEventListener('keydown', noteKey, true);
  document.addEventListener('focusin', ({ target }) => {
    // Selecting the text of a field that the focus has left already would bring it back there.
    const isStillThere = target instanceof Element && target === document.activeElement;
    if (isByTab && isStillThere && target.closest('#metadata-panel')) selectText(target);
  });
}

/** Null where the asset has no such field, or the window does not show it. */
function enterField(id: string): HTMLElement | null {
  const field = document.getElementById(id);
  if (!field?.checkVisibility() || field.matches(':disabled')) return null;
  field.focus();
  return field;
}

/** Leads back into the field that was being filled, else into the first one. */
export function returnToField(): HTMLElement | null {
  return enterField(fieldId) ?? enterField(FIRST_FIELD);
}

/** Where none has the focus, as in a new window or after an asset whose words are being generated, one gets it. */
export function fieldInUse(): Element | null {
  const focused = document.activeElement;
  return focused === document.body ? takeUpField() : focused;
}

/** The inspector is about to be shown in another window, where writing goes on. */
export function passField(): void {
  const field = document.getElementById(fieldId);
  const cursor = isText(field) ? [field.selectionStart, field.selectionEnd] : [];
  localStorage.setItem(LEFT_KEY, JSON.stringify([fieldId, ...cursor]));
}

/** Goes on where another window has just passed its field, with the cursor at the same place. */
export function takeUpField(): HTMLElement | null {
  const [id, start, end] = readStoredList(LEFT_KEY);
  localStorage.removeItem(LEFT_KEY);
  if (typeof id === 'string') fieldId = id;
  const field = returnToField();
  if (isText(field) && typeof start === 'number') field.setSelectionRange(start, Number(end));
  return field;
}

/** The first letter replaces it, an arrow key continues it. */
export function selectText(field: Element | null): void {
  if (isText(field)) field.select();
}

const isText = (field: Element | null): field is HTMLInputElement | HTMLTextAreaElement =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;

/** Something is typed there that is no word of an asset, such as a search or a file's name. */
export function isOtherText(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches(TEXTS) && !target.closest('#metadata-panel, .tab-panel');
}
