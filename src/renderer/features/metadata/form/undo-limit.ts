import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { WorkspaceState } from '../../../state/workspace-state.ts';

type TextControl = HTMLInputElement | HTMLTextAreaElement;

/** What was typed into a control for one asset, or for one selection of many. */
interface Typing {
  asset: AssetRecord | undefined;
  /** Until its details are read, fields are empty that may hold words in its file. */
  isRead: boolean;
  selected: number;
  /** The control's text before it. */
  before: string;
}

interface History {
  done: Typing[];
  undone: Typing[];
  /** What the user's last step has left; anything else was put there by the program. */
  text: string;
}

/**
 * The browser's undo list knows nothing of assets: without this, Ctrl+Z would put the words of the last photo into the
 * one that is shown now. It reaches back to the moment at which that was shown.
 */
export function limitUndo(state: Pick<WorkspaceState, 'assets' | 'selection'>, panel: HTMLElement): void {
  const histories = new Map<TextControl, History>();
  let before = '';

  function current(): Omit<Typing, 'before'> {
    const asset = activeAsset(state);
    return { asset, isRead: asset?.detailsLoaded !== false, selected: state.selection.indexes.size };
  }

  function isForCurrent(typing: Typing | undefined): boolean {
    const { asset, isRead, selected } = current();
    return typing?.asset === asset && typing?.isRead === isRead && typing.selected === selected;
  }

  function historyOf(control: TextControl): History {
    const history = histories.get(control) ?? { done: [], undone: [], text: control.value };
    histories.set(control, history);
    return history;
  }

  panel.addEventListener('beforeinput', (event) => {
    const { inputType, target } = event;
    if (!isTextControl(target)) return;
    before = target.value;
    const { done, undone, text } = historyOf(target);
    const steps = { historyUndo: done, historyRedo: undone }[inputType];
    if (steps && !(text === target.value && isForCurrent(steps.at(-1)))) event.preventDefault();
  });

  // Nor does the list know of places: from the words of a photo it would go on to the last search, and hide the photo.
  document.addEventListener('beforeinput', (event) => {
    const { inputType, target } = event;
    const focused = document.activeElement;
    const isElsewhere = isTextControl(focused) && panel.contains(focused) !== panel.contains(target as Node);
    if (isElsewhere && inputType.startsWith('history')) event.preventDefault();
  });

  // Once many have got what was typed, the text before it is that of none of them. Their editor holds these events back.
  const forgetTypedForMany = () => {
    if (state.selection.indexes.size > 1) histories.clear();
  };
  for (const type of ['change', 'focusout']) document.addEventListener(type, forgetTypedForMany, true);

  panel.addEventListener('input', (event) => {
    const { target } = event;
    if (!event.isTrusted || !isTextControl(target)) return;
    const history = historyOf(target);
    const { done, undone } = history;
    const { inputType } = event as InputEvent;
    history.text = target.value;
    const last = done.at(-1);
    if (inputType === 'historyUndo') {
      if (last) undone.push(last);
      if (last?.before === target.value) done.pop();
      return;
    }
    if (inputType === 'historyRedo') undone.pop();
    else for (const each of histories.values()) each.undone.length = 0;
    if (!isForCurrent(last)) done.push({ ...current(), before });
  });
}

/** Those with an undo list. */
const isTextControl = (target: EventTarget | null): target is TextControl =>
  target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && target.type !== 'checkbox');
