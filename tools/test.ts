import { spawn } from 'node:child_process';
import { buildProgram } from './build.ts';
import { main as checkTypes } from './types.ts';

/** Everything that has to hold: types, style, the parts one by one, the program in real windows. */
export async function main(filters: string[]): Promise<number> {
  const build = buildProgram();
  const checks = await Promise.all([checkTypes(), run('biome', 'check')]);
  await build;
  const tests = await run('vitest', 'run', ...filters);
  return Math.max(...checks, tests);
}

function run(program: string, ...args: string[]): Promise<number> {
  return new Promise((resolve) => {
    const child = spawn(`node_modules/.bin/${program}`, args, {
      stdio: 'inherit',
      shell: process.platform === 'win32',
    });
    child.on('close', (code) => resolve(code ?? 1));
  });
}
