import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';

/** Fewer files are saved before anybody could read a message. */
const WORTH_SHOWING = 20;
const REDRAW_MS = 100;

export interface SaveProgress {
  expect(files: number): void;
  countOne(): void;
}

/** Shows how many files are still to be written, for all running changes together. */
export function createSaveProgress(): SaveProgress {
  // Screen readers follow a progress bar at their own pace; as a status, each number would be read out.
  const text = element('span', { id: 'save-progress-text' });
  const bar = element('progress', { 'aria-labelledby': text.id });
  const box = element('div', { className: 'save-progress', hidden: true }, text, bar);
  let total = 0;
  let done = 0;
  let isDue = false;

  function draw(): void {
    isDue = false;
    box.hidden = total <= WORTH_SHOWING;
    if (box.hidden) return;
    if (!box.isConnected) document.querySelector('.app-shell')?.append(box);
    text.textContent = ui`Saving ${done} of ${total} changes…`;
    Object.assign(bar, { max: total, value: done });
  }

  function drawSoon(): void {
    if (!isDue) setTimeout(draw, REDRAW_MS);
    isDue = true;
  }

  return {
    expect(files) {
      total += files;
      drawSoon();
    },
    countOne() {
      done += 1;
      if (done >= total) total = done = 0;
      drawSoon();
    },
  };
}
