import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { SOUND_PREFERENCE } from '../settings/video-sound-card.ts';
import { uploadableAssets } from './upload-locks.ts';

/** Says beside the upload buttons that videos lose their sound on their way. Answers how to look again. */
export function createSoundNote(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  buttons: Element | null,
): () => Promise<void> {
  const title = ui('“Remove sound from videos before upload” is switched on in the settings.');
  const note = element('span', { className: 'sound-note', title, hidden: true }, ui('Videos sent without sound'));
  buttons?.prepend(note);
  const hasSound = () =>
    uploadableAssets(state).some(({ isVideo, technical }) => isVideo && technical?.hasAudio !== false);

  return async () => {
    const isRemoved = hasSound() && (await api.getAppPreference(SOUND_PREFERENCE).catch(() => false)) === true;
    // Others may be selected by now.
    note.hidden = !isRemoved || !hasSound();
  };
}
