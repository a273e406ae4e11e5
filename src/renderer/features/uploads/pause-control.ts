/*
 * Stops and resumes uploads with one button and shows the state wherever the user may look for it.
 * Both load and a click pass the api's answer to show, which keeps it in isPaused and repaints the
 * button, the note, the page and the sidebar link together. Until load has been answered, the look
 * is that of running uploads.
 */
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, icon, setText } from '../../runtime/elements.ts';
import { reasonOf } from './entry-texts.ts';
import { GETTY } from './queue-entry.ts';

const READING_MS = 8000;

/** The button that stops and resumes all uploads, and everything that tells of it. */
export function createPauseControl(
  { api, bindings }: Pick<WorkspaceContext, 'api' | 'bindings'>,
  whenChanged: () => void,
) {
  const { showMoveToast } = bindings;
  const button = element('button', { type: 'button', className: 'button' });
  const note = element(
    'div',
    { className: 'upload-paused-note' },
    icon('pause'),
    element('b', {}, ui('Uploads are paused')),
    element('p', {}, ui('Nothing will be uploaded, including planned items, until you resume uploads.')),
  );
  let isPaused = false;

  const control = {
    button,
    note,
    /** Set once it is built. */
    page: null as HTMLElement | null,
    async load(): Promise<void> {
      show(await api.getUploadsPaused());
    },
  };

  // The page is optional here, since show(false) already runs while the control is being built and
  // page is still null; a page set later gets its class with the next call.
  function show(paused: boolean): void {
    isPaused = paused;
    setText(button, paused ? ui('Resume uploads') : ui('Pause uploads'));
    button.title = paused ? ui('Uploads are paused') : ui('Pause upload queue processing');
    button.setAttribute('aria-pressed', String(paused));
    button.classList.toggle('primary', paused);
    note.hidden = !paused;
    control.page?.classList.toggle('paused', paused);
    const link = document.querySelector('.sidebar-page-link[data-page="upload-queue"]');
    link?.classList.toggle('paused', paused);
    link?.querySelector('use')?.setAttribute('href', paused ? '#icon-pause' : '#icon-upload');
  }

  button.addEventListener('click', async () => {
    button.disabled = true;
    try {
      // Asked before the pause is sent, so that the list tells what was in flight when the button
      // was pressed; a resume needs no list and skips the request.
      const running = isPaused ? [] : await api.getUploadJobs({ stages: ['uploading'] });
      // From here on isPaused holds the new state, on which the choice of message below relies.
      show(await api.setUploadsPaused(!isPaused));
      whenChanged();
      // Its web site takes what it has begun, whether anybody watches or not.
      if (isPaused && running.some(({ agency }) => agency === GETTY))
        showMoveToast(
          ui('Uploads are paused. Getty Images still takes the files that it has begun to receive.'),
          READING_MS,
        );
      else showMoveToast(isPaused ? ui('Upload queue paused.') : ui('Upload queue resumed.'));
    } catch (error) {
      showMoveToast(reasonOf(error, ui('Could not change upload state.')));
    } finally {
      button.disabled = false;
    }
  });
  show(false);
  return control;
}
