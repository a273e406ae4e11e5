/*
 * Runs the dialog that gives many files numbered names. Opening it starts reading the library's
 * file names, and ticking the box for all files starts listing the folder; both answers arrive
 * while the user types. Each change goes through `update`, which works out the names, checks them,
 * draws the preview and decides whether the button can be pressed. `rename` relies on that
 * decision, then sends paths and pattern to the api and has the view follow the new paths.
 */
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { removeAfter } from '../../runtime/place-children.ts';
import { selectedAssets } from '../../state/selected-assets.ts';
import type { StatusLine } from '../settings/status-line.ts';
import { checkNames, type NamedFile, proposedNames, type TakenNames, takenNames } from './rename-rules.ts';

/** What is being read while the user types: nothing yet, the answer, or why there is none. */
type Reading<Value> = { value: Value | null; error: string };

const FIRST_NUMBER = 2001;
/**
 * Shared as the starting value of both readings, so it must not be changed; `open` and
 * `listFolder` make objects of their own to fill in.
 */
const notRead = { value: null, error: '' };
/**
 * Compares digits as numbers and ignores case, so IMG_2 comes before IMG_10.
 */
const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

/** New names for many files at once, shown and checked before anything happens. */
export function connectRenameDialog(context: WorkspaceContext, status: StatusLine): void {
  const { api, bindings, extensions, state } = context;
  const find = <E extends HTMLElement>(id: string) => document.getElementById(id) as E;
  const dialog = find<HTMLDialogElement>('rename-files-dialog');
  // The page may lack the dialog, in which case nothing is connected.
  if (!dialog) return;
  const form = find<HTMLFormElement>('rename-files-form');
  const all = find<HTMLInputElement>('rename-all-files');
  const prefix = find<HTMLInputElement>('rename-prefix');
  const suffix = find<HTMLInputElement>('rename-suffix');
  const start = find<HTMLInputElement>('rename-start');
  const confirm = find<HTMLButtonElement>('rename-confirm');
  const warnings = find('rename-preview-errors');
  const preview = createPreview(find('rename-preview'));

  let library: Reading<TakenNames> = notRead;
  let listing: Reading<NamedFile[]> = notRead;
  let isRenaming = false;
  /** Why the last attempt came to nothing, until something is changed. */
  let refusal = '';

  // The order of this list decides the numbers: the first file gets the start number. Until the
  // folder is listed, the choice of all files gives an empty list, which keeps the button
  // disabled.
  function filesToRename(): readonly NamedFile[] {
    if (all.checked) return listing.value ?? [];
    return selectedAssets(state).filter(({ path, unavailable }) => path && !unavailable);
  }

  function update(): void {
    const files = filesToRename();
    // The preview needs a usable number even while the field is being edited: an empty field or 0
    // shows names from 2001, and -5 shows them from 1. The button is judged by the raw field
    // further down, so none of these can be submitted.
    const pattern = {
      prefix: prefix.value,
      suffix: suffix.value,
      start: Math.max(1, Number(start.value) || FIRST_NUMBER),
    };
    const proposed = proposedNames(files, pattern);
    // This includes the files being renamed; `checkNames` gets them as well and can tell a file's
    // own name from a foreign one.
    const inFolder = takenNames(state.assets.items.filter(({ path }) => path));
    const check = checkNames(files, proposed, inFolder, library.value);

    setText(
      find('rename-files-summary'),
      files.length === 1
        ? ui('1 file will be renamed. File extensions are preserved.')
        : ui`${files.length} files will be renamed. File extensions are preserved.`,
    );
    // A failed listing matters only while all files are chosen; a selection can still be renamed.
    const listingError = all.checked ? listing.error : '';
    const libraryError = library.error && ui`${library.error} Rename is disabled until the check succeeds.`;
    // Empty strings drop out here, so each source of a warning can simply give '' when it has
    // nothing to say.
    showWarnings([refusal, ...check.warnings, listingError, libraryError].filter(Boolean));
    preview.show(files, proposed, check.objections, [
      all.checked && !listing.value && !listing.error && ui('Loading every media file in this folder…'),
      files.length > 0 &&
        !library.value &&
        !library.error &&
        ui('Checking proposed names against the library database…'),
    ]);
    const number = Number(start.value);
    // A library that has not been read yet blocks the rename just as a failed reading does,
    // because `library.value` is null in both cases. The refusal of an earlier attempt does not
    // block, so the user can try again.
    const isReady = files.length > 0 && library.value && check.warnings.length === 0 && !listingError;
    confirm.disabled =
      isRenaming || !isReady || !state.workspace.currentDirectory || !Number.isInteger(number) || number < 1;
  }

  function showWarnings(texts: readonly string[]): void {
    const lines = texts.map((text) => element('p', {}, `⚠ ${text}`));
    warnings.replaceChildren(...(lines.length > 0 ? [element('strong', {}, ui('Warnings')), ...lines] : []));
  }

  async function open(): Promise<void> {
    all.checked = false;
    refusal = '';
    listing = notRead;
    if (!state.workspace.currentDirectory) {
      status.say(ui('Open a folder in the library first.'), 'error');
      return;
    }
    // The list may hold files of many folders; the folder behind it is not in sight.
    all.disabled = state.workspace.showingToRevise;
    prefix.value = '';
    suffix.value = '';
    start.value = String(FIRST_NUMBER);
    // The object also marks this opening. If the dialog is opened again before the answer comes,
    // `library` holds a newer object, and the comparison at the end keeps the late answer from
    // redrawing.
    const reading: Reading<TakenNames> = { value: null, error: '' };
    library = reading;
    // Called before the dialog appears, so that it does not show the files and warnings of last
    // time.
    update();
    dialog.showModal();
    prefix.focus();
    try {
      const answer = await api.getAllAssetFilenames();
      if (!answer.ok) throw new Error(answer.error);
      reading.value = takenNames(answer.filenames);
    } catch (error) {
      reading.error = errorText(error) || ui('Could not check filenames in the library database.');
    }
    if (library === reading) update();
  }

  async function listFolder(): Promise<void> {
    const reading: Reading<NamedFile[]> = { value: null, error: '' };
    // Replaced on unticking too, so that a listing still under way can no longer reach the
    // preview.
    listing = reading;
    update();
    const { currentDirectory } = state.workspace;
    if (!all.checked || !currentDirectory) return;
    try {
      const answer = await api.getFolderMediaFiles(currentDirectory);
      if (!answer.ok) throw new Error(answer.error);
      // Sorted by name, since this order becomes the order of the numbers.
      reading.value = answer.assets.toSorted((one, other) => byName.compare(one.name, other.name));
    } catch (error) {
      reading.error = errorText(error) || ui('Could not list files in this folder.');
    }
    if (listing === reading) update();
  }

  async function rename(): Promise<void> {
    // The selection may have changed since the last update, so the button's state is worked out
    // again before it is trusted. During a running rename it stays disabled, which makes a second
    // submit return here.
    update();
    const files = filesToRename();
    if (confirm.disabled || files.length === 0) return;
    isRenaming = true;
    confirm.disabled = true;
    setText(confirm, ui('Renaming…'));
    status.clearError();
    try {
      const paths = files.map(({ path }) => path);
      // The new names are not sent, only the pattern. The paths go in the order of the preview,
      // and the affixes are trimmed.
      const answer = await api.renameAssets(paths, prefix.value.trim(), Number(start.value), suffix.value.trim());
      if (!answer.ok) throw new Error(answer.error || ui('The selected files could not be renamed.'));
      const { renamed } = answer;
      dialog.close();
      status.say(renamed.length === 1 ? ui('Renamed 1 file.') : ui`Renamed ${renamed.length} files.`);
      // A true answer means that the view has already been reopened, so the folder is not loaded a
      // second time. Otherwise it is selected again with the set of new paths.
      const isReopened = await extensions.ferlaneRemapToReviseAssetPaths?.(renamed);
      const { currentDirectory } = state.workspace;
      if (!isReopened && currentDirectory) {
        await bindings.selectTreeFolder(currentDirectory, false, true, new Set(renamed.map(({ to }) => to)));
      }
    } catch (error) {
      // Kept for `update`, which repeats it among the warnings until one of the fields is edited.
      refusal = errorText(error) || ui('Could not rename the selected files.');
      status.say(refusal, 'error');
    }
    // Must come before `update`, which would otherwise leave the button disabled.
    isRenaming = false;
    setText(confirm, ui('Rename files'));
    update();
  }

  document.getElementById('rename-files-button')?.addEventListener('click', () => void open());
  document.getElementById('rename-cancel')?.addEventListener('click', () => dialog.close());
  all.addEventListener('change', () => void listFolder());
  for (const field of [prefix, suffix, start]) {
    field.addEventListener('input', () => {
      refusal = '';
      update();
    });
  }
  form.addEventListener('submit', (event) => {
    // Without this the browser would submit the form itself; renaming is left to `rename`.
    event.preventDefault();
    void rename();
  });
}

/** The old and new names. While the files stay the same, only new names that differ are written. */
function createPreview(list: HTMLElement) {
  const notes = element('li', { className: 'rename-notes', translate: 'yes' });
  let shown: readonly NamedFile[] = [];
  let rows: { node: HTMLElement; name: HTMLElement }[] = [];

  function createRow({ name }: NamedFile) {
    const proposal = element('b');
    const arrow = element('i', { 'aria-hidden': 'true' }, '→');
    return { node: element('li', {}, element('span', { title: name }, name), arrow, proposal), name: proposal };
  }

  return {
    show(
      files: readonly NamedFile[],
      proposed: readonly string[],
      objections: ReadonlyMap<string, string>,
      texts: readonly (string | false)[],
    ): void {
      // Files are compared by identity and position, so a reloaded record or a new order also
      // rebuilds the rows.
      if (files.length !== shown.length || files.some((file, index) => file !== shown[index])) {
        rows = files.map(createRow);
        list.replaceChildren(...rows.map(({ node }) => node));
        shown = [...files];
      }
      for (const [index, { node, name }] of rows.entries()) {
        const text = proposed[index] ?? '';
        const objection = objections.get(text.toLowerCase());
        node.classList.toggle('needs-attention', objection !== undefined);
        const mark = objection && element('sup', { title: objection, translate: 'yes' }, '⚠');
        // The objection is part of the key, so a name that stays the same is still redrawn when
        // its warning appears, changes or goes.
        if (name.dataset.shown === text + objection) continue;
        name.dataset.shown = text + objection;
        name.replaceChildren(text, ...(mark ? [' ', mark] : []));
      }
      const lines = texts.filter((text) => text !== false);
      notes.replaceChildren(...lines.map((text) => element('p', {}, text)));
      removeAfter(list, rows.length);
      // Rebuilding the rows also removes the notes from the list, so they are appended anew
      // whenever there is something to say.
      if (lines.length > 0) list.append(notes);
    },
  };
}
