const REFUSED = ['Files', 'application/x-asset-paths'];

/** Keeps the page in place: its subscriptions would end with it, even when leaving is refused. */
export function initialize(): void {
  document.addEventListener('click', openOutside);
  document.addEventListener('dragover', refuseDrop);
  document.addEventListener('drop', refuseDrop);
}

/** Links with a scheme open as a new window, which the desktop shell hands to the system's browser or refuses. */
function openOutside(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest('a[href]') : null;
  const address = link?.getAttribute('href') ?? '';
  if (!/^[a-z][a-z0-9+.-]*:/i.test(address)) return;
  event.preventDefault();
  window.open(address, '_blank', 'noopener');
}

/** A file dropped on the page would open in place of the program; a photograph's name would land in a text field. */
function refuseDrop(event: DragEvent): void {
  if (event.defaultPrevented || !REFUSED.some((type) => event.dataTransfer?.types.includes(type))) return;
  event.preventDefault();
  if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
}
