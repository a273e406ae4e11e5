import { issue as filenameIssue } from '../../../shared/rules/filename-rules.ts';
import { ui } from '../../../shared/ui.ts';

export interface NamedFile {
  path: string;
  name: string;
}

/** A new name is the prefix, a number and the suffix, joined by underscores. */
export interface RenamePattern {
  prefix: string;
  suffix: string;
  start: number;
}

export interface RenameCheck {
  /** Each once, in the order in which they arise. */
  warnings: string[];
  /** Lower-case names that must not be given, with the reason to show beside them. */
  objections: ReadonlyMap<string, string>;
}

/** What may not be taken: by lower-case name, the paths that have it. */
export type TakenNames = ReadonlyMap<string, readonly string[]>;

/** The files' new names; each keeps its extension as it is written. */
export function proposedNames(files: readonly NamedFile[], { prefix, suffix, start }: RenamePattern): string[] {
  const before = prefix.trim() && `${prefix.trim()}_`;
  const after = suffix.trim() && `_${suffix.trim()}`;
  return files.map(({ name }, index) => {
    const number = String(start + index).padStart(3, '0');
    const extension = /^.+(\.[^.]*)$/s.exec(name)?.[1] ?? '';
    return `${before}${number}${after}${extension}`;
  });
}

export function takenNames(files: Iterable<NamedFile>): TakenNames {
  const taken = new Map<string, string[]>();
  for (const { name, path } of files) {
    const known = taken.get(name.toLowerCase());
    if (known) known.push(path);
    else taken.set(name.toLowerCase(), [path]);
  }
  return taken;
}

/** What speaks against the new names. The library's names are null while they are being read. */
export function checkNames(
  files: readonly NamedFile[],
  proposed: readonly string[],
  inFolder: TakenNames,
  inLibrary: TakenNames | null,
): RenameCheck {
  const warnings = new Set<string>();
  const objections = new Map<string, string>();
  const renamed = new Set(files.map(({ path }) => path));
  const current = takenNames(files);
  const used = new Set<string>();
  const attention = ui('Filename needs attention.');
  const known = ui('This filename already appears in the library database.');
  const isTaken = (names: TakenNames, name: string) => names.get(name)?.some((path) => !renamed.has(path)) ?? false;

  for (const [index, proposal] of proposed.entries()) {
    const name = proposal.toLowerCase();
    const own = files[index]?.path;
    const object = (warning: string) => {
      warnings.add(warning);
      objections.set(name, attention);
    };
    const issue = filenameIssue(proposal);
    if (issue) object(issue);
    if (used.has(name)) object(ui('This rename pattern creates duplicate filenames.'));
    if (current.get(name)?.some((path) => path !== own)) {
      object(ui('This name is still used by another selected file.'));
    }
    if (isTaken(inFolder, name)) object(ui('A file with this name already exists in the folder.'));
    used.add(name);
  }
  const inUse = inLibrary ? [...used].filter((name) => isTaken(inLibrary, name)) : [];
  for (const name of inUse) objections.set(name, known);
  if (inUse.length > 0) warnings.add(known);
  return { warnings: [...warnings], objections };
}
