/*
 * Opens the workspace and its detached inspector as two stages and carries messages between them
 * in the test process. A call that one page makes is answered by telling the other page something,
 * such as a new selection. `inspector` is set only once `detach` has opened the second page; while
 * it is unset, selections and announcements go no further than the workspace.
 */
import type { InspectorSelection } from '../../src/shared/records/window.ts';
import { type Answers, openStage, type Stage, type StageOptions } from './stage.ts';

export interface TwoWindows {
  workspace: Stage;
  /** Presses "Detach" and answers the new window. */
  detach(options?: StageOptions): Promise<Stage>;
  /** As the main process does for changes of metadata. */
  announce: Stage['tell'];
  close(): Promise<void>;
}

/** The workspace and its detached inspector, linked as the main process links them. */
export async function openTwoWindows(answers: Answers): Promise<TwoWindows> {
  let inspector: Stage | undefined;
  let opened: (selection: InspectorSelection) => void = () => {};
  const workspace: Stage = await openStage({
    answers: {
      ...answers,
      notifyAssetSelection: (selection) => inspector?.tell('onInspectorSelection', selection),
      openDetachedInspector(sourcePath, directory, selectedPaths, selectedAssets) {
        opened({ sourcePath, directory, selectedPaths, selectedAssets });
        return true;
      },
    },
  });

  async function detach(options: StageOptions = {}): Promise<Stage> {
    // The promise puts its `resolve` into `opened` at once, so this has to come before the click.
    // Otherwise the page's call would reach the earlier function and the wait below would not end.
    const selecting = new Promise<InspectorSelection>((resolve) => {
      opened = resolve;
    });
    await workspace.page.locator('#detach-inspector').click();
    const selection = await selecting;
    const query = {
      inspector: '1',
      asset: selection.sourcePath,
      directory: selection.directory,
      selection: JSON.stringify(selection.selectedPaths),
    };
    const stage = await openStage({
      width: 620,
      height: 870,
      ...options,
      query,
      answers: {
        ...answers,
        notifyAssetSelection: (told) => workspace.tell('onInspectorSelection', told),
        requestGalleryNavigation: (key) => workspace.tell('onGalleryNavigation', key),
        async requestInspectorClose() {
          // Cleared before the workspace is told, so that a selection it makes in response is no
          // longer sent to the inspector.
          inspector = undefined;
          await workspace.tell('onInspectorClosed');
        },
      },
    });
    inspector = stage;
    // The query carries paths only; the records in `selectedAssets` arrive by this message, once
    // the page has reported itself ready.
    await stage.tell('onInspectorSelection', selection);
    return stage;
  }

  return {
    workspace,
    detach,
    async announce(name, ...args) {
      const told = [workspace.tell(name, ...args), inspector?.tell(name, ...args)];
      // A window may have been closed meanwhile.
      await Promise.allSettled(told);
    },
    async close() {
      await Promise.all([workspace.close(), inspector?.close()]);
    },
  };
}
