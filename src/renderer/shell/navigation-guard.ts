/** Keeps the page in place: its subscriptions would end with it, even when leaving is refused. */
export function initialize(): void {
  document.addEventListener('click', openOutside);
  document.addEventListener('dragover', refuseFiles);
  document.addEventListener('drop', refuseFiles);
}

/** Links with a scheme open as a new window, which the desktop shell hands to the system's browser or refuses. */
function openOutside(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest('a[href]') : null;
  const address = link?.getAttribute('href') ?? '';
  if (!/^[a-z][a-z0-9+.-]*:/i.test(address)) return;
  event.preventDefault();
  window.open(address, '_blank', 'noopener');
}

/** A file dropped on the page would open in place of the program. */
function refuseFiles(event: DragEvent): void {
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
  event.preventDefault();
  event.dataTransfer.dropEffect = 'none';
}
