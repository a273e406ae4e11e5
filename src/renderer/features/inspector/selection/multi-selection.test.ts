// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { assetIndex } from '../../../runtime/keys.ts';
import { type EditorStage, openEditor, photo } from '../../metadata/editor.fixture.ts';
import * as multiSelection from './multi-selection.ts';

const control = (id: string) => document.getElementById(id) as HTMLInputElement;
const text = (id: string) => document.getElementById(id)?.textContent;
const chips = () => [...document.querySelectorAll('.keyword > span')].map(({ textContent }) => textContent);

function open(items: AssetRecord[], api = {}): EditorStage {
  const page = openEditor(items, api);
  Object.assign(page.context.bindings, { agencyNames: ['Pond5'], assetCanUploadToAgency: () => true });
  multiSelection.initialize(page.context);
  return page;
}

/** As the browser does when a field is left or a choice is made. */
function change(id: string, value: string | boolean): void {
  const input = control(id);
  if (typeof value === 'boolean') input.checked = value;
  else input.value = value;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  input.dispatchEvent(new Event('change', { bubbles: true }));
}

const stored = ({ context }: EditorStage, field: keyof AssetMetadata) =>
  context.state.assets.items.map(({ metadata }) => metadata?.[field]);

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

describe('several assets in the inspector', () => {
  it('show what they share, and one asset alone shows everything again', () => {
    const page = open([
      photo('a.jpg', { title: 'One', location: 'Rome', editorial: true, keywords: ['sea', 'fog'] }),
      photo('b.png', { title: 'Two', location: 'Rome', keywords: ['fog', 'sun'] }, { type: 'PNG' }),
    ]);
    page.select(0, 1);
    expect([text('asset-name'), text('preview-type'), text('detail-type'), text('detail-size')]).toEqual([
      '2 assets selected',
      'Multiple values',
      'Multiple values',
      '1.00 MB',
    ]);
    expect([control('title-input').value, control('title-input').placeholder]).toEqual(['', 'Multiple values']);
    expect(control('location-input').value).toBe('Rome');
    expect(control('editorial-input').indeterminate).toBe(true);
    expect([chips(), text('keyword-count')]).toEqual([['fog'], '(1 shared)']);
    const copy = (field: string) => document.querySelector<HTMLButtonElement>(`[data-copy-field-button="${field}"]`);
    expect([copy('keywords')?.title, copy('location')?.title]).toEqual([
      'Unavailable: selected assets have different keywords',
      'Copy location',
    ]);

    page.select(0);
    expect([text('asset-name'), control('title-input').value, control('title-input').placeholder]).toEqual([
      'a.jpg',
      'One',
      '',
    ]);
    expect([control('editorial-input').indeterminate, control('editorial-input').checked]).toEqual([false, true]);
    expect(document.querySelectorAll('.multi-value-indicator')).toHaveLength(0);
    expect([copy('keywords')?.disabled, copy('keywords')?.title]).toEqual([false, 'Copy keywords']);
    expect(page.saves).toHaveLength(0);
  });

  it('are described in the page’s language where they have the same in common', () => {
    const page = open(['a.jpg', 'b.jpg'].map((name) => photo(name)));
    const line = control('technical-line');
    line.translate = true;
    page.select(0, 1);
    expect([line.textContent, line.translate]).toEqual(['JPG · 1.00 MB · Needs metadata', true]);
  });

  it('get what is being typed for the whole folder, also those that its scan finds meanwhile', () => {
    const page = open(['a.jpg', 'b.jpg'].map((name) => photo(name)));
    const { assets, selection } = page.context.state;
    page.select(0, 1);
    selection.everything = selection.indexes;
    page.context.actions.renderInspector();
    page.type('title-input', 'Daw');
    control('title-input').dataset.navDirty = 'true';
    const find = (name: string) => {
      selection.indexes.add(assetIndex(assets.items.push(photo(name, { title: 'Its own' })) - 1));
      page.context.actions.renderInspector();
    };
    find('c.jpg');
    expect([control('title-input').value, stored(page, 'title')[0]]).toEqual(['Daw', undefined]);
    change('title-input', 'Dawn');
    find('d.jpg');
    expect(stored(page, 'title')).toEqual(['Dawn', 'Dawn', 'Dawn', 'Dawn']);
  });

  it('can all get a category that some of them have as their second one', () => {
    const page = open([photo('a.jpg', { category2: 'Nature' }), photo('b.jpg', { category2: 'Travel' })]);
    page.select(0, 1);
    change('category-input', 'Nature');
    expect([stored(page, 'category'), stored(page, 'category2')]).toEqual([
      ['Nature', 'Nature'],
      ['', 'Travel'],
    ]);
  });

  it('leave a video its own category when they get one that only photos have', () => {
    const page = open([photo('a.jpg'), photo('b.mov', { category: 'Nature' }, { isVideo: true })]);
    page.select(0, 1);
    change('category-input', 'Vintage');
    change('category2-input', 'People');
    expect([stored(page, 'category'), stored(page, 'category2')]).toEqual([
      ['Vintage', 'Nature'],
      ['People', 'People'],
    ]);
  });

  it('are not changed by being selected: only the active video gets the usual shot speed', () => {
    const page = open(['a.mov', 'b.mov'].map((name) => photo(name, {}, { isVideo: true })));
    page.select(0, 1);
    expect(stored(page, 'shotSpeed').filter(Boolean)).toEqual(['Real Time']);
  });

  it.each([
    ['title-input', ' Dawn ', 'title', ['Dawn', 'Dawn', 'Dawn']],
    ['price-input', '', 'price', ['', '', undefined]],
    ['price-input', '0', 'price', [0, 0, 0]],
    ['movement-input', 'Pan', 'movement', [undefined, undefined, 'Pan']],
    ['illustration-input', true, 'illustration', [true, true, true]],
  ] as const)('take over a change of %s to "%s"', (id, value, field, expected) => {
    const page = open([
      photo('a.jpg', { price: 5 }),
      photo('b.jpg', { title: 'B', price: 7 }),
      photo('c.mov', { shotSpeed: 'Real time' }, { isVideo: true }),
    ]);
    page.select(0, 1, 2);
    change(id, value);
    expect(stored(page, field)).toEqual(expected);
  });

  it('get their own words back', async () => {
    const page = open([photo('a.jpg', { title: 'The vows' }), photo('b.jpg', { title: 'The dance' })]);
    page.select(0, 1);
    const toast = vi.fn();
    page.context.bindings.showUndoToast = toast;
    change('title-input', 'Oops');
    expect(stored(page, 'title')).toEqual(['Oops', 'Oops']);
    await vi.waitFor(() => expect(toast).toHaveBeenCalledWith('Changed 2 assets', expect.any(Function)));
    await toast.mock.calls[0]?.[1]();
    expect(stored(page, 'title')).toEqual(['The vows', 'The dance']);
  });

  it('offer to take back only the last change, however long an earlier one takes', async () => {
    let answer = (_: AssetRecord) => {};
    const inspectAsset = () => new Promise<AssetRecord>((resolve) => (answer = resolve));
    const page = open([photo('a.jpg'), photo('b.jpg'), photo('c.jpg', {}, { detailsLoaded: false })], { inspectAsset });
    const toast = vi.fn();
    page.context.bindings.showUndoToast = toast;
    page.select(0, 2);
    change('title-input', 'Slow');
    page.select(0, 1);
    change('title-input', 'Fast');
    await vi.waitFor(() => expect(toast).toHaveBeenCalledTimes(1));
    answer(photo('c.jpg'));
    await vi.waitFor(() => expect(stored(page, 'title')).toEqual(['Fast', 'Fast', 'Slow']));
    await new Promise((resolve) => setTimeout(resolve, 10));
    expect(toast).toHaveBeenCalledTimes(1);
  });

  it('carry place and date in front of their titles while they are editorial', () => {
    const page = open([
      photo('a.jpg', { title: 'Harbour', location: 'Lyon' }, { technical: { captured: '2023-07-14' } }),
      photo('b.jpg', { title: 'Market', location: 'Lyon' }),
    ]);
    page.select(0, 1);
    change('editorial-input', true);
    expect(stored(page, 'title')).toEqual(['14-07-2023 - Lyon: Harbour', 'Market']);
    change('location-input', 'Nice');
    expect(stored(page, 'title')).toEqual(['14-07-2023 - Nice: Harbour', 'Market']);
    change('editorial-input', false);
    expect(stored(page, 'title')).toEqual(['Harbour', 'Market']);
  });

  it('gain and lose keywords together', () => {
    const page = open([photo('a.jpg', { keywords: ['sea'] }), photo('b.jpg', { keywords: ['sun', 'Fog', 'sea'] })]);
    page.select(0, 1);
    page.type('keyword-entry-input', 'fog');
    control('keyword-entry-input').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', cancelable: true }));
    expect(stored(page, 'keywords')).toEqual([
      ['sea', 'fog'],
      ['sun', 'Fog', 'sea'],
    ]);
    document.querySelector<HTMLElement>('.keyword button')?.click();
    expect(stored(page, 'keywords')).toEqual([['fog'], ['sun', 'Fog']]);
  });

  it('get AI settings of their own from the global ones', () => {
    const page = open([photo('a.jpg', { aiPresetId: 'p', aiSettings: { keywordMin: 9 } }), photo('b.jpg')]);
    const form = (name: string) => `<form class="ai-${name}-settings-form">
      <input type="range" min="7" max="50" value="10" id="${name}-min" data-ai-setting="keywordMin">
      <input type="checkbox" checked data-ai-setting="includeLocation"></form>`;
    const panel = '<div class="tab-panel"><input type="checkbox" id="ai-use-global"></div>';
    document.querySelector('.inspector')?.insertAdjacentHTML('beforeend', panel + form('asset'));
    document.body.insertAdjacentHTML('beforeend', form('global'));
    page.select(0, 1);
    expect(control('ai-use-global').indeterminate).toBe(true);
    change('asset-min', '12');
    expect(stored(page, 'aiSettings')).toEqual([{ keywordMin: 12 }, { keywordMin: 12, includeLocation: true }]);
    expect(stored(page, 'aiPresetId')).toEqual([undefined, undefined]);
    change('ai-use-global', true);
    expect(stored(page, 'aiSettings')).toEqual([undefined, undefined]);
  });
});

describe('what is typed for several assets', () => {
  const three = () =>
    open([photo('a.jpg', { title: 'A' }), photo('b.jpg', { title: 'B' }), photo('c.jpg', { title: 'C' })]);

  it('stays while the same ones are drawn again, and changes none when the field is left', () => {
    const page = three();
    page.select(0, 1);
    page.type('title-input', 'Half a wo');
    page.select(0, 1);
    expect(control('title-input').value).toBe('Half a wo');
    page.leave();
    expect(stored(page, 'title')).toEqual(['A', 'B', 'C']);
  });

  it.each([
    ['one other', [2]],
    ['one of them', [0]],
    ['more', [0, 1, 2]],
  ])('goes to them when %s is shown before the field was left', (_, next) => {
    const page = three();
    page.select(0, 1);
    page.type('location-input', 'Rome');
    page.select(next[0] ?? 0, ...next.slice(1));
    expect(stored(page, 'location')).toEqual(['Rome', 'Rome', undefined]);
    control('location-input').dispatchEvent(new Event('change', { bubbles: true }));
    page.leave();
    expect([stored(page, 'location'), stored(page, 'title')]).toEqual([
      ['Rome', 'Rome', undefined],
      ['A', 'B', 'C'],
    ]);
  });

  it('changes nothing when it was erased again', () => {
    const page = three();
    page.select(0, 1);
    page.type('title-input', 'x');
    page.type('title-input', '');
    page.select(2);
    expect(stored(page, 'title')).toEqual(['A', 'B', 'C']);
  });

  it('is not mixed up with what was typed for the first one alone', () => {
    const page = three();
    page.select(0);
    page.type('title-input', 'Alone');
    page.select(0, 1);
    expect(stored(page, 'title')).toEqual(['Alone', 'B', 'C']);
    page.type('keyword-entry-input', 'fog');
    page.select(2);
    expect(stored(page, 'keywords')).toEqual([['fog'], ['fog'], undefined]);
  });

  it('reaches a keyword of the first one alone before the others join', () => {
    const page = three();
    page.select(0);
    page.type('keyword-entry-input', 'fog');
    page.select(0, 1);
    expect(stored(page, 'keywords')).toEqual([['fog'], undefined, undefined]);
  });
});

describe('a delivery status for several assets', () => {
  const list = '<select data-agency="0"><option>Uploaded</option><option>To upload</option></select>';

  async function choose(page: EditorStage): Promise<void> {
    const host = document.getElementById('agency-list');
    if (host) host.innerHTML = list;
    page.select(0, 1, 2);
    const select = host?.querySelector('select');
    if (select) select.value = 'To upload';
    for (const type of ['input', 'change']) select?.dispatchEvent(new Event(type, { bubbles: true }));
    await new Promise((resolve) => setTimeout(resolve, 5));
  }

  const photos = () => ['a.jpg', 'b.jpg', 'c.jpg'].map((name) => photo(name));
  const statuses = ({ context }: EditorStage) =>
    context.state.assets.items.map(({ delivery }) => delivery?.agencies?.Pond5);

  it('goes where the agency takes the asset, and a second upload is permitted for each', async () => {
    const authorizeDuplicateUpload = vi.fn(async ({ sourcePath }) => sourcePath !== '/p/b.jpg');
    const page = open(photos(), { authorizeDuplicateUpload });
    Object.assign(page.context.bindings, {
      assetCanUploadToAgency: ({ name }: AssetRecord) => name !== 'c.jpg',
      agencyDeliveryStatus: () => 'Uploaded',
      confirmUploadedStatusReset: async () => true,
    });
    await choose(page);
    expect(statuses(page)).toEqual(['To upload', 'To upload', undefined]);
    expect(await page.context.extensions.ferlaneDuplicateAuthorizationPending).toBe(false);
    expect(authorizeDuplicateUpload).toHaveBeenCalledTimes(2);
    expect(page.messages).toEqual([expect.stringContaining('Could not authorize every confirmed repeat upload.')]);
  });

  it('changes nothing when the user declines', async () => {
    const page = open(photos());
    Object.assign(page.context.bindings, { confirmUploadedStatusReset: async () => false });
    await choose(page);
    expect(statuses(page)).toEqual([undefined, undefined, undefined]);
    expect(page.context.state.selection.index).toBe(assetIndex(0));
  });
});
