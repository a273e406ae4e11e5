// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { element } from '../../../runtime/elements.ts';
import { assetNamed, openGallery } from '../gallery.fixture.ts';
import * as filters from './filters.ts';

const AGENCIES = ['Shutterstock', 'Pond5', 'Dreamstime', 'VideoHive'];

function open() {
  const page = openGallery([assetNamed('a.jpg'), assetNamed('b.png'), assetNamed('clip.mp4')]);
  const { context, deps, gallery, grid, state } = page;
  Object.assign(deps, { agencyNames: AGENCIES, agencyDeliveryStatuses: ['To upload', 'Online'] });
  Object.assign(state.workspace, {
    filterAgencies: new Set(AGENCIES),
    filterMetadata: new Set(['To upload', 'Online']),
  });
  const menu = element('div');
  const button = element('button');
  document.body.append(button, menu);
  Object.assign(state.view, { filterMenu: menu, filterButton: button });
  Object.assign(context.bindings, { ...deps, grid });
  context.actions.define('syncFilterMenu', gallery.syncFilterMenuBase);
  filters.initialize(context);
  const box = (attribute: string, value: string) => page.find<HTMLInputElement>(`[${attribute}="${value}"]`);
  return {
    ...page,
    menu,
    button,
    box,
    chips: () => [...document.querySelectorAll<HTMLElement>('.filter-chip')],
    summary: (section: string) => menu.querySelector(`[data-section="${section}"] summary span`)?.textContent,
    clear: () => page.find<HTMLButtonElement>('.asset-clear-filters'),
  };
}

test('every filter is counted, summed up and removed on its own', () => {
  const { box, button, chips, clear, names, state, summary } = open();
  expect([button.textContent, clear().disabled, summary('type')]).toEqual(['☷ Filter', true, 'All']);
  box('data-type', 'PNG').click();
  box('data-agency-filter', 'Pond5').click();
  box('data-kind', 'image').click();
  box('data-kind', 'video').click();
  expect(chips().map(({ textContent }) => textContent)).toEqual([
    'Media: None×',
    'File type: JPG, MP4×',
    'Agency: Shutterstock, Dreamstime +1×',
  ]);
  expect([button.textContent, names()]).toEqual(['☷ Filter · 3', []]);

  chips()[0]?.click();
  expect(names()).toEqual(['a.jpg', 'clip.mp4']);
  box('data-type', 'PNG').click();
  expect([state.workspace.filterTypes, summary('type')]).toEqual([null, 'All']);
  expect(chips().map(({ title }) => title)).toEqual(['Remove agency filter']);
});

test('one click shows only one status, kind or type', () => {
  const { box, chips, names } = open();
  const only = (attribute: string, value: string) =>
    box(attribute, value).closest('label')?.querySelector<HTMLElement>('.filter-only')?.click();
  only('data-type', 'PNG');
  only('data-metadata', 'Online');
  expect(chips().map(({ textContent }) => textContent)).toEqual(['File type: PNG×', 'Asset status: Online×']);
  chips()[1]?.click();
  expect(names()).toEqual(['b.png']);
  chips()[0]?.click();
  only('data-kind', 'video');
  expect(names()).toEqual(['clip.mp4']);
});

test('clearing the filters leaves the search', () => {
  const { box, button, chips, clear, names, search } = open();
  search('.jpg');
  box('data-kind', 'image').click();
  expect(names()).toEqual([]);
  clear().click();
  expect([names(), chips(), button.textContent]).toEqual([['a.jpg'], [], '☷ Filter']);
});

test('the entry just used keeps the focus, and open sections stay open', () => {
  const { box, menu } = open();
  const section = () => menu.querySelector<HTMLDetailsElement>('[data-section="status"]') as HTMLDetailsElement;
  section().open = true;
  section().dispatchEvent(new Event('toggle'));
  const used = box('data-metadata', 'Online');
  used.focus();
  used.click();
  expect(used.isConnected).toBe(false);
  expect(document.activeElement).toBe(box('data-metadata', 'Online'));
  expect([section().open, menu.querySelectorAll('[open]').length]).toEqual([true, 1]);
});

test('types of another folder keep their filter but offer nothing to remove', () => {
  const { button, chips, clear, context, state } = open();
  state.workspace.filterTypes = new Set(['JPG', 'PNG', 'MP4', 'EPS']);
  context.actions.syncFilterMenu();
  expect([button.textContent, chips().length, clear().disabled]).toEqual(['☷ Filter · 1', 0, true]);
});
