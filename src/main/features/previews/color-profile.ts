const LARGEST_PART = 65_519;

/** The JPEG with a colour profile written behind its start marker, in as many segments as it takes. */
export function withColorProfile(jpeg: Uint8Array, profile: Uint8Array): Buffer {
  const count = Math.ceil(profile.length / LARGEST_PART);
  const segments = Array.from({ length: count }, (_, index) => {
    const part = profile.subarray(index * LARGEST_PART, (index + 1) * LARGEST_PART);
    const header = Buffer.alloc(18);
    header.writeUInt16BE(0xffe2, 0);
    header.writeUInt16BE(part.length + 16, 2);
    header.write('ICC_PROFILE\0', 4, 'latin1');
    header.writeUInt8(index + 1, 16);
    header.writeUInt8(count, 17);
    return Buffer.concat([header, part]);
  });
  return Buffer.concat([jpeg.subarray(0, 2), ...segments, jpeg.subarray(2)]);
}
