/** Panoramas have hundreds of millions of pixels; a damaged file of a few kilobytes can claim any number. */
export const MAX_PIXELS = 1_000_000_000;
