import type { WorkspaceContext } from '../../../runtime/context.ts';
import { passField } from '../../../shell/field-steps.ts';
import type { GalleryController } from '../../gallery/types.ts';
import type { MetadataSaves } from '../../metadata/types.ts';
import type { SelectionController } from '../../selection/types.ts';
import { connectPreviewKey } from '../preview-key.ts';
import { connectPreviewToggle } from '../preview-toggle.ts';
import { connectMetadataUpdates, type MetadataUpdateDependencies } from './metadata-updates.ts';
import { createOriginalViewer } from './original-viewer.ts';
import { connectSelectionExchange, type SelectionExchangeDependencies } from './selection-exchange.ts';
import { readStartSelection } from './start-selection.ts';
import { ignoreStrayText } from './typing-on.ts';
import { connectViewerSteps } from './viewer-steps.ts';
import { addWindowToolbar } from './window-toolbar.ts';

/** Live accessors: each value is read when it is used. */
export interface InspectorSyncDependencies
  extends SelectionExchangeDependencies,
    MetadataUpdateDependencies,
    Pick<SelectionController, 'allowAssetArrowNavigation' | 'commitPendingInspectorEditBeforeAssetNavigation'>,
    Pick<MetadataSaves, 'sendLastSaves'>,
    Pick<GalleryController, 'openOriginalAsset' | 'openSelectedVideoFullscreen' | 'exitActiveFullscreen'> {}

/** Keeps the two windows that show the inspector in step, and makes the page's viewer for full-size pictures. */
export function createInspectorSync(
  context: WorkspaceContext,
  deps: InspectorSyncDependencies,
): { originalViewer: HTMLDialogElement } {
  addWindowToolbar(context, deps);
  connectPreviewToggle(context);
  connectSelectionExchange(context, deps);
  connectMetadataUpdates(context, deps);
  readStartSelection(context, deps.inspectorPopout);
  ignoreStrayText();
  // What is being typed when a window closes has been left by nobody.
  window.addEventListener('beforeunload', () => {
    passField();
    deps.sendLastSaves(deps.commitPendingInspectorEditBeforeAssetNavigation);
  });

  const originalViewer = createOriginalViewer(context, deps);
  const { openActiveAsset } = connectPreviewKey(context, deps, originalViewer);
  connectViewerSteps(context, deps, originalViewer, openActiveAsset);
  return { originalViewer };
}
