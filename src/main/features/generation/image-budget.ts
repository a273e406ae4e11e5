import { ui } from '../../../shared/ui.ts';

const MAX_ENCODED_IMAGE_BYTES = 12_000_000;

/** A picture as it travels to the server. */
export const jpegAddress = (bytes: Uint8Array): string =>
  `data:image/jpeg;base64,${Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64')}`;

/** These texts have one byte to a character. */
export const totalLength = (images: readonly string[]): number => images.reduce((sum, { length }) => sum + length, 0);

export function enforceImageBudget(images: readonly string[]): void {
  if (totalLength(images) <= MAX_ENCODED_IMAGE_BYTES) return;
  throw new Error(ui('AI previews exceed the 12 MB upload limit. Choose fewer video stills.'));
}
