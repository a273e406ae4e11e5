// Finds the system programs that Ferlane uses and installs what is missing where it may. Plain
// JavaScript, because it runs before the packages are there.
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/**
 * Any of `names` will do. `for`: what does not work without it. `required`: nothing works without it.
 * `everywhere`: not only Linux needs it.
 */
const programs = [
  { names: ['python3'], debian: 'python3', for: 'building the database package', tools: 'all', required: true },
  { names: ['make'], debian: 'make', for: 'building the database package', tools: 'all', required: true },
  { names: ['g++', 'c++'], debian: 'g++', for: 'building the database package', tools: 'all', required: true },
  {
    names: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'],
    debian: 'chromium',
    for: 'every window',
    tools: 'all',
    required: true,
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
  { names: ['Xvfb'], debian: 'xvfb', for: 'windows on a machine without a display', tools: 'headless' },
  { names: ['openbox'], debian: 'openbox', for: 'windows on a machine without a display', tools: 'headless' },
  { names: ['dbus-daemon'], debian: 'dbus-daemon', for: 'a keychain on a machine without one', tools: 'keychain' },
  {
    names: ['gnome-keyring-daemon'],
    debian: 'gnome-keyring',
    for: 'a keychain on a machine without one',
    tools: 'keychain',
  },
  {
    names: ['exiftool'],
    debian: 'libimage-exiftool-perl',
    for: 'the tests that look into written files',
    tools: 'test',
  },
  { names: ['heif-enc'], debian: 'libheif-examples', for: 'the tests with HEIC photos', tools: 'test' },
  { names: ['unzip'], debian: 'unzip', for: 'the tests of ZIP archives', tools: 'test' },
  { names: ['fc-list'], debian: 'fontconfig fonts-liberation', for: 'readable text', tools: 'headless' },
];

/** Answers false when something is missing without which nothing works. */
export function ensureSystemPrograms(tool) {
  if (process.platform === 'win32' || process.platform === 'darwin') return reportElsewhere();
  const missing = missingFor(tool);
  if (missing.length === 0) return true;
  const packages = missing.flatMap(({ debian }) => debian.split(' '));
  if (existsSync('/etc/debian_version')) {
    if (process.getuid() === 0) install(packages);
    else
      console.log(
        `Ferlane uses programs that are missing here. To install them:\n  sudo apt-get install ${packages.join(' ')}`,
      );
  }
  return report(missingFor(tool));
}

function missingFor(tool) {
  const { DISPLAY, WAYLAND_DISPLAY, DBUS_SESSION_BUS_ADDRESS } = process.env;
  const wanted = new Set(['all']);
  if (tool !== 'start') wanted.add('test');
  if (tool !== 'start' || !(DISPLAY || WAYLAND_DISPLAY)) wanted.add('headless');
  if (tool !== 'start' || !DBUS_SESSION_BUS_ADDRESS) wanted.add('keychain');
  return programs.filter(({ names, tools }) => wanted.has(tools) && !names.some(isOnPath));
}

const isOnPath = (name) =>
  `${process.env.PATH ?? ''}${delimiter}/usr/sbin`
    .split(delimiter)
    .some((folder) => folder && ['', '.exe'].some((ending) => existsSync(join(folder, name + ending))));

function install(packages) {
  console.log(`Installing ${packages.join(', ')}…`);
  const run = (...args) =>
    spawnSync('apt-get', ['-q', ...args], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    }).status === 0;
  run('update');
  if (run('install', '-y', '--no-install-recommends', ...packages)) return;
  // One package that cannot be had must not keep the others away.
  for (const name of packages) run('install', '-y', '--no-install-recommends', name);
}

function report(missing) {
  for (const { names, for: purpose, required } of missing) {
    console.log(`${required ? 'Needed' : 'Missing'}: ${names[0]}, for ${purpose}.`);
  }
  return !missing.some(({ required }) => required);
}

/** Browsers lie in folders of their own there: the program looks for one when it starts. */
function reportElsewhere() {
  return report(programs.filter(({ names, everywhere }) => everywhere && !names.some(isOnPath)));
}
