/*
 * Keeps short-lived hints per asset and field and draws them on the labels of the active asset. A
 * running timer is itself the record that a hint exists; `sync` derives the labels from the
 * timers, and showing, clearing and expiry each end with it. Nothing here watches the selection,
 * so `sync` has to be called when another asset is shown.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';

const HINT_MS = 12_000;

interface InferenceHints {
  show(asset: AssetRecord, fields: readonly string[]): void;
  clear(asset: AssetRecord, fields: readonly string[]): void;
  /** Marks the fields of the asset that is shown now. */
  sync(): void;
}

/** Says for a while, at the field itself, what a generation could not find out about a video. */
export function createInferenceHints(
  { state }: Pick<WorkspaceContext, 'state'>,
  labels: Readonly<Record<string, HTMLElement>>,
): InferenceHints {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  // With the asset in the key, a hint for a video not on show waits for it, while its time runs
  // on.
  const hintKey = (asset: AssetRecord, field: string) => `${assetKey(asset)}:${field}`;

  function end(key: string): void {
    clearTimeout(timers.get(key));
    timers.delete(key);
  }

  function sync(): void {
    const asset = activeAsset(state);
    for (const [field, label] of Object.entries(labels)) {
      const hasHint = asset?.isVideo === true && timers.has(hintKey(asset, field));
      label.classList.toggle('not-inferred', hasHint);
      const hint = label.querySelector('.inference-hint');
      // An existing hint element is kept, so repeated calls do not add a second one.
      if (!hasHint) hint?.remove();
      else if (!hint) label.append(element('span', { className: 'inference-hint' }, ui('Could not be inferred')));
    }
  }

  return {
    sync,
    show(asset, fields) {
      for (const field of fields.filter((name) => name in labels)) {
        const key = hintKey(asset, field);
        // Without this, the older timer would still fire and end the renewed hint too early.
        end(key);
        const timer = setTimeout(() => {
          end(key);
          sync();
        }, HINT_MS);
        timers.set(key, timer);
      }
      sync();
    },
    clear(asset, fields) {
      for (const field of fields) end(hintKey(asset, field));
      sync();
    },
  };
}
