interface ImageSize {
  width: number;
  height: number;
}

type Reader = (data: DataView) => ImageSize | null;

const textAt = (data: DataView, start: number, length: number): string =>
  String.fromCharCode(...new Uint8Array(data.buffer, data.byteOffset + start, length));

const png: Reader = (data) =>
  data.byteLength >= 24 && textAt(data, 12, 4) === 'IHDR'
    ? { width: data.getUint32(16), height: data.getUint32(20) }
    : null;

const gif: Reader = (data) =>
  data.byteLength >= 10 && textAt(data, 0, 3) === 'GIF'
    ? { width: data.getUint16(6, true), height: data.getUint16(8, true) }
    : null;

/** Goes from segment to segment up to the first frame header. */
const jpeg: Reader = (data) => {
  if (data.byteLength < 4 || data.getUint16(0) !== 0xffd8) return null;
  let at = 2;
  while (at + 9 < data.byteLength) {
    const marker = data.getUint8(at + 1);
    if (data.getUint8(at) !== 0xff) at++;
    else if (marker >= 0xd0 && marker <= 0xd9) at += 2;
    else if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker))
      return { height: data.getUint16(at + 5), width: data.getUint16(at + 7) };
    else at += 2 + data.getUint16(at + 2);
  }
  return null;
};

const webp: Reader = (data) => {
  if (data.byteLength < 30 || textAt(data, 0, 4) !== 'RIFF' || textAt(data, 8, 4) !== 'WEBP') return null;
  const threeBytes = (at: number): number => data.getUint16(at, true) | (data.getUint8(at + 2) << 16);
  const layouts: Record<string, () => ImageSize> = {
    VP8X: () => ({ width: 1 + threeBytes(24), height: 1 + threeBytes(27) }),
    'VP8 ': () => ({ width: data.getUint16(26, true) & 0x3fff, height: data.getUint16(28, true) & 0x3fff }),
    VP8L: () => {
      const bits = data.getUint32(21, true);
      return { width: 1 + (bits & 0x3fff), height: 1 + ((bits >>> 14) & 0x3fff) };
    },
  };
  return layouts[textAt(data, 12, 4)]?.() ?? null;
};

const TYPES: readonly [type: string, start: RegExp][] = [
  ['image/png', /^\u0089PNG/],
  ['image/jpeg', /^\u00ff\u00d8\u00ff/],
  ['image/gif', /^GIF8/],
  ['image/webp', /^RIFF.{4}WEBP/s],
];

/** The type of an image that vision models take, by its first bytes; null for all others. */
export function imageType(bytes: Uint8Array): string | null {
  const start = String.fromCharCode(...bytes.subarray(0, 12));
  return TYPES.find(([, signature]) => signature.test(start))?.[0] ?? null;
}

/** Width and height from an image's first bytes; null for what isn't known. */
export function imageSize(bytes: Uint8Array): ImageSize | null {
  const data = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (const read of [png, gif, jpeg, webp]) {
    const size = read(data);
    if (size) return size;
  }
  return null;
}
