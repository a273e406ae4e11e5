import { UpdateError } from './update-error.ts';

export interface Version {
  numbers: [major: number, minor: number, patch: number];
  prerelease: string[];
}

const form = /^(\d+)\.(\d+)\.(\d+)(?:-([0-9A-Za-z.-]+))?(?:\+[0-9A-Za-z.-]+)?$/;

export function parseVersion(text: unknown): Version {
  const parts = typeof text === 'string' ? form.exec(text.trim()) : null;
  if (!parts) throw new UpdateError('invalid-version', `Invalid version: ${text}`);
  const [, major, minor, patch, prerelease] = parts;
  return { numbers: [Number(major), Number(minor), Number(patch)], prerelease: prerelease?.split('.') ?? [] };
}

/** Semantic-version order: -1 when the first is older, 1 when it is newer. Build data never matters. */
export function compareVersions(first: unknown, second: unknown): -1 | 0 | 1 {
  const [a, b] = [parseVersion(first), parseVersion(second)];
  for (const [index, number] of a.numbers.entries()) {
    const order = compare(number, b.numbers[index] ?? 0);
    if (order) return order;
  }
  // A version is newer than its own prereleases.
  if (!a.prerelease.length || !b.prerelease.length) return compare(b.prerelease.length, a.prerelease.length);
  for (const [index, identifier] of a.prerelease.entries()) {
    const other = b.prerelease[index];
    if (other === undefined) return 1;
    const order = compareIdentifiers(identifier, other);
    if (order) return order;
  }
  return a.prerelease.length < b.prerelease.length ? -1 : 0;
}

function compareIdentifiers(first: string, second: string): -1 | 0 | 1 {
  const [isNumber, isOtherNumber] = [/^\d+$/.test(first), /^\d+$/.test(second)];
  if (isNumber && isOtherNumber) return compare(Number(first), Number(second));
  if (isNumber !== isOtherNumber) return isNumber ? -1 : 1;
  return compare(first, second);
}

const compare = <T extends number | string>(first: T, second: T) => (first < second ? -1 : first > second ? 1 : 0);
