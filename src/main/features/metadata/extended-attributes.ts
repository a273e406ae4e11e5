import { runProgram } from '../../integrations/media-tools/run-program.ts';

const LIMIT = { timeoutMs: 10_000 };

/** The marks, comments and download sources that systems keep beside a file's content. Not every disk knows them. */
export async function copyExtendedAttributes(from: string, to: string): Promise<void> {
  try {
    if (process.platform === 'linux') {
      await runProgram('cp', ['--attributes-only', '--preserve=xattr', '--', from, to], LIMIT);
    } else if (process.platform === 'darwin') {
      await copyOnMac(from, to);
    }
  } catch {
    // The words matter more.
  }
}

async function copyOnMac(from: string, to: string): Promise<void> {
  const { stdout } = await runProgram('/usr/bin/xattr', [from], LIMIT);
  for (const name of stdout.toString().split('\n').filter(Boolean)) {
    const value = await runProgram('/usr/bin/xattr', ['-px', name, from], LIMIT);
    await runProgram('/usr/bin/xattr', ['-wx', name, value.stdout.toString(), to], LIMIT);
  }
}
