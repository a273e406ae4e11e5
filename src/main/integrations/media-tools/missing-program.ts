const reported = new Set<string>();

/** Says once in a run that an optional program is missing, and what does not work without it. */
export function reportMissingProgram(name: string, consequence: string): void {
  if (reported.has(name)) return;
  reported.add(name);
  console.warn(`${name} was not found: ${consequence}`);
}
