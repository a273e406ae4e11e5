/*
 * Runs the program on a throwaway computer with a home folder of its own and checks what is left
 * when it ends, when it meets a profile under another name, when its start fails and when it runs
 * from a copy of dist. The tests look from outside: at exit codes, running processes, window text
 * and the files in the home folder. Each test puts its computer into one shared variable, which a
 * hook closes afterwards. Two helpers prepare what has to exist before a start, an encrypted
 * secret and a long film.
 */
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { createSecureStorage } from '../src/desktop/secure-storage.ts';
import { startKeychain } from '../tools/keychain.ts';
import { endProcess, until } from './support/attach.ts';
import { isRunning, startedBy } from './support/processes.ts';
import { type Computer, openComputer } from './support/signed-in.ts';

let computer: Computer;
// A test has to assign to this variable and not to a local one, or its computer stays open. The
// question mark covers a first test that failed before it had a computer.
afterEach(() => computer?.close());

test.each(['the user quits', 'the browser is killed'])('when %s, nothing goes on unseen', async (end) => {
  computer = await openComputer();
  // Beforehand: a browser that has run for a minute is worth a new start.
  const film = makeFilm(computer.home);
  const { program, page } = await computer.openWorkspace();
  // Not awaited, because the call is still pending when the program is ended. The inner catch
  // handles a failed conversion inside the page; the catch below handles the page vanishing under
  // the call, which would otherwise surface as an unhandled rejection.
  const conversion = page.evaluate(`ferlane.getVideoPlayback(${JSON.stringify(film)}, '').catch(() => {})`);
  conversion.catch(() => {});
  await until('the conversion', async () => startedBy(program).some(({ command }) => command.includes('ffmpeg')));
  // Listed while the program still lives: the check after its end needs these very processes, and
  // by then there is no parent left to find them by.
  const started = startedBy(program);
  if (end === 'the user quits') page.evaluate('ferlane.quitApp()').catch(() => {});
  else endProcess(started.find(({ command }) => command.includes('remote-debugging-pipe'))?.pid ?? 0, 'SIGKILL');
  // Quitting counts as success; losing the browser makes the program end by itself with 1,
  // although it was not the process that was killed.
  expect(await program.ended).toBe(end === 'the user quits' ? 0 : 1);
  await until('the end of all', async () => !started.some(isRunning));
  const profile = readdirSync(join(computer.home, 'config/Ferlane'));
  // SQLite removes its -wal file when the last connection closes properly, so its absence shows
  // that the library was closed even after the browser was killed.
  expect(profile.filter((name) => /thumbnails|previews|playback|-wal/.test(name))).toEqual([]);
});

test('a former profile and its passwords are taken over once, the old one stays', async () => {
  computer = await openComputer();
  const profile = (name: string) => join(computer.home, 'config', name);
  const secret = 'pond5-ftps-credentials.enc';
  const formerSecret = await encryptAs('pellwick', 'user and password', join(computer.home, 'data'));
  mkdirSync(profile('pellwick'), { recursive: true });
  writeFileSync(join(profile('pellwick'), 'pellwick-settings.json'), '{"addedFolders":[{"path":"/a","name":"a"}]}');
  writeFileSync(join(profile('pellwick'), secret), formerSecret);

  const { program, page } = await computer.openWorkspace();
  expect(await page.evaluate('ferlane.getAddedFolders()')).toMatchObject([{ path: '/a' }]);
  await program.stop();
  // The output may hold neither the decrypted secret nor a report that the takeover failed.
  expect(program.output()).not.toMatch(/user and password|could not be migrated/);
  expect(readFileSync(join(profile('Ferlane'), `${secret}.legacy-encrypted-backup`))).toEqual(formerSecret);
  const ownSecret = readFileSync(join(profile('Ferlane'), secret));
  expect(ownSecret).not.toEqual(formerSecret);

  const again = await computer.openWorkspace();
  await again.program.stop();
  // What the program can read it leaves alone: encrypted anew, it would look different.
  expect(readFileSync(join(profile('Ferlane'), secret))).toEqual(ownSecret);
  // The sorted order is fixed by the second letter: "pellwick-settings.json" comes before
  // "pond5-ftps-credentials.enc".
  expect(readdirSync(profile('pellwick')).sort()).toEqual(['pellwick-settings.json', secret]);
});

// Each row names an entry of the profile that the test replaces with a plain text file. As a
// library it has no SQLite header; as "windows" it stands where a folder is needed, so paths
// through it fail with ENOTDIR.
test.each([
  ['a damaged library', 'ferlane.sqlite', 'file is not a database'],
  ['a profile that the browser cannot use', 'windows', 'ENOTDIR'],
])('%s stops the start with its reason, and stays as it is', async (_, name, reason) => {
  computer = await openComputer();
  const profile = join(computer.home, 'config/Ferlane');
  mkdirSync(profile, { recursive: true });
  writeFileSync(join(profile, name), 'something else');
  // Another user of the computer may have put a browser's profile there, with programs in it.
  const temporary = join(computer.home, 'temporary');
  const foreign = join(temporary, 'ferlane-start-up-failure');
  mkdirSync(foreign, { recursive: true });
  // With its own TMPDIR the program's temporary files land where the test can list them.
  const program = await computer.start({ env: { TMPDIR: temporary } });
  const box = await program.page('Ferlane could not start');
  const text = await box.innerText('body');
  // The path of the library is expected in both cases, also when "windows" is the entry that broke
  // the start.
  for (const part of [join(profile, 'ferlane.sqlite'), reason, 'have not been deleted']) expect(text).toContain(part);
  await box.click('button');
  await program.ended;
  expect(readFileSync(join(profile, name), 'utf8')).toBe('something else');
  expect(readdirSync(foreign)).toEqual([]);
  expect(readdirSync(temporary).filter((left) => left.startsWith('ferlane'))).toEqual([basename(foreign)]);
});

test('a package of the program opens no door for tests, whatever it is started with', async () => {
  computer = await openComputer();
  const installed = join(computer.home, 'installed');
  cpSync('dist', installed, { recursive: true });
  // Node looks for packages in each folder upwards from the entry, so the copy in "installed"
  // finds this link one level above itself.
  symlinkSync(resolve('node_modules'), join(computer.home, 'node_modules'));
  const program = await computer.start({ entry: join(installed, 'src/main/main.js'), attach: false });
  const commands = () => startedBy(program).map(({ command }) => command);
  // Without attaching, the test cannot ask for a page; a renderer process is the sign that one
  // exists.
  await until('the first page', async () => commands().some((command) => command.includes('type=renderer')));
  expect(commands().join('\n')).not.toContain('remote-debugging-port');
  await program.stop();
});

/** As a program of that name would have left it in this user's keychain. */
async function encryptAs(name: string, text: string, keychainFolder: string): Promise<Buffer> {
  mkdirSync(keychainFolder, { recursive: true, mode: 0o700 });
  const keychain = await startKeychain(keychainFolder, 'test');
  // Encryption runs in the test process itself, so the keychain's variables have to be in its own
  // environment. They stay set after the return.
  Object.assign(process.env, keychain.environment);
  return createSecureStorage(() => name)
    .encrypt(text)
    .finally(keychain.stop);
}

/** Long enough that its conversion never ends by itself here. */
function makeFilm(folder: string): string {
  const film = join(folder, 'long.mov');
  const pattern = ['-f', 'lavfi', '-i', 'testsrc2=s=1920x1080:d=2'];
  execFileSync('ffmpeg', ['-v', 'error', ...pattern, '-c:v', 'mpeg4', join(folder, 'short.mov')]);
  // Only two seconds are encoded. Looping them 200 more times gives 201 × 2 = 402 seconds, and
  // copying the stream spares a second encoding.
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '200', '-i', join(folder, 'short.mov'), '-c', 'copy', film]);
  return film;
}
