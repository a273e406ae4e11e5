import { element, icon } from '../../runtime/elements.ts';

/** What stands around the text inside the button. */
const EDGES = 22;

/** Gives the Sort button a sign that stands in for its text where the row has no room for it. */
export function fitSortButton(row: HTMLElement, button: HTMLElement, selectionCount: HTMLElement): void {
  const text = element('span', {}, button.textContent);
  button.replaceChildren(icon('sort'), text);
  const leftEdge = (node: HTMLElement) => node.getBoundingClientRect().left;
  const observer = new ResizeObserver(() => {
    const first = selectionCount.hidden ? button : selectionCount;
    const room = leftEdge(first) - leftEdge(row) + button.offsetWidth;
    button.classList.toggle('sign-only', text.offsetWidth + EDGES > room);
  });
  for (const node of [...row.children, text]) observer.observe(node);
  observer.observe(row);
}
