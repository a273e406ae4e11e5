import { crc32 } from 'node:zlib';

/** A JPEG or PNG of a few bytes whose head claims to be this wide and high. */
export function claimSize(picture: Buffer, edge: number): Buffer {
  const claiming = Buffer.from(picture);
  if (claiming[0] === 0xff) {
    const frame = Math.max(...[0xc0, 0xc2].map((marker) => claiming.indexOf(Buffer.of(0xff, marker))));
    for (const place of [5, 7]) claiming.writeUInt16BE(edge, frame + place);
    return claiming;
  }
  for (const place of [16, 20]) claiming.writeUInt32BE(edge, place);
  claiming.writeUInt32BE(crc32(claiming.subarray(12, 29)), 29);
  return claiming;
}
