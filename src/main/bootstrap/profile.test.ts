/*
 * Tests the profile takeover on real files in temporary folders, and the single-instance claim on
 * an in-memory desktop. `machine` lays out an application data folder and returns a `migrate`
 * bound to it, so a test can run the takeover again on the same state. The test of simultaneous
 * starts uses real child processes instead, because the takeover holds its lock synchronously.
 */
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../desktop/memory.fixture.ts';
import { testProgram } from '../persistence/library.fixture.ts';
import { migrateProfile } from './profile.ts';
import { claimSingleInstance } from './single-instance.ts';

/**
 * Keys of `files` are paths below the application data folder. `userData` names the folder the
 * program would use at its start; it is not created unless a file lies in it.
 */
function machine(files: Record<string, string>, userData = 'Ferlane') {
  const appData = mkdtempSync(join(tmpdir(), 'ferlane-profile-'));
  onTestFinished(() => rmSync(appData, { recursive: true }));
  for (const [name, content] of Object.entries(files)) {
    // The `..` drops the file's own name, so this makes the folder that holds it.
    mkdirSync(join(appData, name, '..'), { recursive: true });
    writeFileSync(join(appData, name), content);
  }
  const desktop = createMemoryDesktop({ folders: { appData, userData: join(appData, userData) } });
  desktop.app.setName('Ferlane');
  return { appData, app: desktop.app, migrate: () => migrateProfile(desktop.app, join(appData, 'ferlane')) };
}

test('a former profile is taken over once, the old one untouched', () => {
  const { appData, app, migrate } = machine({
    'pellwick/pellwick.sqlite': 'library',
    'pellwick/pellwick-settings.json': '{}',
    'Ferlane/Local Storage/x': 'pages',
  });
  // `Ferlane` exists already but holds no `ferlane.sqlite`, so the takeover is still due.
  expect(migrate()).toEqual({ path: join(appData, 'Ferlane'), migrated: true });
  expect(readFileSync(join(appData, 'Ferlane/ferlane.sqlite'), 'utf8')).toBe('library');
  expect(existsSync(join(appData, 'Ferlane/ferlane-settings.json'))).toBe(true);
  expect(existsSync(join(appData, 'pellwick/pellwick.sqlite'))).toBe(true);
  // The folder was not empty, so it was set aside under this process's id instead of being
  // deleted.
  expect(existsSync(join(appData, `Ferlane.pre-migration-${process.pid}/Local Storage/x`))).toBe(true);
  expect(app.folder('userData')).toBe(join(appData, 'Ferlane'));
  // The former profile is still there; it is the library now in `Ferlane` that stops a second
  // takeover.
  expect(migrate().migrated).toBe(false);
});

test('of several programs that start at once, one takes the former profile over, and the others find its library', async () => {
  // Copying this many files takes a while, which gives the three programs time to meet at the
  // lock.
  const films = Array.from({ length: 1500 }, (_, n) => [`pellwick/thumbnails/${n}`, 'picture']);
  const { appData } = machine({ 'pellwick/pellwick.sqlite': 'library', ...Object.fromEntries(films) });
  const migrate = testProgram('bootstrap/test-programs/migrate-profile.ts');
  const answers = await Promise.all(
    [1, 2, 3].map(async () => {
      const program = migrate(appData);
      // `once` answers with the event's arguments, hence the double brackets. A program that
      // closes without printing leaves the first promise open, and the test times out.
      const [[answer]] = await Promise.all([once(program.stdout ?? program, 'data'), once(program, 'close')]);
      return String(answer);
    }),
  );
  // Which program wins is left open, so the answers are sorted before they are compared.
  expect(answers.sort()).toEqual(['false', 'false', 'true']);
  // A second takeover would have set the first one's folder aside under such a name.
  expect(readdirSync(appData).filter((name) => name.includes('pre-migration'))).toEqual([]);
});

test('a current library is never replaced, a folder chosen elsewhere never moved', () => {
  const both = machine({ 'pellwick/pellwick.sqlite': 'old', 'Ferlane/ferlane.sqlite': 'new' });
  expect(both.migrate().migrated).toBe(false);
  expect(readFileSync(join(both.appData, 'Ferlane/ferlane.sqlite'), 'utf8')).toBe('new');
  // `elsewhere` is none of the default folders, so `migrateProfile` returns before it considers
  // the former profile.
  const chosen = machine({ 'pellwick/pellwick.sqlite': 'old', 'elsewhere/pellwick-settings.json': '{}' }, 'elsewhere');
  expect(chosen.migrate()).toEqual({ path: join(chosen.appData, 'elsewhere'), migrated: false });
  // The settings file gets its present name even in a chosen folder, and the exact list shows that
  // no library was copied in.
  expect(readdirSync(join(chosen.appData, 'elsewhere'))).toEqual(['ferlane-settings.json']);
});

test('launches during start-up bring one window forward once the program is ready', () => {
  const desktop = createMemoryDesktop();
  const inspector = desktop.windows.create({ width: 1, height: 1, title: 'Inspector' });
  const workspace = desktop.windows.create({ width: 1, height: 1, title: 'Ferlane' });
  // Made first and marked by its query, the inspector must still not be the window brought
  // forward.
  inspector.loadPage('/app/index.html', { inspector: '1' });
  workspace.loadPage('/app/index.html');
  const focused: string[] = [];
  inspector.focus = () => void focused.push('inspector');
  workspace.focus = () => void focused.push('workspace');
  let isShuttingDown = false;
  const instance = claimSingleInstance({
    app: desktop.app,
    isShuttingDown: () => isShuttingDown,
    getWindows: desktop.windows.all,
    activate: () => {},
  });
  // Launches before `ready()` focus nothing; the three together then lead to a single focus.
  for (let launch = 0; launch < 3; launch++) desktop.control.fire('second-instance');
  expect(focused).toEqual([]);
  instance.ready();
  expect(focused).toEqual(['workspace']);

  // While it quits, it starts again at its end instead.
  const once = vi.spyOn(process, 'once').mockReturnThis();
  // `isShuttingDown` is passed as a function, so this change reaches the instance already claimed.
  isShuttingDown = true;
  for (let launch = 0; launch < 2; launch++) desktop.control.fire('second-instance');
  // `once` is the spy here, not the import. Two launches leave one exit listener, and the mock
  // keeps it from being registered on the test's own process.
  expect(once.mock.calls.map(([event]) => event)).toEqual(['exit']);
  expect(focused).toEqual(['workspace']);
});
