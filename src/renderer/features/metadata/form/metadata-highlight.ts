import { element, setText } from '../../../runtime/elements.ts';

/** Ends the copy, so that the last line of a text that ends with a line break has its height. */
const LINE_HOLDER = '\u200B';

/**
 * Draws what a text box holds beyond `maximum` characters in red. The box's own text is transparent: the user
 * reads a copy of it at the same place. Answers the function that brings the copy up to date.
 */
export function createMetadataHighlight(box: HTMLTextAreaElement, maximum: number): () => void {
  const within = element('span');
  const beyond = element('span', { className: 'metadata-over-limit' });
  const mirror = element(
    'span',
    { className: 'metadata-highlight-mirror', 'aria-hidden': 'true', translate: 'no' },
    within,
    beyond,
    LINE_HOLDER,
  );
  const wrap = element('span', { className: 'metadata-highlight-wrap' });
  box.replaceWith(wrap);
  wrap.append(mirror, box);

  const followScroll = () => {
    mirror.scrollTop = box.scrollTop;
  };

  function refresh(): void {
    const characters = [...box.value];
    setText(within, characters.slice(0, maximum).join(''));
    setText(beyond, characters.slice(maximum).join(''));
  }

  box.addEventListener('input', () => {
    refresh();
    // The box has scrolled to the cursor already; a text that the page puts in is at its top, like its copy.
    followScroll();
  });
  box.addEventListener('scroll', followScroll);
  box.addEventListener('blur', () => box.setSelectionRange(box.selectionEnd, box.selectionEnd));
  box.addEventListener('keydown', (event) => {
    const isSelectAll = event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey) && !event.altKey;
    if (!isSelectAll) return;
    event.preventDefault();
    event.stopPropagation();
    box.select();
  });
  refresh();
  return refresh;
}
