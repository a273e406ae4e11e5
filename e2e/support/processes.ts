import { execFileSync } from 'node:child_process';
import type { Program } from './program.ts';

interface StartedProcess {
  pid: number;
  parent: number;
  command: string;
}

/** The processes that a program has started, and theirs. */
export function startedBy({ pid }: Pick<Program, 'pid'>): StartedProcess[] {
  const all = running();
  const below = (parent: number): StartedProcess[] =>
    all.filter((found) => found.parent === parent).flatMap((child) => [child, ...below(child.pid)]);
  return below(pid);
}

export const isRunning = ({ pid }: StartedProcess) => running().some((found) => found.pid === pid);

function running(): StartedProcess[] {
  const lines = execFileSync('ps', ['-eo', 'pid=,ppid=,stat=,args='], { encoding: 'utf8' }).split('\n');
  return lines.flatMap((line) => {
    const [, pid, parent, command = ''] = /^\s*(\d+)\s+(\d+)\s+[^Z]\S*\s+(.*)$/.exec(line) ?? [];
    return pid ? [{ pid: Number(pid), parent: Number(parent), command }] : [];
  });
}
