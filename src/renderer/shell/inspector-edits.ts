import type { AssetRecord } from '../../shared/records/asset.ts';
import { FORM_FIELDS } from '../features/metadata/form/form-fields.ts';
import type { MetadataController } from '../features/metadata/types.ts';
import type { WorkspaceContext } from '../runtime/context.ts';
import { activeAsset, takeUpOffer } from '../state/selected-assets.ts';

/** Leaving one of these saves the asset; every other control of the panel saves by itself. */
const SAVED_ON_LEAVING = new Set(FORM_FIELDS.map(({ id }) => id));

/** These have no half-typed state, and what a card says of each agency may follow from them. */
const SAVED_AT_ONCE = new Set(['editorial-input', 'illustration-input', 'ai-generated-input']);
const TYPING_PAUSE_MS = 800;

/**
 * Marks every control of the metadata panel that the user changes (`data-nav-dirty`), and saves the active
 * asset when a marked one is left.
 */
export function watchInspectorEdits(
  { state }: WorkspaceContext,
  panel: HTMLElement,
  metadata: Pick<MetadataController, 'saveMetadataForAsset' | 'keepTypedWords' | 'syncEditorialTitle'>,
): void {
  const saveActiveAsset = () => {
    const asset: AssetRecord | undefined = activeAsset(state);
    if (asset) metadata.saveMetadataForAsset(asset);
  };
  const mark = ({ type, isTrusted, target }: Event) => {
    // The browser's own change event says nothing new, and comes late: the field may show another asset by then.
    if (type === 'change' && isTrusted) return;
    if (!(target instanceof HTMLElement && panel.contains(target))) return;
    target.dataset.navDirty = 'true';
    // Also when there will be nothing to save, as after a keyword that the asset has already.
    takeUpOffer(state, activeAsset(state));
  };
  document.addEventListener('input', mark, true);
  document.addEventListener('change', mark, true);

  let pause: ReturnType<typeof setTimeout>;
  panel.addEventListener('input', ({ target }) => {
    clearTimeout(pause);
    if (!(target instanceof HTMLElement) || !SAVED_ON_LEAVING.has(target.id)) return;
    pause = setTimeout(() => {
      // The page may have ended meanwhile.
      if (globalThis.document?.activeElement !== target || !target.dataset.navDirty) return;
      metadata.keepTypedWords();
      // Leaving the field still writes the file.
      target.dataset.navDirty = 'true';
    }, TYPING_PAUSE_MS);
  });

  // Bubbling, so that the editor of a selection of many can hold the event back.
  panel.addEventListener('focusout', ({ target }) => {
    if (!(target instanceof HTMLElement) || !SAVED_ON_LEAVING.has(target.id) || !target.dataset.navDirty) return;
    delete target.dataset.navDirty;
    saveActiveAsset();
  });

  const editorial = panel.querySelector<HTMLInputElement>('#editorial-input');
  editorial?.addEventListener('change', () => metadata.syncEditorialTitle());
  panel.querySelector('#location-input')?.addEventListener('input', () => {
    if (editorial?.checked) metadata.syncEditorialTitle();
  });
  panel.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLElement) || !SAVED_AT_ONCE.has(target.id)) return;
    delete target.dataset.navDirty;
    saveActiveAsset();
  });
}
