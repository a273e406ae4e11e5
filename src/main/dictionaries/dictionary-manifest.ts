import { isRecord } from '../../shared/values.ts';
import { verifySignedManifest } from '../updates/signed-manifest.ts';
import { UpdateError } from '../updates/update-error.ts';
import { isSha256, isSize } from '../updates/update-manifest.ts';

const MAX_FILE_BYTES = 400 * 1024 ** 2;
const MAX_FILES = 20;
const MAX_PATH = 200;

export interface DictionaryFile {
  /** Relative to the slot's folder, with "/" between its parts. */
  path: string;
  sha256: string;
  size: number;
}

export interface DictionarySlot {
  /** Names the folder that holds the files. */
  version: string;
  files: DictionaryFile[];
}

export interface DictionaryManifest {
  schema: 1;
  product: 'ferlane-dictionaries';
  slots: Record<string, DictionarySlot>;
}

/** The slots that the program uses, with the names that the login window shows. */
export const KNOWN_SLOTS: ReadonlyMap<string, string> = new Map([
  ['model', 'Language model'],
  ['keyword-embeddings', 'Keyword embeddings'],
  ['keyword-analytics', 'Keyword analytics'],
]);

export const verifyDictionaryManifest = (envelopeText: string, publicKey: string): DictionaryManifest =>
  validateDictionaryManifest(verifySignedManifest(envelopeText, publicKey));

/** Gives a manifest back unchanged, or fails at the first rule it breaks, in slots the program doesn't use too. */
export function validateDictionaryManifest(value: unknown): DictionaryManifest {
  if (!isRecord(value)) throw invalid('The dictionary manifest is not an object.');
  if (value.schema !== 1) throw invalid('Unsupported dictionary manifest schema.');
  if (value.product !== 'ferlane-dictionaries') throw invalid('The manifest is for another product.');
  if (!isRecord(value.slots)) throw invalid('No dictionary slots listed.');
  for (const [name, slot] of Object.entries(value.slots)) validateSlot(name, slot);
  return value as unknown as DictionaryManifest;
}

export function validateSlot(name: string, slot: unknown): DictionarySlot {
  if (!/^[a-z][a-z0-9-]{0,40}$/.test(name)) throw invalid(`Invalid slot name: ${name}`);
  if (!isRecord(slot) || !isFolderName(slot.version)) throw invalid(`Invalid version for ${name}.`);
  const { files } = slot;
  if (!Array.isArray(files) || files.length < 1 || files.length > MAX_FILES)
    throw invalid(`Invalid file list for ${name}.`);
  const paths = new Set<unknown>();
  for (const file of files) {
    if (!isRecord(file) || !isRelativePath(file.path) || paths.has(file.path))
      throw invalid(`Invalid file path for ${name}.`);
    if (!isSha256(file.sha256)) throw invalid(`Invalid checksum for ${name}.`);
    if (!isSize(file.size, MAX_FILE_BYTES)) throw invalid(`Invalid size for ${name}.`);
    paths.add(file.path);
  }
  return slot as unknown as DictionarySlot;
}

const isFolderName = (value: unknown) =>
  typeof value === 'string' && /^[A-Za-z0-9._-]{1,40}$/.test(value) && !isDotted(value);

const isRelativePath = (value: unknown) =>
  typeof value === 'string' &&
  value.length <= MAX_PATH &&
  value.split('/').every((part) => /^[A-Za-z0-9._-]+$/.test(part) && !isDotted(part));

/** Names that lead out of the folder. */
const isDotted = (name: string) => name === '.' || name === '..';

const invalid = (message: string) => new UpdateError('invalid-manifest', message);
