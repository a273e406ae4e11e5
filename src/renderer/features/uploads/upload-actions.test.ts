// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { AssetRecord, DeliveryStatus } from '../../../shared/records/asset.ts';
import type { UploadRequest } from '../../../shared/records/upload.ts';
import type { WorkspaceBindings } from '../../runtime/context.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { assetIndex } from '../../runtime/keys.ts';
import { initialize } from './upload-actions.ts';

/**
 * The order matters: the checkboxes carry an agency's index in this array, and `tick` finds them
 * by it.
 */
const AGENCIES = ['Shutterstock', 'Pond5', 'Dreamstime'];

// Replacing the whole body also removes what an earlier test has added to the page, such as an
// open dialog.
beforeEach(() => {
  document.body.innerHTML = `<div class="active" id="delivery-panel"><div id="agency-list">${AGENCIES.map(
    (_agency, index) => `<input type="checkbox" data-upload-agency="${index}"><select data-agency="${index}"></select>`,
  ).join('')}</div><button id="schedule-upload"></button><button id="upload-now"></button></div>`;
});

interface Scene {
  /** The status of each photo at each agency; all are ticked. */
  photos: Record<string, Partial<Record<string, DeliveryStatus>>>;
  /**
   * Agencies that the fake API reports as not connected; the others count as connected.
   */
  unconnected?: string[];
  queued?: { sourcePath: string; agency: string }[];
}

/**
 * Sets up a page with the given photos, all of them selected, starts the upload actions and
 * returns once the first look at the queue is over. The API and the bindings are fakes that answer
 * from the scene, and the returned mocks show what would have been sent.
 */
async function open({ photos, unconnected = [], queued = [] }: Scene) {
  const toasts: string[] = [];
  // Accepts everything: each file gets one result, with a job for each agency asked for and no
  // refusals.
  const scheduleUploadJobs = vi.fn(async ({ files }: UploadRequest) =>
    files.map(({ agencies }) => ({ jobs: agencies, refusals: [] })),
  );
  const authorizeDuplicateUpload = vi.fn(async () => true);
  const context = createRendererContext({
    getUnconnectedAgencies: async ({ agencies }: { agencies: string[] }) =>
      agencies.filter((agency) => unconnected.includes(agency)),
    // Without a path the whole queue is returned, with one just the jobs of that photo.
    getUploadJobs: async ({ sourcePath }: { sourcePath?: string }) =>
      queued.filter((job) => !sourcePath || job.sourcePath === sourcePath),
    scheduleUploadJobs,
    authorizeDuplicateUpload,
    getUploadsPaused: async () => false,
    // Answers true for whatever preference is read, so removing the sound from videos counts as
    // switched on.
    getAppPreference: async () => true,
  } as unknown as WorkspaceApi);
  const { actions, state } = context;
  state.assets.items = Object.keys(photos).map((path) => assetAt(path));
  state.selection.index = assetIndex(0);
  state.selection.indexes = new Set(state.assets.items.map((_asset, index) => assetIndex(index)));
  // An agency left out of a photo's entry is 'Not eligible' there. The entry is looked up at each
  // call, so a test can change a status midway by writing to its photo object.
  const statusOf = ({ path }: AssetRecord, agency: string) => photos[path]?.[agency] ?? 'Not eligible';
  context.bindings = {
    agencyNames: AGENCIES,
    showMoveToast: (message: string) => toasts.push(message),
    agencyDeliveryStatus: statusOf,
    isAgencyIncluded: () => true,
    isDeselected: () => false,
    // 'Metadata' is the one status with a reason; its text turns up in the closing messages below.
    statusReason: (asset: AssetRecord, agency: string) =>
      statusOf(asset, agency) === 'Metadata' ? 'Missing: Title' : '',
    filenameRuleIssues: () => [],
    assetCanUploadToAgency: (asset: AssetRecord, agency: string) => statusOf(asset, agency) !== 'Not eligible',
    // All agencies are ticked unless a test replaces this binding after `open`.
    getSelectedUploadTargets: () => new Set(AGENCIES),
  } as unknown as WorkspaceBindings;
  for (const name of ['renderAgencies', 'renderGrid'] as const) actions.define(name, () => {});
  initialize(context);
  const button = (id: string) => document.querySelector(`#${id}`) as HTMLButtonElement;
  // The button bears this title while the queue is being looked up. Without the wait, a test could
  // click or compare titles too early.
  await vi.waitFor(() => expect(button('upload-now').title).not.toBe('Checking upload queue…'));
  return { context, toasts, authorizeDuplicateUpload, scheduleUploadJobs, button };
}

const tick = (agency: string) =>
  document.querySelector(`[data-upload-agency="${AGENCIES.indexOf(agency)}"]`) as HTMLInputElement;

// One photo goes to one agency. Pond5 is ready but not connected, Dreamstime lacks a title, and
// '/b.jpg' is already online, so it counts among the two selected items without being named as
// left out.
test('what is ready and connected is queued; the closing message names the rest', async () => {
  const { toasts, scheduleUploadJobs, button } = await open({
    photos: {
      '/a.jpg': { Shutterstock: 'To upload', Pond5: 'To upload', Dreamstime: 'Metadata' },
      '/b.jpg': { Shutterstock: 'Online' },
    },
    unconnected: ['Pond5'],
  });
  button('upload-now').click();
  await vi.waitFor(() => expect(toasts).toHaveLength(1));
  expect(toasts).toEqual([
    '1/2 selected items moved to the upload queue. Left out at Dreamstime: a.jpg (Missing: Title). Left out at Pond5: a.jpg (not connected).',
  ]);
  // Comparing all calls also proves that there was a single request and that '/b.jpg' was not in
  // it.
  expect(scheduleUploadJobs.mock.calls).toEqual([[{ files: [{ sourcePath: '/a.jpg', agencies: ['Shutterstock'] }] }]]);
});

// '/b.jpg' lacks a title for Pond5 as well, yet the message does not ask for one there, because
// Pond5 is not connected and could not take the photo anyway.
test('nothing is asked for by an agency that is not connected, or to which nothing goes', async () => {
  const { context, toasts, button } = await open({
    photos: {
      '/a.jpg': { Shutterstock: 'To upload', Pond5: 'To upload', Dreamstime: 'Metadata' },
      '/b.jpg': { Shutterstock: 'Metadata', Pond5: 'Metadata', Dreamstime: 'Metadata' },
    },
    unconnected: ['Pond5'],
  });
  // Dreamstime is not ticked here, so its missing titles must stay out of the message.
  context.bindings.getSelectedUploadTargets = () => new Set(['Shutterstock', 'Pond5']);
  button('upload-now').click();
  await vi.waitFor(() => expect(toasts).toHaveLength(1));
  expect(toasts[0]).toContain(
    'Left out at Shutterstock: b.jpg (Missing: Title). Left out at Pond5: a.jpg (not connected).',
  );
  expect(toasts[0]).not.toContain('Dreamstime');
});

// The same scene is opened for a photo and then for a video. With the preference on in both, the
// file decides: the note stays hidden for '/a.jpg' and appears for '/a.mp4'.
test('whoever sends videos without their sound is told so beside the button', async () => {
  for (const path of ['/a.jpg', '/a.mp4']) {
    const { context } = await open({ photos: { [path]: { Shutterstock: 'To upload' } } });
    context.actions.renderAgencies();
    const note = document.querySelector<HTMLElement>('.sound-note');
    await vi.waitFor(() => expect(note?.hidden).toBe(path === '/a.jpg'));
  }
});

// Each agency is closed for a different reason: Shutterstock has the job in its queue, Pond5 is
// not connected, and Dreamstime is not eligible by default. Nothing remains to be sent, so the
// button is disabled.
test('what is in the queue already is locked and not sent again', async () => {
  const { button } = await open({
    photos: { '/a.jpg': { Shutterstock: 'To upload', Pond5: 'To upload' } },
    unconnected: ['Pond5'],
    queued: [{ sourcePath: '/a.jpg', agency: 'Shutterstock' }],
  });
  expect(button('upload-now').disabled).toBe(true);
  expect(AGENCIES.map((agency) => tick(agency).title)).toEqual([
    'Already in the upload queue for this agency.',
    'Not connected. Connect this agency in Agency settings.',
    'This asset is not eligible for this agency.',
  ]);
});

// 'Uploaded' and 'In review' both count as already sent, which turns the button into 'Send
// again…'. The test declines first and agrees second.
test('what all agencies have already goes there again after one question', async () => {
  const photo: Partial<Record<string, DeliveryStatus>> = { Shutterstock: 'Uploaded', Pond5: 'In review' };
  const { context, authorizeDuplicateUpload, scheduleUploadJobs, button } = await open({ photos: { '/a.jpg': photo } });
  expect([button('upload-now').textContent, button('upload-now').disabled]).toEqual(['Send again…', false]);
  const confirmTranslated = vi.fn(async (_question: string) => false);
  Object.assign(context.extensions, { confirmTranslated });
  // Writes the new status into the photo that `statusOf` reads, so both agencies are seen as ready
  // once the repeat is permitted.
  context.bindings.changeStatuses = async (_asset, changes) => {
    for (const [agency, change] of Object.entries(changes)) photo[agency] = change?.status;
    return true;
  };
  button('upload-now').click();
  await vi.waitFor(() => expect(confirmTranslated).toHaveBeenCalledOnce());
  // After declining, the status is as before and nothing has been scheduled.
  expect([photo.Pond5, scheduleUploadJobs.mock.calls]).toEqual(['In review', []]);
  confirmTranslated.mockResolvedValue(true);
  button('upload-now').click();
  await vi.waitFor(() => expect(scheduleUploadJobs).toHaveBeenCalledOnce());
  // The second question belongs to the second click; both agencies that hold the photo are named
  // in it.
  expect(confirmTranslated.mock.calls[1]?.[0]).toContain('was already sent to Shutterstock, Pond5.');
  // One permission for each pair of photo and agency: one photo at two agencies makes two.
  expect(authorizeDuplicateUpload).toHaveBeenCalledTimes(2);
});

// A tick narrows the repeat to that agency. With none ticked, it covers all three holders, and the
// question gains the hint about choosing, because the photo has more than one agency to go to.
test.each([
  [['Pond5'], ['Pond5'], 'was already sent to Pond5. Send it there again? The agencies may then have it twice.'],
  [[], AGENCIES, 'have it twice. To send to some of them only, cancel and tick those first.'],
])('with %j ticked, a photo goes again to %j', async (ticked, expected, question) => {
  const photo = Object.fromEntries(AGENCIES.map((agency) => [agency, 'Uploaded' as DeliveryStatus]));
  const { context, authorizeDuplicateUpload, button } = await open({ photos: { '/a.jpg': photo } });
  const confirmTranslated = vi.fn(async (_question: string) => true);
  Object.assign(context.extensions, { confirmTranslated });
  Object.assign(context.bindings, {
    getSelectedUploadTargets: () => new Set(ticked),
    changeStatuses: async () => true,
  });
  button('upload-now').click();
  // Waits for as many permissions as agencies expected, 1 in the first case and 3 in the second.
  await vi.waitFor(() => expect(authorizeDuplicateUpload).toHaveBeenCalledTimes(expected.length));
  expect(authorizeDuplicateUpload.mock.calls).toEqual(expected.map((agency) => [{ sourcePath: '/a.jpg', agency }]));
  expect(confirmTranslated.mock.calls[0]?.[0]).toContain(question);
});

// Tries a past time and then a future one in the same dialog. The refusal must leave it open, and
// the accepted plan must put both photos into a single request.
test('a plan needs a time in the future, and its files share one batch', async () => {
  const ready = { Shutterstock: 'To upload' } as const;
  const { toasts, scheduleUploadJobs, button } = await open({ photos: { '/a.jpg': ready, '/b.jpg': ready } });
  button('schedule-upload').click();
  await vi.waitFor(() => expect(document.querySelector('dialog[open]')).not.toBeNull());
  const dialog = document.querySelector('dialog[open]') as HTMLDialogElement;
  // The agency's name and the count are separate pieces of the entry; `textContent` joins them
  // without a space.
  expect(dialog.querySelector('.schedule-agencies')?.textContent).toBe('Shutterstock2 assets');
  const field = dialog.querySelector('input') as HTMLInputElement;
  // The event is cancelable so that a handler's `preventDefault` takes effect, as with a real
  // submit.
  const submit = () => dialog.querySelector('form')?.dispatchEvent(new Event('submit', { cancelable: true }));
  field.value = '2020-01-01T10:00';
  submit();
  expect(dialog.querySelector('[role=alert]')?.textContent).toBe('Choose a future date and time.');
  field.value = '2099-01-01T10:00';
  submit();
  await vi.waitFor(() => expect(dialog.open).toBe(false));
  expect(toasts).toEqual(['2/2 selected items added to the scheduled upload queue.']);
  // The batch id is generated, so any string will do. The expected time goes through `Date` like a
  // local entry, which keeps the test independent of the time zone.
  expect(scheduleUploadJobs.mock.calls).toMatchObject([
    [{ files: [{}, {}], batchId: expect.any(String), scheduledAt: new Date('2099-01-01T10:00').toISOString() }],
  ]);
});

// The photo is ready and connected, so the failed permission is the one thing that holds it back.
test('nothing is queued when the permission for a repeat could not be saved', async () => {
  const { context, toasts, scheduleUploadJobs, button } = await open({
    photos: { '/a.jpg': { Shutterstock: 'To upload' } },
  });
  // A promise that resolves to false means the permission was not saved; the click has to wait for
  // it before scheduling.
  context.extensions.ferlaneDuplicateAuthorizationPending = Promise.resolve(false);
  button('upload-now').click();
  await vi.waitFor(() => expect(toasts[0]).toMatch(/^The confirmed repeat-upload permission could not be saved/));
  expect(scheduleUploadJobs).not.toHaveBeenCalled();
});
