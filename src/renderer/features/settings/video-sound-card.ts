import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { createStatusLine, reportSave } from './status-line.ts';

export const SOUND_PREFERENCE = 'metadata.removeVideoAudioBeforeUpload';

/** The choice whether videos are uploaded as copies without their sound. */
export function createVideoSoundCard({ actions, api }: Pick<WorkspaceContext, 'actions' | 'api'>): HTMLElement {
  const title = ui('Remove sound from videos before upload');
  const status = createStatusLine();
  const choice = element('input', {
    type: 'checkbox',
    role: 'switch',
    id: 'remove-video-audio-before-upload',
    'aria-label': title,
  });
  let isTouched = false;

  async function load(): Promise<void> {
    try {
      const stored = await api.getAppPreference(SOUND_PREFERENCE);
      if (!isTouched) choice.checked = stored === true;
    } catch (error) {
      status.say(ui`Could not load the setting: ${errorText(error)}`, 'error');
    }
  }

  choice.addEventListener('change', async () => {
    isTouched = true;
    choice.disabled = true;
    const { checked } = choice;
    const isSaved = await reportSave(status, ui('Could not save the setting.'), () =>
      api.saveAppPreference(SOUND_PREFERENCE, checked),
    );
    if (!isSaved) choice.checked = !checked;
    choice.disabled = false;
    // The note beside the upload buttons follows.
    actions.renderAgencies();
  });
  void load();

  return element(
    'section',
    { className: 'setting-card' },
    element('h2', {}, title),
    element(
      'p',
      {},
      ui(
        'Uploads a temporary copy without audio. Your original video stays unchanged. Make sure there is enough disk space available as this option will temporarily duplicate your videos.',
      ),
    ),
    element('div', { className: 'setting-control' }, status.node, choice),
  );
}
