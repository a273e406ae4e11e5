/*
 * Turns the selected assets and their ticked agencies into upload jobs, at once or for a chosen
 * time. Both buttons go through `begin`, which waits for a pending repeat permission, builds the
 * request with `selectedRequest` and hands it on: straight to `send`, or into `planned` until the
 * date dialog is submitted. `send` judges the request anew with `filesToQueue`, since statuses and
 * connections may have changed meanwhile, leaves out exclusive conflicts, queues the rest and
 * tells in a toast how much went in and what stayed out. `isBusy` is shared with the upload locks,
 * so that both buttons are disabled while a send runs.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { isExclusive, selectionConflict, selectionMessage } from '../../../shared/rules/exclusive-agencies.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import { createDateDialog } from './date-dialog.ts';
import { reasonOf } from './entry-texts.ts';
import { createLeftOut, type LeftOut } from './left-out.ts';
import { permitSendingAgain } from './send-again.ts';
import { createSoundNote } from './sound-note.ts';
import { ACTIVE_STAGES, createUploadLocks, includedFor, uploadableAssets } from './upload-locks.ts';

/** One selected asset with the agencies to try. */
interface UploadRequestItem {
  asset: AssetRecord;
  agencies: string[];
}

interface UploadRequest {
  items: UploadRequestItem[];
  /** Also the assets that have no agency to go to. */
  selected: AssetRecord[];
}

/**
 * Tells whether an agency can be reached for this asset; photos and videos may get different
 * answers for the same agency.
 */
type ConnectionCheck = (asset: AssetRecord, agency: string) => boolean;

const HOUR_MS = 3_600_000;
/**
 * How long the closing message stays when it carries reasons, which take longer to read than the
 * bare count.
 */
const READING_MS = 15_000;

/** The buttons "Upload now" and "Schedule upload" below the inspector's agency list. */
export function initialize(context: WorkspaceContext): void {
  const schedule = document.querySelector<HTMLButtonElement>('#schedule-upload');
  const now = document.querySelector<HTMLButtonElement>('#upload-now');
  if (schedule && now) connect(context, { schedule, now });
}

function connect(context: WorkspaceContext, buttons: { schedule: HTMLButtonElement; now: HTMLButtonElement }): void {
  const { actions, api, bindings, extensions, state } = context;
  const { showMoveToast } = bindings;
  const translate = (text: string) => extensions.translateText?.(text) ?? text;
  let isBusy = false;
  // Filled when the dialog opens and read when it is submitted: the plan covers the assets that
  // were selected at the click, not those selected by then.
  let planned: UploadRequest | null = null;
  const locks = createUploadLocks(context, buttons, () => isBusy);

  const showSoundNote = createSoundNote(context, buttons.now.parentElement);

  const counts = element('ul', { className: 'schedule-agencies', 'aria-label': ui('Assets per agency') });
  const dialog = createDateDialog({
    id: 'schedule-upload',
    title: ui('Schedule upload'),
    submitLabel: ui('Plan upload'),
    content: counts,
    failure: ui('Could not add the upload.'),
    // The dialog gets the answer of `send`: true once the files were handed over, false when that
    // failed or nothing is planned.
    submit: async (time) => planned !== null && send(planned, time),
  });

  // The drawing runs first, because the locks are set on the agency controls that are in the page
  // at that moment; controls drawn afterwards would come up unlocked.
  actions.extend('renderAgencies', (render) => () => {
    render();
    void locks.check();
    void showSoundNote();
  });
  extensions.refreshFerlaneUploadLocks = locks.check;
  void locks.check();
  buttons.now.addEventListener('click', () => void begin((request) => send(request, null)));
  buttons.schedule.addEventListener('click', () => {
    void begin((request) => {
      planned = request;
      counts.replaceChildren(...countRows(request));
      // The dialog starts at one hour from now.
      dialog.open(new Date(Date.now() + HOUR_MS));
    });
  });

  /** Hands the selection over, once a repeat upload that the user has just confirmed is permitted. */
  async function begin(proceed: (request: UploadRequest) => unknown): Promise<void> {
    try {
      await repeatIsPermitted();
      const isAgain = buttons.now.dataset.again === 'true';
      // Concerns "Send again…" alone: the locks set the flag in `showButtons`, and while it is set
      // the schedule button is disabled. The request is built after this answer, so it sees the
      // statuses as the permission left them.
      if (isAgain && !(await permitSendingAgain(context, uploadableAssets(state)))) return;
      await proceed(selectedRequest());
    } catch (error) {
      showMoveToast(reasonOf(error, ui('Could not add the upload.')));
    }
  }

  async function repeatIsPermitted(): Promise<void> {
    const pending = extensions.ferlaneDuplicateAuthorizationPending;
    if (!pending) return;
    const isPermitted = await pending;
    // Other code may have put a newer promise there during the wait; that one has to stay for the
    // next click, so the slot is cleared only if it still holds the promise awaited here.
    if (extensions.ferlaneDuplicateAuthorizationPending === pending)
      delete extensions.ferlaneDuplicateAuthorizationPending;
    if (isPermitted) return;
    throw new Error(
      ui('The confirmed repeat-upload permission could not be saved. Reset the delivery status and confirm again.'),
    );
  }

  const targetsOf = (asset: AssetRecord) => bindings.getSelectedUploadTargets(asset, includedFor(context, asset));

  function selectedRequest(): UploadRequest {
    // The shown asset itself needs a path; other selected assets that have one do not make up for
    // it.
    if (!activeAsset(state)?.path) throw new Error(ui('Select an asset in a folder first.'));
    const assets = uploadableAssets(state);
    const items = assets
      .map((asset) => {
        // An asset ticked for A and B that can go only to A gets `[A]`. One that can go to neither
        // is dropped from `items` below but stays in `selected`, so the closing message still
        // counts it, as in 1/2.
        return {
          asset,
          agencies: [...targetsOf(asset)].filter((agency) => bindings.assetCanUploadToAgency(asset, agency)),
        };
      })
      .filter(({ agencies }) => agencies.length > 0);
    if (items.length === 0) {
      const reasons = notedReasons(assets).sentences().trim();
      throw new Error(reasons || ui('None of the selected agencies are enabled for these assets.'));
    }
    return { items, selected: assets };
  }

  /**
   * What keeps the assets from the agencies that get others of them. Nobody has to satisfy an agency to which nothing
   * goes, and a tick that the user has taken away needs no word.
   */
  function notedReasons(assets: readonly AssetRecord[], isConnected: ConnectionCheck = () => true): LeftOut {
    const leftOut = createLeftOut(translate);
    // The agencies ticked for at least one of the assets. With A and B ticked, a reason at C is
    // passed over; with nothing ticked there is nothing to narrow by, and the reasons at all
    // included agencies are gathered.
    const ticked = new Set(assets.flatMap((asset) => [...targetsOf(asset)]));
    for (const asset of assets) {
      for (const agency of includedFor(context, asset)) {
        const isUsed = (ticked.size === 0 || ticked.has(agency)) && isConnected(asset, agency);
        const reason = isUsed && !bindings.isDeselected(asset, agency) ? bindings.statusReason(asset, agency) : '';
        if (reason) leftOut.add(asset, agency, reason);
      }
    }
    return leftOut;
  }

  function countRows({ items }: UploadRequest): HTMLElement[] {
    return bindings.agencyNames.flatMap((agency) => {
      // Counts what would really go out: of three assets chosen for an agency, one of which no
      // longer has the status "To upload", the row says 2. An agency with a count of 0 gets no
      // row.
      const count = items.filter(
        ({ asset, agencies }) =>
          agencies.includes(agency) && bindings.agencyDeliveryStatus(asset, agency) === 'To upload',
      ).length;
      if (count === 0) return [];
      const text = count === 1 ? ui('1 asset') : ui`${count} assets`;
      return [element('li', {}, element('span', { translate: 'no' }, agency), element('span', {}, text))];
    });
  }

  /** Answers false when nothing was decided about the assets. */
  async function send({ items, selected }: UploadRequest, time: Date | null): Promise<boolean> {
    // Set and applied before the first await, so that a second click cannot start another send
    // while the files are still being looked at.
    isBusy = true;
    locks.apply();
    // The files of one plan share a batch id. Without a time neither field is passed.
    const plan = time ? { scheduledAt: time.toISOString(), batchId: crypto.randomUUID() } : {};
    try {
      const { ready, leftOut } = await filesToQueue(items, selected);
      const files = withoutConflicts(ready);
      const named = files.map(({ asset, agencies }) => ({ sourcePath: asset.path, agencies }));
      // The answers are matched by place below: `scheduled[0]` has to belong to `files[0]`. With
      // no file left nothing is asked, and the message reads 0 of the selection with the reasons
      // behind it.
      const scheduled = files.length > 0 ? await api.scheduleUploadJobs({ files: named, ...plan }) : [];
      for (const [place, { asset }] of files.entries()) {
        for (const { agency, reason } of scheduled[place]?.refusals ?? []) leftOut.add(asset, agency, reason);
      }
      // Counts files, not jobs: an asset queued for three agencies adds 1, one refused by all of
      // them adds 0.
      const queued = scheduled.filter(({ jobs }) => jobs.length > 0).length;
      actions.renderGrid();
      void extensions.refreshFerlaneUploadQueue?.();
      const text = time
        ? ui`${queued}/${selected.length} selected items added to the scheduled upload queue.`
        : ui`${queued}/${selected.length} selected items moved to the upload queue.`;
      // Asked only for an immediate upload that queued something; a planned one has to wait
      // anyway.
      const isHeld = time === null && queued > 0 && (await api.getUploadsPaused());
      const pause = isHeld ? ` ${translate(ui('Uploads are paused: they wait until you resume.'))}` : '';
      const reasons = pause + leftOut.sentences();
      // Both in the page's language: a message of several texts is not translated when it is shown.
      const message = reasons ? `${translate(text)}${reasons}` : text;
      const missed = leftOut.assets();
      const select = { label: ui('Select them'), run: () => bindings.selectAssets(missed) };
      // The gallery is in the other window of a detached inspector.
      const offered = missed.length > 0 && !bindings.inspectorPopout ? select : undefined;
      showMoveToast(message, reasons ? READING_MS : undefined, '', offered);
      return true;
    } catch (error) {
      showMoveToast(reasonOf(error, ui('Could not add the upload.')));
      return false;
    } finally {
      // Cleared before the drawing: `renderAgencies` leads to `locks.check`, which reads it
      // through the callback and would otherwise keep the buttons disabled.
      isBusy = false;
      actions.renderAgencies();
    }
  }

  /** Each asset with its agencies that are ready and connected, and what the others lack. */
  async function filesToQueue(items: readonly UploadRequestItem[], selected: readonly AssetRecord[]) {
    const jobs = await api.getUploadJobs({ stages: ACTIVE_STAGES });
    // Path and agency are joined by a NUL, which no file path can contain, so two different pairs
    // never share a key. The set keeps out a pair that has an active job even if the asset's
    // status still says "To upload".
    const active = new Set(jobs.map(({ sourcePath, agency }) => `${sourcePath}\0${agency}`));
    const judged = items.map(({ asset, agencies }) => {
      const isReady = (agency: string) =>
        bindings.agencyDeliveryStatus(asset, agency) === 'To upload' && !active.has(`${asset.path}\0${agency}`);
      return { asset, ready: agencies.filter(isReady) };
    });
    const unconnected = await unconnectedOf(judged);
    const isConnected: ConnectionCheck = ({ isVideo }, agency) => !unconnected.get(isVideo === true)?.has(agency);
    // Unconnected agencies are skipped here, because they get their own words in the loop below.
    const leftOut = notedReasons(selected, isConnected);
    const ready = judged.map((item) => {
      const agencies = item.ready.filter((agency) => isConnected(item.asset, agency));
      for (const agency of item.ready) {
        if (!agencies.includes(agency)) leftOut.add(item.asset, agency, ui('not connected'));
      }
      return { asset: item.asset, agencies };
    });
    return { ready, leftOut };
  }

  /** By whether the file is a video: those may have a login of their own. */
  async function unconnectedOf(files: readonly { asset: AssetRecord; ready: string[] }[]) {
    // One file stands for its kind and is asked about all agencies of that kind together. Two
    // photos for A and B and a video for B lead to two calls, with `[A, B]` and `[B]`. A kind
    // without a ready file gets an empty set and no call.
    const ask = async (isVideo: boolean): Promise<[boolean, Set<string>]> => {
      const ofKind = files.filter(({ asset, ready }) => (asset.isVideo === true) === isVideo && ready.length > 0);
      const sourcePath = ofKind[0]?.asset.path;
      if (!sourcePath) return [isVideo, new Set()];
      const agencies = [...new Set(ofKind.flatMap(({ ready }) => ready))];
      return [isVideo, new Set(await api.getUnconnectedAgencies({ sourcePath, agencies }))];
    };
    return new Map(await Promise.all([ask(false), ask(true)]));
  }

  // An asset whose agencies exclude one another is held back from all of them, with a message of
  // its own, rather than sent to some. Assets whose agencies have all fallen away are dropped too:
  // `filesToQueue` still lists them with an empty array.
  function withoutConflicts(files: readonly UploadRequestItem[]): UploadRequestItem[] {
    const exclusive = bindings.agencyNames.filter((agency) =>
      isExclusive(agency, state.delivery.agencyInclusion[agency]?.exclusive),
    );
    return files.filter(({ asset, agencies }) => {
      const conflict = selectionConflict(agencies, exclusive);
      if (conflict) showMoveToast(ui`${asset.name}: ${selectionMessage(conflict)}`);
      return agencies.length > 0 && !conflict;
    });
  }
}
