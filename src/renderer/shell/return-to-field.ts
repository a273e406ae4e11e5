/** Where writing begins. */
const FIRST_FIELD = 'title-input';
const ASSETS = '.asset-card, .showcase-thumb';

/**
 * From an asset one Tab leads into its words, past all controls above them: into the field in which the user was
 * writing when he stepped to the asset, else into the first. Shift+Tab leads back from there, and pressed again to the
 * controls above the field. Answers the function that remembers the field.
 */
export function connectReturnToField(grid: HTMLElement): (from: EventTarget | null) => void {
  let fieldId = '';
  /** The field into which Tab has just led. */
  let entered: HTMLElement | null = null;
  /** The field from which Shift+Tab has just led back to the asset. */
  let left: HTMLElement | null = null;

  grid.addEventListener('keydown', (event) => {
    const field = document.getElementById(fieldId || FIRST_FIELD);
    const isOnAsset = event.target instanceof Element && event.target.matches(ASSETS);
    const isTab = event.key === 'Tab' && !event.shiftKey && !event.ctrlKey;
    if (!isTab || !isOnAsset || !field?.checkVisibility()) return;
    event.preventDefault();
    field.focus();
    if (field instanceof HTMLInputElement) field.select();
    entered = field;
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
    if (target instanceof Node && !grid.contains(target)) fieldId = '';
    if (target !== entered) entered = null;
    left = null;
  });

  return (from) => {
    if (from instanceof HTMLElement && from.closest('#metadata-panel')) fieldId = from.id;
  };
}
