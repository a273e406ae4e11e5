interface ProgramLimits {
  memoryMegabytes: number;
  /** Time on the processor: a program that waits for a slow disk uses none. */
  processorSeconds?: number;
}

/** Becomes the program that its arguments name; a system without one of the limits runs it all the same. */
const LIMITED = 'ulimit -v "$0" 2>/dev/null; ulimit -t "$1" 2>/dev/null; shift; exec "$@"';

/**
 * The program and its arguments so that it ends once it needs more than that: a file of a few kilobytes can unpack to
 * gigabytes, or keep a program busy for hours.
 */
export function withLimits(program: string, args: readonly string[], limits: ProgramLimits): [string, string[]] {
  if (process.platform === 'win32') return [program, [...args]];
  const { memoryMegabytes, processorSeconds } = limits;
  const [memory, time] = [String(memoryMegabytes * 1024), String(processorSeconds ?? 'unlimited')];
  return ['/bin/sh', ['-c', LIMITED, memory, time, program, ...args]];
}
