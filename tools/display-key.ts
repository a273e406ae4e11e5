import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const ANY_ADDRESS = 0xffff;
const SCHEME = 'MIT-MAGIC-COOKIE-1';

/**
 * A key for a display, in the file that display and programs read it from: without one every user of this machine
 * could see the windows and type into them.
 */
export function createDisplayKey(): { file: string; remove(): void } {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-display-'));
  const file = join(folder, 'key');
  const field = (value: string | Buffer) => {
    const length = Buffer.alloc(2);
    length.writeUInt16BE(value.length);
    return Buffer.concat([length, Buffer.from(value)]);
  };
  const family = Buffer.alloc(2);
  family.writeUInt16BE(ANY_ADDRESS);
  const record = Buffer.concat([family, field(''), field(''), field(SCHEME), field(randomBytes(16))]);
  writeFileSync(file, record, { mode: 0o600 });
  return { file, remove: () => rmSync(folder, { recursive: true, force: true }) };
}
