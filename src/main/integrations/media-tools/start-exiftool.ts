import type { ChildProcess, ChildProcessWithoutNullStreams } from 'node:child_process';
import { startProgram } from '../../platform/start-program.ts';
import { exiftoolCommand } from './exiftool-program.ts';
import { withLineBreaks } from './line-breaks.ts';
import { withLimits } from './program-limits.ts';

const LIMITS = { memoryMegabytes: 1500 };

/**
 * Becomes ExifTool. Its child passes this program's commands on, and says goodbye once they end: ExifTool
 * would wait for more for ever after this program was killed. What it is writing then, it finishes.
 */
const BECOME_EXIFTOOL = `
  $SIG{PIPE} = 'IGNORE';
  pipe my $input, my $commands;
  if (fork) {
    close $commands;
    open STDIN, '<&', $input;
    exec $^X, @ARGV;
  }
  close $_ for $input, *STDOUT, *STDERR;
  while (sysread STDIN, my $text, 65536) { syswrite $commands, $text or exit }
  syswrite $commands, "\\n-stay_open\\nFalse\\n";
`;

/** Starts an ExifTool that takes commands from its input. */
export async function startExifTool(): Promise<ChildProcess> {
  const child = await start();
  const { stdin } = child;
  const write = stdin.write.bind(stdin) as (...args: unknown[]) => boolean;
  stdin.write = (text: unknown, ...more: unknown[]) =>
    write(typeof text === 'string' ? withLineBreaks(text) : text, ...more);
  return child;
}

async function start(): Promise<ChildProcessWithoutNullStreams> {
  const [program, args] = await exiftoolCommand(['-stay_open', 'True', '-@', '-']);
  const settings = { env: { PATH: process.env.PATH, LANG: 'C' }, windowsHide: true };
  if (process.platform === 'win32') return startProgram(program, args, settings);
  // Its own process group: a Ctrl+C in the terminal must not end it while it writes.
  return startProgram(...withLimits('perl', ['-e', BECOME_EXIFTOOL, program, ...args], LIMITS), {
    ...settings,
    detached: true,
  });
}
