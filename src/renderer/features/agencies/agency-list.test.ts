// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { restoreAgencyInclusion, restoreAgencyNames } from './agency-list.ts';

beforeEach(() => localStorage.clear());

test('added agencies follow the built-in ones, each once', () => {
  localStorage.setItem('ferlane.customAgencies', '[{"name":"My server"},{"name":"Pond5"},{"name":""},null]');
  const names = restoreAgencyNames();
  expect(names.slice(-2)).toEqual(['AmazingAerials', 'My server']);
  expect(names).toHaveLength(9);
});

test('agencies keep their order after a restart: the user’s own come last', () => {
  localStorage.setItem('ferlane.customAgencies', '[{"name":"My server"}]');
  localStorage.setItem('ferlane.agencyInclusion', '{"My server":{},"Storyblocks":{},"123RF":{}}');
  expect(restoreAgencyNames().slice(-3)).toEqual(['123RF', 'Storyblocks', 'My server']);
});

test('every agency starts switched off; stored choices stand, but no photos for video agencies', () => {
  localStorage.setItem(
    'ferlane.agencyInclusion',
    '{"Pond5":{"exclusive":true},"VideoHive":{"enabled":true,"photos":true},"Dropped":{"enabled":true}}',
  );
  const inclusion = restoreAgencyInclusion(restoreAgencyNames());
  expect(inclusion.Shutterstock).toEqual({ enabled: false, photos: true, videos: true, exclusive: false });
  expect(inclusion.AmazingAerials?.exclusive).toBe(true);
  expect(inclusion.Pond5).toEqual({ enabled: true, photos: true, videos: true, exclusive: true });
  expect(inclusion.VideoHive).toEqual({ enabled: true, photos: false, videos: true, exclusive: false });
  expect(inclusion.Dropped).toBeUndefined();
});

test('unreadable storage counts as none', () => {
  localStorage.setItem('ferlane.customAgencies', '[{');
  localStorage.setItem('ferlane.agencyInclusion', '"all"');
  expect(restoreAgencyNames()).toHaveLength(8);
  expect(restoreAgencyInclusion(['Pond5']).Pond5?.enabled).toBe(false);
});
