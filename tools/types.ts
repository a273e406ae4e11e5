import { spawn } from 'node:child_process';

/** Each folder is checked with the types of where it runs: `shared` knows neither Node nor a browser. */
const projects = ['tsconfig.json', 'src/shared/tsconfig.json', 'src/renderer/tsconfig.json'];

export async function main(): Promise<number> {
  const codes = await Promise.all(projects.map(check));
  return Math.max(...codes);
}

function check(project: string): Promise<number> {
  return new Promise((resolve) => {
    spawn('node_modules/.bin/tsc', ['-p', project], { stdio: 'inherit' }).on('close', (code) => resolve(code ?? 1));
  });
}
