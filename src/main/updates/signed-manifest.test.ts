/*
 * Checks the stages an update manifest passes through, from signature to versions, fields and
 * addresses, and the slots of dictionary manifests. Many cases go through complaint, which turns a
 * thrown error into text, so that a table can list expected messages and an empty string means
 * accepted. The update table changes one field of a valid manifest per case, so a failure comes
 * from that change.
 */
import { expect, test } from 'vitest';
import { createPublisher } from '../../../tools/local-server/publishing.ts';
import { validateDictionaryManifest } from '../dictionaries/dictionary-manifest.ts';
import { verifySignedManifest } from './signed-manifest.ts';
import { UpdateError } from './update-error.ts';
import { isAllowedUrl, validateManifest } from './update-manifest.ts';
import { compareVersions, parseVersion } from './version.ts';

/** What a check says about a value: nothing, or the code and message of its failure. */
function complaint(check: () => unknown): string {
  try {
    check();
    return '';
  } catch (error) {
    // An error of another class keeps its own text, so an unexpected TypeError fails the
    // comparison instead of passing for a refusal.
    return error instanceof UpdateError ? `${error.code}: ${error.message}` : String(error);
  }
}

test('Only the text that was signed passes, whatever stands around it', () => {
  const { envelope, publicKey } = createPublisher();
  const signed = envelope({ schema: 1 });
  const check = (text: string, key = publicKey) => complaint(() => verifySignedManifest(text, key));
  // Taken apart, the envelope lets a case change one part while the signature stays that of the
  // original text.
  const parts = JSON.parse(signed);
  const invalid = 'bad-signature: The update manifest signature is invalid.';

  // Indenting changes only the envelope's layout. The manifest is a string inside it and keeps its
  // exact characters, so the signature still holds.
  expect(verifySignedManifest(JSON.stringify(parts, null, 4), publicKey)).toEqual({ schema: 1 });
  // A trailing space leaves the JSON's meaning as it was, but the signed bytes differ.
  expect(check(JSON.stringify({ ...parts, manifest: `${parts.manifest} ` }))).toBe(invalid);
  expect(check(signed, createPublisher().publicKey)).toBe(invalid);
  // A text that is no key counts as a bad signature; only an empty one counts as not configured.
  expect(check(signed, 'no key')).toBe(invalid);
  expect(check(signed, '')).toBe('not-configured: No update public key is configured.');
  expect(check('<html>')).toBe('invalid-manifest: The update manifest is not valid JSON.');
  expect(check(JSON.stringify({ ...parts, algorithm: 'none' }))).toBe(
    'invalid-manifest: The update manifest envelope is malformed.',
  );
});

// Surrounding spaces and build data such as +7 do not count. Numeric parts compare as numbers, so
// 10 is above 9 in 1.10.0 and above 2 in a pre-release. A pre-release comes before its release,
// and a number before a word.
test.each([
  ['1.2.3', '1.2.3', 0],
  [' 1.2.3 ', '1.2.3+7', 0],
  ['1.10.0', '1.9.9', 1],
  ['1.2.3-rc.1', '1.2.3', -1],
  ['1.2.3-alpha', '1.2.3-alpha.1', -1],
  ['1.2.3-2', '1.2.3-10', -1],
  ['1.2.3-10', '1.2.3-alpha', -1],
  ['1.2.3-beta', '1.2.3-alpha', 1],
])('Version %s against %s: %i', (first, second, order) => {
  expect(compareVersions(first, second)).toBe(order);
  // Swapping the arguments must flip the sign. Zero is handled apart because -order would be -0,
  // which toBe distinguishes from 0.
  expect(compareVersions(second, first)).toBe(order ? -order : 0);
});

test.each(['1.2', 'v1.2.3', '1.2.3.4', '', 7])('"%s" is no version', (text) => {
  expect(complaint(() => parseVersion(text))).toBe(`invalid-version: Invalid version: ${text}`);
});

const sha256 = 'a'.repeat(64);
const artifact = { kind: 'dmg', url: 'https://ferlane.example/a.dmg', sha256, size: 1 };
const update = { schema: 1, product: 'ferlane', version: '2.0.0', minimumVersion: '2.0.0', artifacts: {} };

// Two cases sit just past a limit: 4001 characters of notes, and one byte more than 3 GiB.
test.each([
  ['', {}],
  ['The manifest is for a different product.', { product: 'other' }],
  ['The minimum version is newer than the release version.', { minimumVersion: '2.0.1' }],
  ['The release notes are invalid.', { notes: null }],
  ['The release notes are invalid.', { notes: 'x'.repeat(4001) }],
  ['', { artifacts: { 'darwin-arm64': artifact } }],
  ['Unknown platform key: darwin-ppc', { artifacts: { 'darwin-ppc': artifact } }],
  [
    'The download URL for darwin-x64 must use HTTPS.',
    { artifacts: { 'darwin-x64': { ...artifact, url: 'http://127.0.0.1/a' } } },
  ],
  ['Invalid size for darwin-x64.', { artifacts: { 'darwin-x64': { ...artifact, size: 3 * 1024 ** 3 + 1 } } }],
])('An update manifest is checked: "%s" (case %#)', (message, change) => {
  // An empty message stays empty through the &&, which is what complaint gives for an accepted
  // manifest.
  expect(complaint(() => validateManifest({ ...update, ...change }))).toBe(message && `invalid-manifest: ${message}`);
});

test('Plain http is for this computer only, and only when allowed', () => {
  const allowed = (address: string) => isAllowedUrl(address, { allowLocalhost: true });
  expect(isAllowedUrl('http://localhost/')).toBe(false);
  expect(['http://localhost:1/', 'http://127.0.0.1/', 'http://[::1]/'].every(allowed)).toBe(true);
  // A host that merely begins with localhost is refused, like other schemes and texts that are no
  // URL. With some, a single accepted address fails the test.
  expect(['http://localhost.example/', 'ftp://localhost/', 'localhost', ''].some(allowed)).toBe(false);
});

const file = (path: unknown, size: unknown = 1) => ({ path, sha256, size });
/**
 * The index serves as the path, so no two files collide and only the count is tested.
 */
const files = (count: number) => Array.from({ length: count }, (_, index) => file(`${index}`));

// Twenty files pass, while 21 or none do not; a path listed twice is refused as well.
test.each<[message: string, slot: unknown]>([
  ['', { version: '1', files: files(20) }],
  ['Invalid version for other.', { version: '..', files: files(1) }],
  ['Invalid file list for other.', { version: '1', files: files(21) }],
  ['Invalid file list for other.', { version: '1', files: [] }],
  ['Invalid file path for other.', { version: '1', files: [file('a'), file('a')] }],
])('A dictionary slot is checked although the program does not use it: "%s" (case %#)', (message, slot) => {
  expect(slotComplaint(slot)).toBe(message && `invalid-manifest: ${message}`);
});

test('Paths stay inside their slot, and sizes within the limit', () => {
  const fileComplaint = (path: unknown, size: unknown = 1) =>
    slotComplaint({ version: '1', files: [file(path, size)] }).replace('invalid-manifest: ', '');
  // The prefix a/ and 198 letters make 200 characters, which still pass, as do exactly 400 MiB.
  // The loops below include the first values beyond: 201 characters and one byte more.
  expect(fileComplaint(`a/${'b'.repeat(198)}`, 400 * 1024 ** 2)).toBe('');
  for (const path of ['a/../b', './a', '/a', 'a/', 'a//b', 'a\\b', '', 7, 'b'.repeat(201)])
    expect(fileComplaint(path)).toBe('Invalid file path for other.');
  for (const size of [0, 1.5, '1', 400 * 1024 ** 2 + 1])
    expect(fileComplaint('a', size)).toBe('Invalid size for other.');
});

/**
 * Standing below its users is fine, because the test callbacks run only after the whole module has
 * been evaluated.
 */
const slotComplaint = (slot: unknown) =>
  complaint(() => validateDictionaryManifest({ schema: 1, product: 'ferlane-dictionaries', slots: { other: slot } }));
