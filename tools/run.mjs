// Runs one of the project's tools (`node tools/run.mjs test`). Plain JavaScript, because it works on
// an empty machine: it installs what the lock file names first, then bundles and runs the tool.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { ensureSystemPrograms } from './setup/system-programs.mjs';

/**
 * The parent of the tools folder. Moving there first lets relative paths such as `package.json`
 * and `node_modules` work wherever the command was given.
 */
const root = dirname(dirname(fileURLToPath(import.meta.url)));
const [tool = 'start', ...toolArguments] = process.argv.slice(2);
process.chdir(root);
stopOnOldNode();
/**
 * `exec` answers the first offending character as element 0: a root of `/home/a#b` gives “#”. For
 * any other tool, or without a match, the empty array leaves `unreadable` undefined.
 */
const [unreadable] = (tool === 'test' && /[#%?]/.exec(root)) || [];
if (unreadable) {
  stop(
    `The test runner cannot work in a folder with a “${unreadable}” in its path. Rename it, or move the project: ${root}`,
  );
}
// This has to come before the packages: `npm ci` may compile one of them, which takes Python, make
// and a C++ compiler.
if (['start', 'test', 'bench'].includes(tool) && !ensureSystemPrograms(tool)) process.exit(1);
installPackages();

/**
 * A static import would be resolved before any line here ran, when esbuild may not be installed
 * yet.
 */
const { build } = await import('esbuild');
/**
 * The bundle lies below the root, so that the packages left out of it are still found in the
 * root's `node_modules`.
 */
const bundle = join(root, '.cache', 'tools', `${tool}.mjs`);
await build({
  entryPoints: [join(root, 'tools', `${tool}.ts`)],
  outfile: bundle,
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  sourcemap: 'inline',
  logLevel: 'error',
});
const { main } = await import(pathToFileURL(bundle).href);
process.exitCode = (await main(toolArguments)) ?? 0;

function stopOnOldNode() {
  // Takes the first version number out of the range: `>=22.6.0` would give `22.6.0`. Only major
  // and minor are compared after that.
  const needed = JSON.parse(readFileSync('package.json', 'utf8')).engines.node.match(/[\d.]+/)[0];
  const [major, minor] = process.versions.node.split('.').map(Number);
  const [leastMajor, leastMinor] = needed.split('.').map(Number);
  if (major > leastMajor || (major === leastMajor && minor >= leastMinor)) return;
  stop(`Ferlane needs Node.js ${needed} or later; this is ${process.versions.node}.`);
}

function stop(reason) {
  console.error(reason);
  process.exit(1);
}

function installPackages() {
  // A changed lock file or another Node.js version gives another hash, and so a new installation;
  // compiled packages can depend on both.
  const state = createHash('sha256').update(readFileSync('package-lock.json')).update(process.version).digest('hex');
  const stamp = join('node_modules', '.ferlane-installed');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === state) return;
  console.log('Installing packages…');
  const ccache = spawnSync('ccache', ['--version']).status === 0;
  const { status } = spawnSync('npm', ['ci'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    // The variable is for older npm versions, which ignore `allowScripts`.
    env: { ...process.env, ONNXRUNTIME_NODE_INSTALL: 'skip', ...(ccache && { CC: 'ccache gcc', CXX: 'ccache g++' }) },
  });
  if (status !== 0) {
    const [unbuildable] = /[&()[\]{}'"`$;|<>*!]/.exec(root) ?? [];
    if (unbuildable) {
      stop(
        `A package may not have been compiled because of the “${unbuildable}” in the path of this folder. Rename it, or move the project: ${root}`,
      );
    }
    // The status is null when npm could not be started or was ended by a signal; that counts as a
    // failure too. The stamp stays unwritten, so the next run tries again.
    process.exit(status ?? 1);
  }
  mkdirSync('node_modules', { recursive: true });
  writeFileSync(stamp, state);
}
