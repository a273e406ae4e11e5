import { ui } from '../ui.ts';
import { textOf } from './text.ts';

const MAXIMUM_LENGTH = 30;

/**
 * What the built-in agencies object to in a file name (without directories), or the empty text.
 * Agencies that the user added are not bound by it; the caller decides.
 */
export function issue(filename: string | null | undefined): string {
  const name = textOf(filename);
  const dot = name.lastIndexOf('.');
  if (dot < 1 || !/^[A-Za-z0-9]+$/.test(name.slice(dot + 1))) {
    return ui('Filename must have a name and a simple alphanumeric extension.');
  }
  if (!/^[A-Za-z0-9_]+$/.test(name.slice(0, dot))) {
    return ui(
      'Use only ASCII letters, numbers, and underscores; remove accents, spaces, dashes, and special characters.',
    );
  }
  if (name.length > MAXIMUM_LENGTH) return ui('Filename must be 30 characters or fewer, including the extension.');
  return ui('');
}
