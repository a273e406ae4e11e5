import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { extname, join } from 'node:path';
import type { DesktopDialogs, FileFilter } from './types.ts';

type PickerKind = 'folder' | 'file' | 'save';

interface PickerOptions {
  title?: string;
  defaultPath?: string;
  filters?: FileFilter[];
}

interface PickerCommand {
  program: string;
  args: string[];
  /** Texts for a script; they never become part of its source. */
  env?: Record<string, string>;
}

/** Without a title the window would bear the name of the picker's program. */
const OWN_NAME = 'Ferlane';

/** The system's own pickers for folders and files, each a program of its own. */
export function createPickers(): Pick<DesktopDialogs, 'openFolder' | 'openFile' | 'saveFile'> {
  return {
    openFolder: (options = {}) => pick('folder', options),
    openFile: (options = {}) => pick('file', options),
    saveFile,
  };
}

/** A name without an ending gets that of the file type. */
async function saveFile(options: PickerOptions = {}): Promise<string | null> {
  const path = await pick('save', options);
  const ending = options.filters?.[0]?.extensions[0];
  if (!path || !ending || ending === '*' || extname(path)) return path;
  const complete = `${path}.${ending}`;
  // The user has not been asked yet whether to replace this file.
  return existsSync(complete) ? saveFile({ ...options, defaultPath: complete }) : complete;
}

async function pick(kind: PickerKind, options: PickerOptions): Promise<string | null> {
  for (const command of commandsFor(process.platform, kind, options)) {
    const answer = await run(command);
    if (answer !== 'missing') return answer;
  }
  throw new Error('Install zenity or kdialog: Ferlane needs one of them to ask for files and folders.');
}

function run({ program, args, env }: PickerCommand): Promise<string | null | 'missing'> {
  return new Promise((resolve, reject) => {
    const settings = { env: { ...process.env, ...env }, windowsHide: true };
    const child = execFile(program, args, settings, (error, stdout, stderr) => {
      process.off('exit', close);
      if (error?.code === 'ENOENT') resolve('missing');
      else if (error && Number(error.code) !== 1) reject(new Error(`The file dialog failed: ${stderr.trim()}`));
      else resolve(error ? null : stdout.replace(/\r?\n$/, '') || null);
    });
    // A picker that stayed open without the program would ask for nobody.
    const close = () => child.kill();
    process.once('exit', close);
  });
}

function commandsFor(platform: string, kind: PickerKind, options: PickerOptions): PickerCommand[] {
  if (platform === 'darwin') return [appleScript(kind, options)];
  if (platform === 'win32') return [powerShell(kind, options)];
  return [zenity(kind, options), kdialog(kind, options)];
}

function zenity(kind: PickerKind, { title = OWN_NAME, defaultPath, filters = [] }: PickerOptions): PickerCommand {
  const start = kind === 'folder' && defaultPath ? join(defaultPath, '/') : defaultPath;
  return {
    program: 'zenity',
    args: [
      '--file-selection',
      ...(kind === 'folder' ? ['--directory'] : []),
      ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
      `--title=${title}`,
      ...(start ? [`--filename=${start}`] : []),
      ...filters.map(({ name, extensions }) => `--file-filter=${name} | ${patterns(extensions)}`),
    ],
  };
}

function kdialog(kind: PickerKind, { title = OWN_NAME, defaultPath = '', filters = [] }: PickerOptions): PickerCommand {
  const command = { folder: '--getexistingdirectory', file: '--getopenfilename', save: '--getsavefilename' }[kind];
  const types = filters.map(({ name, extensions }) => `${name} (${patterns(extensions)})`).join('\n');
  return {
    program: 'kdialog',
    args: ['--title', title, command, defaultPath || '.', ...(types ? [types] : [])],
  };
}

function appleScript(kind: PickerKind, { title = '', defaultPath = '', filters = [] }: PickerOptions): PickerCommand {
  const choose = {
    folder: 'choose folder with prompt (item 1 of argv)',
    file: 'choose file with prompt (item 1 of argv)',
    save: 'choose file name with prompt (item 1 of argv)',
  }[kind];
  const [, folder = '', name = defaultPath] = /^(.*\/)([^/]*)$/.exec(defaultPath) ?? [];
  const start = kind === 'folder' ? defaultPath : folder;
  const types = filters.flatMap(({ extensions }) => extensions).filter((extension) => extension !== '*');
  const line = [
    choose,
    ...(kind === 'file' && types.length > 0 ? ['of type (items 4 thru -1 of argv)'] : []),
    ...(kind === 'save' && name ? ['default name (item 3 of argv)'] : []),
    ...(start ? ['default location POSIX file (item 2 of argv)'] : []),
  ].join(' ');
  const script = ['on run argv', `POSIX path of (${line})`, 'end run'].flatMap((text) => ['-e', text]);
  return { program: 'osascript', args: [...script, title, start, name, ...types] };
}

function powerShell(kind: PickerKind, { title = '', defaultPath = '', filters = [] }: PickerOptions): PickerCommand {
  const dialog = { folder: 'FolderBrowserDialog', file: 'OpenFileDialog', save: 'SaveFileDialog' }[kind];
  const fields =
    kind === 'folder'
      ? '$d.Description = $env:FERLANE_TITLE; $d.SelectedPath = $env:FERLANE_PATH'
      : '$d.Title = $env:FERLANE_TITLE; $d.FileName = $env:FERLANE_PATH; $d.Filter = $env:FERLANE_TYPES';
  const script = [
    'Add-Type -AssemblyName System.Windows.Forms',
    '[Console]::OutputEncoding = [Text.Encoding]::UTF8',
    `$d = New-Object System.Windows.Forms.${dialog}`,
    fields,
    '$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }',
    `if ($d.ShowDialog($owner) -ne 'OK') { exit 1 }`,
    `[Console]::Write($d.${kind === 'folder' ? 'SelectedPath' : 'FileName'})`,
  ].join('; ');
  const types = filters.map(({ name, extensions }) => `${name}|${patterns(extensions).replaceAll(' ', ';')}`).join('|');
  return {
    program: 'powershell',
    args: ['-NoProfile', '-STA', '-Command', script],
    env: { FERLANE_TITLE: title, FERLANE_PATH: defaultPath, FERLANE_TYPES: types },
  };
}

const patterns = (extensions: string[]) => extensions.map((extension) => `*.${extension}`).join(' ');
