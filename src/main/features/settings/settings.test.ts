/*
 * Checks the settings file and the settings calls of a page against a real database held in
 * memory. The first test follows one setting through file, library and live object, then forces a
 * write to fail. The second uses a desktop in memory with two windows to see which saved
 * preferences have effects beyond the library. Both share one library, which is closed before the
 * folder is deleted.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import { createPageMessages } from '../../ipc/page-messages.ts';
import { AssetDatabase } from '../../persistence/asset-database.ts';
import { createPreferences } from './preferences.ts';
import { createSettingsHandlers } from './settings-handlers.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-settings-'));
const library = new AssetDatabase(':memory:');
afterAll(() => {
  library.close();
  rmSync(folder, { recursive: true });
});

test('a saved setting is in the file, in the library and live; after a failure in none of them', () => {
  const path = join(folder, 'new', 'ferlane-settings.json');
  mkdirSync(join(folder, 'new'));
  // Content that does not parse counts as no settings, so the start is an empty object and not an
  // error.
  writeFileSync(path, 'no JSON');
  const { getSettings, saveSetting } = createPreferences(path, () => library);
  expect(getSettings()).toEqual({});
  saveSetting('favoriteFolders', ['a']);
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({ favoriteFolders: ['a'] });
  expect(library.getPreference('favoriteFolders')).toEqual(['a']);

  rmSync(path);
  // A folder in the file's place makes the final rename fail, after the temporary file has been
  // written.
  mkdirSync(path);
  expect(() => saveSetting('favoriteFolders', ['b'])).toThrow();
  expect(getSettings()).toEqual({ favoriteFolders: ['a'] });
  expect(library.getPreference('favoriteFolders')).toEqual(['a']);
  // The one remaining entry shows that the temporary file was cleared away after the failure.
  expect(readdirSync(join(folder, 'new'))).toEqual(['ferlane-settings.json']);
});

test('preferences need a plain key; three of them reach further than the page', () => {
  const desktop = createMemoryDesktop();
  const caller = { window: desktop.windows.create({ width: 1, height: 1, title: '' }), isMainFrame: true, url: '' };
  // The second window did not make the calls; it is there to show that a message reaches more than
  // the caller's window.
  desktop.windows.create({ width: 1, height: 1, title: '' });
  const [onLanguageChanged, uploadLog] = [vi.fn(), vi.fn()];
  // Held in an object so that the library can be opened midway, after the handlers were created.
  const opened = { library: null as typeof library | null };
  const { saveAppPreference, getAppPreference, saveAgencyInclusion } = createSettingsHandlers({
    messages: createPageMessages(desktop.windows),
    getDatabase: () => opened.library,
    uploadLog,
    onLanguageChanged,
    getAppVersion: () => '1.0.0',
  });
  expect(saveAppPreference(caller, 'ui.language', 'es')).toBe(true);
  expect(onLanguageChanged).toHaveBeenCalledWith('es');
  expect([getAppPreference(caller, 'ui.language'), saveAgencyInclusion(caller, {})]).toEqual([null, false]);

  opened.library = library;
  for (const key of ['', 'a b', '../x', 'x'.repeat(101), 7 as never]) {
    expect([saveAppPreference(caller, key, 1), getAppPreference(caller, key)]).toEqual([false, null]);
  }
  // A stored false has to come back as false; a fallback that tested for truth would turn it into
  // null.
  saveAppPreference(caller, 'gallery.shown', false);
  expect(getAppPreference(caller, 'gallery.shown')).toBe(false);
  saveAppPreference(caller, 'toReviseAssetPaths', ['/a.jpg']);
  for (const { sent } of desktop.control.windows)
    expect(sent).toEqual([{ name: 'onToReviseUpdated', args: [['/a.jpg']] }]);
  saveAppPreference(caller, 'uploads.settings', { maxConcurrent: '3', retryFailed: 1 });
  expect(uploadLog).toHaveBeenCalledWith(
    'info',
    'settings.saved',
    expect.objectContaining({ maxConcurrent: 3, retryFailed: true, agencyOrder: [] }),
  );
});
