import { ui } from '../../../shared/ui.ts';

const MAX_ENCODED_IMAGE_BYTES = 12_000_000;

const HEAD = Buffer.from('data:image/jpeg;base64,');
/** Three bytes make four characters: the texts of such pieces follow each other without a gap. */
const PIECE_BYTES = 3 * 8192;

/**
 * A picture as it travels to the server, in bytes: the program stands still while it clears away texts of that length.
 */
export function jpegAddress(bytes: Uint8Array): Buffer {
  const picture = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const address = Buffer.allocUnsafeSlow(HEAD.length + 4 * Math.ceil(picture.length / 3));
  let end = HEAD.copy(address);
  for (let at = 0; at < picture.length; at += PIECE_BYTES) {
    end += address.write(picture.toString('base64', at, at + PIECE_BYTES), end, 'latin1');
  }
  return address;
}

export const totalLength = (images: readonly { length: number }[]): number =>
  images.reduce((sum, { length }) => sum + length, 0);

export function enforceImageBudget(images: readonly { length: number }[]): void {
  if (totalLength(images) <= MAX_ENCODED_IMAGE_BYTES) return;
  throw new Error(ui('AI previews exceed the 12 MB upload limit. Choose fewer video stills.'));
}
