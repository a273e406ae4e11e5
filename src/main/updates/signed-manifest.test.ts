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
    return error instanceof UpdateError ? `${error.code}: ${error.message}` : String(error);
  }
}

test('Only the text that was signed passes, whatever stands around it', () => {
  const { envelope, publicKey } = createPublisher();
  const signed = envelope({ schema: 1 });
  const check = (text: string, key = publicKey) => complaint(() => verifySignedManifest(text, key));
  const parts = JSON.parse(signed);
  const invalid = 'bad-signature: The update manifest signature is invalid.';

  expect(verifySignedManifest(JSON.stringify(parts, null, 4), publicKey)).toEqual({ schema: 1 });
  expect(check(JSON.stringify({ ...parts, manifest: `${parts.manifest} ` }))).toBe(invalid);
  expect(check(signed, createPublisher().publicKey)).toBe(invalid);
  expect(check(signed, 'no key')).toBe(invalid);
  expect(check(signed, '')).toBe('not-configured: No update public key is configured.');
  expect(check('<html>')).toBe('invalid-manifest: The update manifest is not valid JSON.');
  expect(check(JSON.stringify({ ...parts, algorithm: 'none' }))).toBe(
    'invalid-manifest: The update manifest envelope is malformed.',
  );
});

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
  expect(compareVersions(second, first)).toBe(order ? -order : 0);
});

test.each(['1.2', 'v1.2.3', '1.2.3.4', '', 7])('"%s" is no version', (text) => {
  expect(complaint(() => parseVersion(text))).toBe(`invalid-version: Invalid version: ${text}`);
});

const sha256 = 'a'.repeat(64);
const artifact = { kind: 'dmg', url: 'https://ferlane.example/a.dmg', sha256, size: 1 };
const update = { schema: 1, product: 'ferlane', version: '2.0.0', minimumVersion: '2.0.0', artifacts: {} };

test.each([
  [{}, ''],
  [{ product: 'other' }, 'The manifest is for a different product.'],
  [{ minimumVersion: '2.0.1' }, 'The minimum version is newer than the release version.'],
  [{ notes: null }, 'The release notes are invalid.'],
  [{ notes: 'x'.repeat(4001) }, 'The release notes are invalid.'],
  [{ artifacts: { 'darwin-arm64': artifact } }, ''],
  [{ artifacts: { 'darwin-ppc': artifact } }, 'Unknown platform key: darwin-ppc'],
  [
    { artifacts: { 'darwin-x64': { ...artifact, url: 'http://127.0.0.1/a' } } },
    'The download URL for darwin-x64 must use HTTPS.',
  ],
  [{ artifacts: { 'darwin-x64': { ...artifact, size: 3 * 1024 ** 3 + 1 } } }, 'Invalid size for darwin-x64.'],
])('Update manifest with %j: "%s"', (change, message) => {
  expect(complaint(() => validateManifest({ ...update, ...change }))).toBe(message && `invalid-manifest: ${message}`);
});

test('Plain http is for this computer only, and only when allowed', () => {
  const allowed = (address: string) => isAllowedUrl(address, { allowLocalhost: true });
  expect(isAllowedUrl('http://localhost/')).toBe(false);
  expect(['http://localhost:1/', 'http://127.0.0.1/', 'http://[::1]/'].every(allowed)).toBe(true);
  expect(['http://localhost.example/', 'ftp://localhost/', 'localhost', ''].some(allowed)).toBe(false);
});

const file = (path: unknown, size: unknown = 1) => ({ path, sha256, size });
const files = (count: number) => Array.from({ length: count }, (_, index) => file(`${index}`));

test.each<[slot: unknown, message: string]>([
  [{ version: '1', files: files(20) }, ''],
  [{ version: '..', files: files(1) }, 'Invalid version for other.'],
  [{ version: '1', files: files(21) }, 'Invalid file list for other.'],
  [{ version: '1', files: [] }, 'Invalid file list for other.'],
  [{ version: '1', files: [file(`a/${'b'.repeat(198)}`)] }, ''],
  ...['a/../b', './a', '/a', 'a/', 'a//b', 'a\\b', '', 7, 'b'.repeat(201)].map((path): [unknown, string] => [
    { version: '1', files: [file(path)] },
    'Invalid file path for other.',
  ]),
  [{ version: '1', files: [file('a'), file('a')] }, 'Invalid file path for other.'],
  [{ version: '1', files: [file('a', 400 * 1024 ** 2)] }, ''],
  ...[0, 1.5, '1', 400 * 1024 ** 2 + 1].map((size): [unknown, string] => [
    { version: '1', files: [file('a', size)] },
    'Invalid size for other.',
  ]),
])('Dictionary slot %#: "%s" decides, although the program does not use it', (slot, message) => {
  const manifest = { schema: 1, product: 'ferlane-dictionaries', slots: { other: slot } };
  expect(complaint(() => validateDictionaryManifest(manifest))).toBe(message && `invalid-manifest: ${message}`);
});
