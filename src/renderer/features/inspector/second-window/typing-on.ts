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
