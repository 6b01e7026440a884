import { promisify } from 'node:util';
import * as zlib from 'node:zlib';

type Decoder = (bytes: Uint8Array, options: zlib.ZlibOptions) => Promise<Buffer>;

const inflateRaw: Decoder = promisify(zlib.inflateRaw);
/** By their first byte: many servers leave out the head that `deflate` should have. */
const unzip: Decoder = (bytes, options) =>
  ((bytes[0] ?? 0) & 15) === 8 || bytes[0] === 0x1f
    ? promisify(zlib.unzip)(bytes, options)
    : inflateRaw(bytes, options);
// Newer than the oldest Node that this runs on.
const { zstdDecompress } = zlib as { zstdDecompress?: typeof zlib.unzip };

const DECODERS: Readonly<Record<string, Decoder | undefined>> = {
  gzip: unzip,
  'x-gzip': unzip,
  deflate: unzip,
  br: (bytes, { maxOutputLength }) => promisify(zlib.brotliDecompress)(bytes, { maxOutputLength }),
  zstd: zstdDecompress && ((bytes, { maxOutputLength }) => promisify(zstdDecompress)(bytes, { maxOutputLength })),
};

/**
 * A body as it was before its server compressed it; `encodings` is the header that tells how. Rejects for one that is longer
 * than `max` bytes then, and with a RangeError for an encoding that isn't known.
 */
export async function decompressed(bytes: Uint8Array, encodings = '', max: number): Promise<Uint8Array> {
  let body = bytes;
  for (const name of encodings.toLowerCase().split(',').reverse()) {
    const encoding = name.trim();
    if (!encoding || encoding === 'identity' || body.length === 0) continue;
    const decode = Object.hasOwn(DECODERS, encoding) ? DECODERS[encoding] : undefined;
    if (!decode) throw new RangeError(encoding);
    // What came whole is read, also where the end is missing.
    body = await decode(body, { maxOutputLength: max, finishFlush: zlib.constants.Z_SYNC_FLUSH });
  }
  return body;
}
