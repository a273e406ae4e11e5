import { spawn } from 'node:child_process';
import { chmodSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/**
 * Gives this process, and all that it starts, a folder of its own for temporary files, which goes when the process
 * has ended, however that ends: browsers and interrupted tests leave files behind.
 */
export function useOwnTemporaryFolder(): void {
  if (process.platform === 'win32') return;
  // Programs put sockets there, whose paths have to be short.
  const parent = tmpdir().length > 30 ? '/tmp' : tmpdir();
  const folder = mkdtempSync(join(parent, 'ferlane-'));
  // Some tests do without their own rights for a while.
  chmodSync(folder, 0o755);
  process.env.TMPDIR = folder;
  // The shell's input closes when this process is gone; programs may still be saving then.
  const script = 'cat > /dev/null; rm -rf "$1"; sleep 5; rm -rf "$1"';
  const shell = spawn('sh', ['-c', script, 'sh', folder], { stdio: ['pipe', 'ignore', 'ignore'], detached: true });
  shell.unref();
}
