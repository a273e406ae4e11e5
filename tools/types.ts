import { runPackageProgram } from './package-program.ts';

/** Each folder is checked with the types of where it runs: `shared` knows neither Node nor a browser. */
const projects = ['tsconfig.json', 'src/shared/tsconfig.json', 'src/renderer/tsconfig.json'];

export async function main(): Promise<number> {
  const codes = await Promise.all(projects.map((project) => runPackageProgram('tsc', '-p', project)));
  return Math.max(...codes);
}
