// Finds the system programs that Ferlane uses and installs what is missing where it may. Plain
// JavaScript, because it runs before the packages are there.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, realpathSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * Any of `names` will do. `for`: what does not work without it. `required`: the program cannot start without it; the
 * tests need all. `everywhere`: not only Linux needs it.
 */
const programs = [
  { names: ['python3'], debian: 'python3', for: 'building the database package', tools: 'all', required: true },
  { names: ['make'], debian: 'make', for: 'building the database package', tools: 'all', required: true },
  { names: ['g++', 'c++'], debian: 'g++', for: 'building the database package', tools: 'all', required: true },
  {
    names: [
      'chromium',
      'google-chrome-stable',
      'google-chrome',
      'microsoft-edge-stable',
      'microsoft-edge',
      'chromium-browser',
    ],
    debian: 'chromium',
    for: 'every window',
    tools: 'all',
    required: true,
  },
  {
    names: ['exiftool'],
    debian: 'libimage-exiftool-perl',
    for: 'reading the metadata of many files quickly',
    tools: 'all',
    everywhere: true,
  },
  { names: ['ffmpeg'], debian: 'ffmpeg', for: 'pictures and playback of videos', tools: 'all', everywhere: true },
  {
    names: ['gs', 'gswin64c'],
    debian: 'ghostscript',
    for: 'pictures of EPS and Illustrator files',
    tools: 'all',
    everywhere: true,
  },
  { names: ['lsof'], debian: 'lsof', for: 'noticing that another program is writing a file', tools: 'all' },
  { names: ['zenity', 'kdialog'], debian: 'zenity', for: 'choosing folders and files', tools: 'all' },
  { names: ['Xvfb'], debian: 'xvfb', for: 'windows without a display', tools: 'headless', required: true },
  { names: ['openbox'], debian: 'openbox', for: 'windows without a display', tools: 'headless', required: true },
  { names: ['fc-list'], debian: 'fontconfig fonts-liberation', for: 'readable text', tools: 'headless' },
  { names: ['dbus-daemon'], debian: 'dbus-daemon', for: 'a keychain on a machine without one', tools: 'keychain' },
  {
    names: ['gnome-keyring-daemon'],
    debian: 'gnome-keyring',
    for: 'a keychain on a machine without one',
    tools: 'keychain',
  },
  { names: ['openssl'], debian: 'openssl', for: 'the tests with encrypted connections', tools: 'test' },
  { names: ['ps'], debian: 'procps', for: 'the tests that end programs', tools: 'test' },
  { names: ['heif-enc'], debian: 'libheif-examples', for: 'the tests with HEIC photos', tools: 'test' },
  { names: ['unzip'], debian: 'unzip', for: 'the tests of ZIP archives', tools: 'test' },
];

/** Names everything that is missing, and answers false when the tool cannot do its work without it. */
export function ensureSystemPrograms(tool) {
  // Looked up again after an installation, so that the messages and the answer below tell what is
  // still missing then.
  let missing = missingFor(tool);
  // Windows has no `getuid`, so nobody counts as root there.
  const [hasApt, isRoot] = [existsSync('/etc/debian_version'), process.getuid?.() === 0];
  if (hasApt && isRoot && missing.length > 0) {
    install(packagesOf(missing));
    missing = missingFor(tool);
  }
  for (const { names, for: purpose } of missing) console.log(`Missing: ${names[0]}, for ${purpose}.`);
  const packages = packagesOf(missing);
  if (hasApt && !isRoot && packages.length > 0) {
    console.log(`To install what is missing:\n  sudo apt-get install ${packages.join(' ')}`);
  }
  // `isUbuntu` reads a file that macOS and Windows lack. It is not reached there, because
  // `missingFor` leaves browsers out on both.
  if (missing.some(isBrowser) && (isUbuntu() || findPrograms('chromium', 'chromium-browser').length > 0)) {
    console.log(
      'Chromium as a snap may not read the folder in which Ferlane keeps its windows’ profile. ' +
        'Install Google Chrome or Microsoft Edge instead.',
    );
  }
  // Only `start` puts up with gaps. With nothing but ffmpeg missing, `start` goes on, while `test`
  // and `bench` get false; a missing `required` program stops all three.
  return !missing.some(({ required }) => required || tool !== 'start');
}

/**
 * Selects by platform, tool and environment first, then searches the folders. A browser that is
 * found only as a snap counts as lacking, whereas for other programs any file found will do.
 */
function missingFor(tool) {
  const isLacking = (program) => !findPrograms(...program.names).some((file) => !isBrowser(program) || !isSnap(file));
  // Browsers lie in folders of their own there: the program looks for one when it starts.
  if (['win32', 'darwin'].includes(process.platform))
    return programs.filter((each) => each.everywhere && isLacking(each));
  // What the session already offers need not be installed for `start`: with a display and a
  // session bus, only the programs marked `all` are wanted. The other tools want every group,
  // whatever the environment holds.
  const { DISPLAY, WAYLAND_DISPLAY, DBUS_SESSION_BUS_ADDRESS, FERLANE_BROWSER_PATH } = process.env;
  const wanted = new Set(['all']);
  if (tool !== 'start') wanted.add('test');
  if (tool !== 'start' || !(DISPLAY || WAYLAND_DISPLAY)) wanted.add('headless');
  if (tool !== 'start' || !DBUS_SESSION_BUS_ADDRESS) wanted.add('keychain');
  // A browser named by this variable replaces the search; whether the path exists is not checked
  // here.
  const isNamed = (program) => isBrowser(program) && FERLANE_BROWSER_PATH;
  return programs.filter((each) => wanted.has(each.tools) && !isNamed(each) && isLacking(each));
}

/**
 * Browsers are recognised by their package name, so a change of `debian` in that entry would also
 * switch off the snap check and the special messages.
 */
const isBrowser = ({ debian }) => debian === 'chromium';
/**
 * The anchors keep `ID_LIKE=ubuntu` from matching: a system that only descends from Ubuntu is
 * treated like Debian.
 */
const isUbuntu = () => /^ID=ubuntu$/m.test(readFileSync('/etc/os-release', 'utf8'));
/** Ubuntu’s own `chromium-browser` only starts the snap. */
const isSnap = (file) =>
  /^\/snap\/|\/usr\/bin\/snap$/.test(realpathSync(file)) ||
  (file.endsWith('/chromium-browser') && existsSync('/snap/bin/chromium'));
/**
 * An entry may name several packages: `fontconfig fonts-liberation` becomes two. On Ubuntu the
 * browser is left out, since its package there would bring the snap that `missingFor` does not
 * accept.
 */
const packagesOf = (missing) =>
  missing.filter((program) => !isBrowser(program) || !isUbuntu()).flatMap(({ debian }) => debian.split(' '));

/**
 * Answers every match, not just the first, so that a snap early in the path does not hide a usable
 * browser further on. The order is that of the names, then that of the folders.
 */
function findPrograms(...names) {
  // `/usr/sbin` is added because the path of an ordinary user may lack it. Empty entries are
  // dropped: joined with a name, they would point into the current folder.
  const folders = `${process.env.PATH ?? ''}${delimiter}/usr/sbin`.split(delimiter).filter(Boolean);
  return names.flatMap((name) =>
    folders.flatMap((folder) => ['', '.exe'].map((ending) => join(folder, name + ending)).filter(existsSync)),
  );
}

/**
 * Needs root, which the caller checks. Failures are not reported back; the caller searches again
 * instead.
 */
function install(packages) {
  console.log(`Installing ${packages.join(', ')}…`);
  // Nobody can answer questions here, as input is closed off, so the packages are told not to ask
  // any. Only the error output is shown.
  const run = (...args) =>
    spawnSync('apt-get', ['-q', ...args], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }).status === 0;
  // The result is ignored: the package lists already on the machine may still do for the
  // installation.
  run('update');
  if (run('install', '-y', '--no-install-recommends', ...packages)) return;
  // One package that cannot be had must not keep the others away.
  for (const name of packages) run('install', '-y', '--no-install-recommends', name);
}
