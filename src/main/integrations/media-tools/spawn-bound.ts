import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';

/** Becomes the program. Its child waits for the input's end, which comes with this process's, and ends the program. */
const BECOME_PROGRAM = `
  my $program = $$;
  if (!fork) {
    close $_ for *STDOUT, *STDERR;
    sysread STDIN, my $text, 1;
    kill 'KILL', $program if getppid == $program;
    exit;
  }
  exec { $ARGV[0] } @ARGV or die "$ARGV[0]: $!\\n";
`;

/** Starts a program that may work for minutes, and must not go on when this process is killed. */
export function spawnBound(program: string, args: string[]): ChildProcessWithoutNullStreams {
  const settings = { windowsHide: true };
  if (process.platform === 'win32') return spawn(program, args, settings);
  return spawn('perl', ['-e', BECOME_PROGRAM, program, ...args], settings);
}
