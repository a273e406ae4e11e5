/**
 * Who steps to another asset while writing goes on in the same field with one Tab, instead of passing all controls
 * above it. Answers the function that remembers the field.
 */
export function connectReturnToField(grid: HTMLElement): (from: EventTarget | null) => void {
  let fieldId = '';

  grid.addEventListener('keydown', (event) => {
    const field = document.getElementById(fieldId);
    if (event.key !== 'Tab' || event.shiftKey || event.ctrlKey || !field?.checkVisibility()) return;
    event.preventDefault();
    field.focus();
    if (field instanceof HTMLInputElement) field.select();
  });
  document.addEventListener('focusin', ({ target }) => {
    if (target instanceof Node && !grid.contains(target)) fieldId = '';
  });

  return (from) => {
    if (from instanceof HTMLElement && from.closest('#metadata-panel')) fieldId = from.id;
  };
}
