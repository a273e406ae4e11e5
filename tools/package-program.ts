import { spawn } from 'node:child_process';

/** Runs a program that an installed package brings, and answers its exit code. */
export function runPackageProgram(name: string, ...args: string[]): Promise<number> {
  return new Promise((resolve) => {
    const child = spawn(`node_modules/.bin/${name}`, args, { stdio: 'inherit', shell: process.platform === 'win32' });
    child.on('close', (code) => resolve(code ?? 1));
  });
}
