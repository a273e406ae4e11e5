// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import { assetAt } from '../../../../shared/records/asset.fixture.ts';
import type { AssetRecord, DeliveryStatus } from '../../../../shared/records/asset.ts';
import type { WorkspaceBindings } from '../../../runtime/context.ts';
import { createRendererContext } from '../../../runtime/create-context.ts';
import { assetIndex } from '../../../runtime/keys.ts';
import { restoreAgencyInclusion } from '../agency-list.ts';
import { createDeliveryRules } from '../delivery-rules.ts';
import { createAgencyPanel } from './agency-panel.ts';
import { createMissingBoxController } from './missing-box.ts';

const GETTY = 'Getty Images / iStock';
const AGENCIES = ['Shutterstock', 'Adobe Stock', 'Pond5', GETTY, 'My server'];

beforeEach(() => {
  localStorage.clear();
  document.body.innerHTML = `<div class="active" id="delivery-panel">
    <header class="delivery-header"><span class="readiness-badge"></span></header>
    <div id="agency-list"></div><div id="agency-missing" hidden></div><div id="agency-reasons"></div></div>`;
});

const metadata = {
  title: 'Sea',
  description: 'Calm sea',
  keywords: ['sea'],
  gettyKeywords: ['sea'],
  location: 'Portugal',
};
const photo = (name: string, agencies: Record<string, DeliveryStatus> = {}, fields: Partial<AssetRecord> = {}) =>
  assetAt(`/${name}`, { metadata, technical: {}, delivery: { agencies }, ...fields });

function open(assets: AssetRecord[], switchedOn = AGENCIES) {
  const authorizeDuplicateUpload = vi.fn(async () => true);
  const context = createRendererContext({ authorizeDuplicateUpload } as unknown as WorkspaceApi);
  const { actions, state } = context;
  const choices = switchedOn.map((agency) => [agency, { enabled: true, exclusive: agency === GETTY }]);
  localStorage.setItem('ferlane.agencyInclusion', JSON.stringify(Object.fromEntries(choices)));
  state.delivery.agencyInclusion = restoreAgencyInclusion(AGENCIES);
  state.assets.items = assets;
  const toasts: string[] = [];
  const confirm = vi.fn(async () => true);
  context.bindings = {
    showMoveToast: (message: string) => toasts.push(message),
    confirmUploadedStatusReset: confirm,
    changeStatuses: vi.fn(async (asset: AssetRecord, wanted: Record<string, { status: DeliveryStatus }>) => {
      const changed = Object.entries(wanted).map(([agency, { status }]) => [agency, status]);
      asset.delivery = { agencies: { ...asset.delivery?.agencies, ...Object.fromEntries(changed) } };
      return true;
    }),
  } as unknown as WorkspaceBindings;
  const panel = createAgencyPanel(context, createDeliveryRules(context, AGENCIES), AGENCIES);
  actions.define('renderAgencies', panel.renderAgenciesBase);
  actions.define('renderGrid', () => {});
  const select = (...places: number[]) => {
    state.selection.index = assetIndex(places[0] ?? 0);
    state.selection.indexes = new Set(places.map(assetIndex));
    actions.renderAgencies();
  };
  select(0);
  return { context, toasts, confirm, authorizeDuplicateUpload, select };
}

const control = <E extends HTMLElement>(agency: string, kind: 'upload-agency' | 'agency') =>
  document.querySelector(`[data-${kind}="${AGENCIES.indexOf(agency)}"]`) as E;
const tick = (agency: string) => control<HTMLInputElement>(agency, 'upload-agency').click();
const ticked = () => AGENCIES.filter((agency) => control<HTMLInputElement>(agency, 'upload-agency')?.checked);
const statusOf = (agency: string) => control<HTMLSelectElement>(agency, 'agency').value;

function choose(agency: string, status: DeliveryStatus): void {
  const select = control<HTMLSelectElement>(agency, 'agency');
  select.value = status;
  select.dispatchEvent(new Event('change', { bubbles: true }));
}

test('ticks follow readiness but where the user has set them; a server of the user’s own waits for words', () => {
  const asset = photo('a.jpg', {}, { metadata: {} });
  const { context, select } = open([asset, photo('b.jpg')]);
  expect(ticked()).toEqual([]);
  asset.metadata = metadata;
  select(0);
  expect(ticked()).toEqual(['Shutterstock', 'Adobe Stock', 'Pond5', 'My server']);
  expect(localStorage.getItem('ferlane.uploadTargets')).toBeNull();

  // The other window has ticked something meanwhile.
  localStorage.setItem('ferlane.uploadTargets', '{"/b.jpg":["Pond5"]}');
  tick('Pond5');
  expect(context.state.delivery.uploadTargets).toEqual({ '/a.jpg': ['-Pond5'], '/b.jpg': ['Pond5'] });
  expect(ticked()).toEqual(['Shutterstock', 'Adobe Stock', 'My server']);
  asset.metadata = {};
  select(0);
  expect(ticked()).toEqual([]);
  select(1);
  expect(ticked()).toEqual(['Pond5']);
});

test('an exclusive agency and the others untick each other, and say so', () => {
  const { toasts } = open([photo('a.jpg')], ['Shutterstock', 'Pond5', GETTY]);
  tick(GETTY);
  expect(ticked()).toEqual([GETTY]);
  expect(toasts).toEqual([
    `${GETTY} is exclusive and cannot be combined with Shutterstock for the same asset. Shutterstock was deselected.`,
    `${GETTY} is exclusive and cannot be combined with Pond5 for the same asset. Pond5 was deselected.`,
  ]);
  tick('Pond5');
  expect(ticked()).toEqual(['Pond5']);
  expect(toasts).toHaveLength(3);
});

test('a delivered file goes out again only when that is confirmed and permitted', async () => {
  const asset = photo('a.jpg', { Shutterstock: 'Uploaded' });
  const { context, confirm, authorizeDuplicateUpload } = open([asset]);
  confirm.mockResolvedValueOnce(false);
  choose('Shutterstock', 'To upload');
  await vi.waitFor(() => expect(statusOf('Shutterstock')).toBe('Uploaded'));
  expect(context.bindings.changeStatuses).not.toHaveBeenCalled();

  choose('Shutterstock', 'To upload');
  await vi.waitFor(() => expect(statusOf('Shutterstock')).toBe('To upload'));
  expect(await context.extensions.ferlaneDuplicateAuthorizationPending).toBe(true);
  expect(authorizeDuplicateUpload).toHaveBeenCalledWith({ sourcePath: '/a.jpg', agency: 'Shutterstock' });
});

test('what stands in the way locks the controls and is named', () => {
  open([photo('bad name.jpg', { Pond5: 'Online' }), photo('a.jpg', { 'My server': 'Online' })]);
  const reason = 'Filename does not meet this agency’s requirements.';
  expect(control('Shutterstock', 'upload-agency')).toMatchObject({ disabled: true, title: reason });
  expect(control('Shutterstock', 'agency').dataset.blockReason).toBe(reason);
  expect([statusOf('Shutterstock'), statusOf('Pond5'), statusOf('My server')]).toEqual([
    'Metadata',
    'Online',
    'To upload',
  ]);
  expect(control('My server', 'agency').textContent).not.toContain('Metadata');
});

test('of several assets the list shows what they share, and what each agency misses', () => {
  const { select } = open([
    photo('a.jpg', { Shutterstock: 'Online' }),
    photo('b.jpg', {}, { metadata: { ...metadata, keywords: [] } }),
    photo('c.jpg', {}, { metadata: { ...metadata, keywords: [] } }),
  ]);
  select(0, 1, 2);
  expect(control<HTMLSelectElement>('Shutterstock', 'agency').selectedOptions[0]?.text).toBe('Multiple values');
  expect(control<HTMLInputElement>('Adobe Stock', 'upload-agency').indeterminate).toBe(true);
  document.querySelector('.agency-row')?.dispatchEvent(new Event('pointerenter'));
  const box = document.getElementById('agency-missing');
  expect(box?.textContent).toBe('Missing for ShutterstockKeywords 2 of 3 items');
});

test('what keeps the asset from its agencies stands there without a touch, each reason once', () => {
  const description = 'Calm sea '.repeat(99);
  const { select } = open(
    [
      photo('a.jpg', {}, { metadata: { ...metadata, description } }),
      photo('b.jpg', {}, { metadata: { ...metadata, description, location: '' } }),
      photo('c.jpg'),
    ],
    ['Shutterstock', 'Pond5', GETTY],
  );
  const reasons = () => [...document.querySelectorAll('#agency-reasons p')].map(({ textContent }) => textContent);
  expect(reasons()).toEqual(['Missing: Description is too long']);
  select(1);
  expect(reasons()).toEqual([
    'Shutterstock, Pond5: Missing: Description is too long',
    `${GETTY}: Missing: Description is too long, Location (country)`,
  ]);
  select(2);
  expect(reasons()).toEqual([]);
});

test('after a failed upload the row says so as the gallery does, and why', () => {
  const note = '530 Login incorrect.';
  const delivery = { agencies: {}, agencyMetadata: { Pond5: { note } } };
  const { select } = open([photo('a.jpg', {}, { delivery }), photo('b.jpg')]);
  const shown = () => control<HTMLSelectElement>('Pond5', 'agency').selectedOptions[0]?.text;
  const reasons = () => [...document.querySelectorAll<HTMLElement>('.agency-failure')].filter(({ hidden }) => !hidden);
  expect([shown(), statusOf('Pond5'), reasons().map(({ textContent }) => textContent)]).toEqual([
    'Upload failed',
    'To upload',
    [note],
  ]);
  select(0, 1);
  expect([shown(), reasons()]).toEqual(['Multiple values', []]);
  select(1);
  expect([shown(), reasons()]).toEqual(['To upload', []]);
});

test('without an agency the list leads to the settings', () => {
  open([photo('a.jpg')], []);
  expect(document.querySelector('.agency-note')?.textContent).toContain('Choose your agencies to track delivery.');
});

test('the box with what is missing stays long enough to be read', () => {
  const box = document.createElement('div');
  box.hidden = true;
  let now = 1000;
  const waits: number[] = [];
  const clock = { now: () => now, clearTimeout: () => {}, setTimeout: (_: () => void, ms: number) => waits.push(ms) };
  const controller = createMissingBoxController(box, { clock });
  controller.show();
  now = 2500;
  controller.show();
  controller.hideSoon();
  expect([waits, box.hidden]).toEqual([[1500], false]);
  now = 4000;
  controller.hideSoon();
  expect(box.hidden).toBe(true);
});
