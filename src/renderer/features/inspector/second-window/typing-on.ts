import { TEXT_PLACES } from '../preview-key.ts';

/** Longer than between two letters of one sentence. */
const PAUSE_MS = 700;

/**
 * When the gallery goes on by itself while the user writes here, after a slow move, the rest of the sentence is not
 * meant for the asset that comes. The answered function drops what is typed from then on until the next pause.
 */
export function createTypingStop(): () => void {
  let lastKey = Number.NEGATIVE_INFINITY;
  let isStopped = false;

  window.addEventListener(
    'keydown',
    (event) => {
      const now = performance.now();
      isStopped &&= now - lastKey < PAUSE_MS;
      lastKey = now;
      if (!isStopped) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
  return () => {
    // Whoever has chosen the asset in the gallery has the focus there.
    isStopped = document.hasFocus() && performance.now() - lastKey < PAUSE_MS;
  };
}

/**
 * Whoever types where nothing can be written, as after the last asset or while words are being generated, gives no
 * commands: the spaces, tabs and line ends of that text do nothing.
 */
export function ignoreStrayText(): void {
  let lastKey = Number.NEGATIVE_INFINITY;

  window.addEventListener(
    'keydown',
    (event) => {
      const { key, target } = event;
      const isCommand = event.ctrlKey || event.metaKey || event.altKey;
      if (isCommand || (target instanceof Element && target.closest(TEXT_PLACES))) return;
      const now = performance.now();
      const isBetweenWords = [' ', 'Tab', 'Enter'].includes(key) && now - lastKey < PAUSE_MS;
      if (isBetweenWords || (key.length === 1 && key !== ' ')) lastKey = now;
      if (!isBetweenWords) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}
